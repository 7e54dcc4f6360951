/** The workbook that people fill in for an upload: empty columns, and the choices that they have. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Session } from 'server/accounts/sessions'
import { type Cell, type Sheet, workbookOf, workbookType } from 'server/documents'
import { openFolder } from 'server/records/folder'
import { pickedFolder } from 'server/records/values'
import type { System } from 'server/system'
import { choicesOf, isTextColumn } from './cells'
import { refuseWithoutRight } from './right'
import { type Column, choicesSheet, numberHeading, type SheetPlan, sheetsOf } from './sheets'

const minutes = 60

/** Answers a link to the template of a folder. */
export async function folderTemplate(system: System, session: Session, folderId: unknown): Promise<string> {
  const folder = await openFolder(system, session, folderId)
  refuseWithoutRight(system, folder, 'downloadTemplate')
  const plans = sheetsOf(system.doctypes, folder)
  const groups = await system.inFirm(folder.ownerBusinessId, (firm) => firm.find('groups'), { createdBy: session.userId })
  const groupIds = groups.map(({ id }) => String(id))
  const workbook = await workbookOf([...plans.map(emptySheet), choices(plans, groupIds)], session)
  const about = { businessId: folder.ownerBusinessId, name: `${folder.label}.xlsx`, type: workbookType }
  return system.files.link(await system.files.keep(workbook, about), { minutes })
}

const bold = (value: string): Cell => ({ value, bold: true })

const widthOf = (heading: string) => Math.max(12, Math.min(40, heading.length + 4))

const emptySheet = ({ name, columns }: SheetPlan): Sheet => ({
  name,
  columns: [{ width: 6 }, ...columns.map(({ field, heading }) => ({ width: widthOf(heading), isText: isTextColumn(field) }))],
  rows: [[numberHeading, ...columns.map(({ heading }) => heading)].map(bold)],
})

/** A column for each select. The same list stands there once. */
function choices(plans: SheetPlan[], groupIds: string[]): Sheet {
  const lists = new Map<string, string[]>()
  for (const { field, heading } of plans.flatMap(({ columns }): Column[] => columns)) {
    const labels = pickedFolder(field) === 'groups' ? groupIds : labelsOf(field)
    if (labels.length) lists.set(heading, labels)
  }
  const columns = [...lists]
  const longest = Math.max(0, ...columns.map(([, labels]) => labels.length))
  const lines = Array.from({ length: longest }, (_, at) => columns.map(([, labels]) => labels[at] ?? null))
  return {
    name: choicesSheet,
    columns: columns.map(([heading]) => ({ width: widthOf(heading) })),
    rows: [columns.map(([heading]) => bold(heading)), ...lines],
  }
}

const labelsOf = (field: FieldDef): string[] => (field.type === 'select' ? choicesOf(field).map(({ label }) => label) : [])
