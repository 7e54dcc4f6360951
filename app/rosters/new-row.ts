/** A row that is being set up: the contract offers its sites and designations, and the last choice gives the row its days. */

import type { FolderGrid, GridColumn, GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { AllocationPeriodRecord, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { fieldsOf, getObjectValue, pickedId, pickedRow } from 'core/utils/vyx-payroll-engine/stored-values'
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { checkFullMonth } from './allocation-commands'
import { choice, optionOf, regular, setPeriod } from './allocation-days'
import type { CellForm, FormColumn } from './cell-form'
import CellFormEditor from './cell-form.vue'
import type { Roster } from './roster'
import { afterKey, isNew, periodOf, placeOf } from './rows'

const contractOf = ({ record }: GridRow) => pickedRow(fieldsOf<'allocation'>(record as StoredRow).contractId)
const itemsOf = (row: GridRow) => fieldsOf<'contracts'>(contractOf(row)).contractItems ?? []

const sitesOf = (row: GridRow) => [...new Set(itemsOf(row).flatMap((item) => getObjectValue(item.locationCode) ?? []))].map(optionOf)

function designationsOf(row: GridRow): StoredRow[] {
  const { site } = placeOf(row)
  const own = itemsOf(row).filter((item) => site && getObjectValue(item.locationCode) === site)
  const rows = own.map((item) => pickedRow(item.designation)).filter((row) => row !== undefined)
  return [...new Map(rows.map((row) => [row.id, row])).values()]
}

type Store = (row: GridRow, field: FieldDef, value: unknown) => void

/** Site and designation are chosen from what the contract of the row has. */
export function addContractPickers(grid: FolderGrid, columns: GridColumn[], store: Store) {
  const site = columns.find(({ id }) => id === 'locationCode')
  if (site) {
    site.label = 'Location'
    const form = (row: GridRow): CellForm => {
      const { site } = placeOf(row)
      return { controls: [choice('picked', 'Location', { data: sitesOf(row) })], values: { picked: site ? optionOf(site) : null } }
    }
    usePicker(grid, site, form, (row, picked) => store(row, site.field!, getObjectValue(picked)))
  }
  const designation = columns.find(({ id }) => id === 'designation')
  if (designation) {
    const form = (row: GridRow): CellForm => {
      const options = designationsOf(row).map(({ id, name }) => ({ id, label: name }))
      const picked = options.find(({ id }) => id === placeOf(row).designation)
      return { controls: [choice('picked', 'Designation', { data: options })], values: { picked: picked ?? null } }
    }
    usePicker(grid, designation, form, (row, picked) => {
      const chosen = designationsOf(row).find(({ id }) => id === (picked as { id?: unknown } | null)?.id)
      store(row, designation.field!, chosen ? [chosen] : [])
    })
  }
}

type Picked = { id?: unknown; label?: string } | null

function usePicker(grid: FolderGrid, column: GridColumn, formOf: FormColumn['formOf'], store: (row: GridRow, picked: unknown) => void) {
  const accepted = (row: GridRow, value: unknown) => {
    const { picked = null, letters } = (value ?? {}) as { picked?: Picked; letters?: string }
    const before = formOf(row).values.picked as Picked
    // The contract was typed a moment ago and has not come yet.
    if (!picked && !before && letters)
      return grid.acceptLater(
        row,
        column,
        letters,
        grid.whenFound().then(() => optionFor(row, letters)),
      )
    if (picked?.id !== before?.id) store(row, picked)
  }
  const optionFor = (row: GridRow, letters: string) => {
    const options = formOf(row).controls[0]!.source!.data as Picked[]
    const picked = options.find((option) => option?.label?.toLowerCase().startsWith(letters.toLowerCase()))
    return picked && { picked }
  }
  Object.assign(column, { editor: CellFormEditor, formOf, accepted } satisfies Partial<FormColumn>)
}

/** The choice that fills the last gap also gives a row without days the shift of the contract, from the month shown on. */
export function chooseSiteOrDesignation(roster: Roster, row: GridRow, field: FieldDef, value: unknown) {
  const isComplete = () => {
    const { contract, site, designation } = placeOf(row)
    return contract !== undefined && site !== undefined && designation !== undefined
  }
  const wasComplete = isComplete()
  roster.grid.updateRow(row, field, value)
  if (wasComplete || !isComplete() || periodOf(row).length > 0) return
  const contract = fieldsOf<'contracts'>(contractOf(row))
  const customer = roster.grid.columns.find(({ id }) => id === 'customerId')?.field
  if (customer) roster.grid.settleRow(row, customer, contract.customerId)
  const run = firstRun(roster, row)
  if (run) setPeriod(roster, row, [run])
}

function firstRun(roster: Roster, row: GridRow): AllocationPeriodRecord | undefined {
  const { contractPeriod } = fieldsOf<'contracts'>(contractOf(row))
  const { site, designation } = placeOf(row)
  const item = itemsOf(row).find((each) => getObjectValue(each.locationCode) === site && pickedId(each.designation) === designation)
  if (!contractPeriod || !item) return undefined
  const { min, max } = contractPeriod
  const first = Math.max(roster.month.days[0]!.getTime(), min ? timeOf(min) : 0)
  // Such a contract has ended.
  if (max && timeOf(max) < first) return undefined
  return {
    min: new Date(first).toISOString(),
    ...(max && { max: new Date(timeOf(max)).toISOString() }),
    shiftCode: getObjectValue(item.shiftCode),
    shiftType: regular,
    inTime: null,
    outTime: null,
  }
}

/** A guard who had this place before has a row, which nobody sees while it has no days in the month: that row is used. */
export async function chooseGuard(roster: Roster, row: GridRow, field: FieldDef, value: unknown) {
  const { grid } = roster
  if (pickedId(value as never) === placeOf(row).guard) return
  grid.updateRow(row, field, value)
  const place = Object.values(placeOf(row))
  if (!isNew(row) || place.includes(undefined)) return
  const older = grid.rows.filter((each) => {
    return each !== row && each.state.hide && !each.state.deleted && Object.values(placeOf(each)).every((part, at) => part === place[at])
  })
  if (older.length === 0) return
  const column = grid.getFocusedCell()?.column
  await afterKey()
  await grid.folder.services.dialogs.showAlert({ message: 'Employee allocation record detected from previous months' })
  if (grid.rows.includes(row)) grid.deleteRow([row])
  for (const each of older) roster.uncovered.add(each)
  grid.recalcHideRow()
  const found = older.at(-1)!
  if (older.length === 1) checkFullMonth(roster, found, 0)
  if (column) grid.setFocusedCell({ row: found, column })
}
