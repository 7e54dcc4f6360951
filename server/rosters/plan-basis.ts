/**
 * What a roster needs beside its rows: the holidays, and where contracts want people. Many who plan may open neither folder, so
 * they get the days and names of the ones, and of the others what an allocation under them would show.
 */
import type { RecordOf } from 'core/brxl/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { createAnswers } from 'server/records/answers'
import { startOfDay } from 'server/records/dates'
import type { Folder } from 'server/records/folder'
import { createRecords } from 'server/records/records'
import { mayOnAll, rightOn, ruleCondition } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

interface PlanBasis {
  holidays: { name: string | null; txnDate: string }[]
  /** Values of an allocation, with the shift. Empty for those who see the contracts themselves. */
  places: Record<string, unknown>[]
}

export async function planBasis(system: System, session: Session, folder: Folder): Promise<PlanBasis> {
  const { doctypes } = system
  const { args, id, ownerBusinessId } = folder
  const may = (txnId: string) => ruleCondition(doctypes, args, id, txnId) !== false
  if (id !== 'allocation' || !(may('list') || may('view'))) throw new Refusal(403, 'You may not see the roster.')
  // Partners see of the contracts what their rows show.
  const needsPlaces = (may('create') || may('edit')) && !args.shared && !mayOnAll(doctypes, args, 'contracts', 'view')
  const { holidays, contracts } = await system.inFirm(
    ownerBusinessId,
    async (firm) => ({ holidays: await firm.find('holidays'), contracts: needsPlaces ? await firm.find('contracts') : [] }),
    { createdBy: session.userId },
  )
  return {
    holidays: holidays.map(({ name, txnDate }) => ({ name: name ?? null, txnDate: startOfDay(txnDate, folder.values.timezone)! })),
    places: await placesOf(system, session, folder, contracts),
  }
}

/** Each line as an allocation that nobody has made, so that its reader sees no more of it than of any other. */
async function placesOf({ db, doctypes }: System, { userId }: Session, folder: Folder, contracts: RecordOf<'contracts'>[]) {
  const records = createRecords(doctypes, folder.args, { db })
  const lines = contracts.flatMap((contract) => {
    const { contractItems = [], customerId } = valuesOf(contract)
    return contractItems.map(({ locationCode, designation, shiftCode }) => {
      const picked = { contractId: [contract.id], customerId: idsOf(customerId), designation: idsOf(designation) }
      return { shiftCode: idOf(shiftCode), customFields: { ...picked, locationCode: idOf(locationCode) } }
    })
  })
  const rows = lines.map(({ customFields }, at) => ({ id: -1 - at, type: folder.id, attributes: { customFields } }) as unknown as RecordRow)
  await records.follow(folder, rows)
  const answerOf = createAnswers(doctypes, folder, records)
  // Who sees the roster of some sites only plans these. What he enters is his own.
  const mayView = rightOn(doctypes, folder.args, folder.id, 'view')
  const isSeen = mayOnAll(doctypes, folder.args, folder.id, 'list')
    ? () => true
    : (record: StoredRecord) => mayView({ ...record, createdBy: [{ id: userId }] as StoredRecord[] })
  return rows.flatMap((row, at) => {
    const record = records.whole(folder, row)
    return isSeen(record) ? [{ ...valuesOf(answerOf(record, true)), shiftCode: lines[at].shiftCode }] : []
  })
}

const idsOf = (picked: { id: number }[] = []) => picked.map(({ id }) => id)
