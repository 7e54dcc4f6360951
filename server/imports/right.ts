import type { Folder } from 'server/records/folder'
import { mayOnAll } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

const labels = { uploadData: 'Upload Data', downloadTemplate: 'Download Template' }

export function refuseWithoutRight({ doctypes }: System, { args, id, label }: Folder, txnId: keyof typeof labels) {
  if (!mayOnAll(doctypes, args, id, txnId)) throw new Refusal(403, `You may not run "${labels[txnId]}" in "${label}".`)
}
