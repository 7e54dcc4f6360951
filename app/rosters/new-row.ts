/** A row that is being set up: the contract offers its sites and designations, and the last choice gives the row its days. */

import type { FolderGrid, GridColumn, GridRow } from 'app/grid/customizations'
import type { RecordOf } from 'core/brxl/records'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { AllocationPeriodRecord, RecordId } from 'core/utils/vyx-payroll-engine/records'
import { timeOf } from 'core/utils/vyx-utility/date-values'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { checkFullMonth } from './allocation-commands'
import { choice, optionOf, regular, setPeriod } from './allocation-days'
import type { CellForm, FormColumn } from './cell-form'
import CellFormEditor from './cell-form.vue'
import type { Roster } from './roster'
import { afterKey, isNew, periodOf, placeOf, recordOf } from './rows'

type Contract = RecordOf<'contracts'> | undefined

const itemsOf = (contract: Contract) => valuesOf(contract).contractItems ?? []

const sitesOf = (contract: Contract) => [...new Set(itemsOf(contract).flatMap((item) => idOf(item.locationCode) ?? []))]

function designationsOf(row: GridRow, contract: Contract): RecordOf<'products'>[] {
  const { site } = placeOf(row)
  const own = itemsOf(contract).filter((item) => site && idOf(item.locationCode) === site)
  const rows = own.map((item) => firstPicked(item.designation)).filter((row) => row !== undefined)
  return [...new Map(rows.map((row) => [row.id, row])).values()]
}

type Store = (row: GridRow, field: FieldDef, value: unknown) => void

const pickedContract = (row: GridRow) => firstPicked(valuesOf(recordOf(row)).contractId)

/** Site and designation are chosen from what the contract of the row has. */
export function addContractPickers(grid: FolderGrid, columns: GridColumn[], store: Store, contractOf = pickedContract) {
  const site = columns.find(({ id }) => id === 'locationCode')
  if (site) {
    site.label = 'Location'
    const form = (row: GridRow): CellForm => {
      const { site } = placeOf(row)
      return {
        controls: [choice('picked', 'Location', { data: sitesOf(contractOf(row)).map(optionOf) })],
        values: { picked: site ? optionOf(site) : null },
      }
    }
    usePicker(grid, site, form, (row, picked) => store(row, site.field!, picked?.id ?? null))
  }
  const designation = columns.find(({ id }) => id === 'designation')
  if (designation) {
    const form = (row: GridRow): CellForm => {
      const options = designationsOf(row, contractOf(row)).map(({ id, name }) => ({ id, label: name }))
      const picked = options.find(({ id }) => id === placeOf(row).designation)
      return { controls: [choice('picked', 'Designation', { data: options })], values: { picked: picked ?? null } }
    }
    usePicker(grid, designation, form, (row, picked) => {
      const chosen = designationsOf(row, contractOf(row)).find(({ id }) => id === picked?.id)
      store(row, designation.field!, chosen ? [chosen] : [])
    })
  }
}

/** For those who may not search the contracts. People know one by its customer. */
export function addContractChoice({ grid, contracts }: Roster, column: GridColumn) {
  const nameOf = (contract: RecordOf<'contracts'>) =>
    contract.name || firstPicked(valuesOf(contract).customerId)?.name || sitesOf(contract)[0]
  const options = [...contracts.values()].map((contract) => ({ id: contract.id, label: [nameOf(contract), contract.id].join(', ') }))
  const form = (row: GridRow): CellForm => {
    const picked = options.find(({ id }) => id === placeOf(row).contract)
    return { controls: [choice('picked', column.label, { data: options })], values: { picked: picked ?? null } }
  }
  usePicker(grid, column, form, (row, picked) => {
    const chosen = picked?.id === undefined ? undefined : contracts.get(picked.id)
    grid.updateRow(row, column.field!, chosen ? [chosen] : [])
  })
}

type Picked = { id?: RecordId; label?: string } | null
/** Nothing when the cell was emptied. */
type Entered = { picked?: Picked; letters?: string } | null

function usePicker(grid: FolderGrid, column: GridColumn, formOf: FormColumn['formOf'], store: (row: GridRow, picked: Picked) => void) {
  const accepted = (row: GridRow, entered: Entered) => {
    const { picked = null, letters } = entered ?? {}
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
    const isMeant = (option: Picked) => String(option?.id) === letters || option?.label?.toLowerCase().startsWith(letters.toLowerCase())
    const picked = options.find(isMeant)
    return picked && { picked }
  }
  Object.assign(column, { editor: CellFormEditor, formOf, accepted } satisfies Partial<FormColumn<Entered>>)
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
  const contract = valuesOf(roster.contractOf(row))
  const customer = roster.grid.columns.find(({ id }) => id === 'customerId')?.field
  if (customer) roster.grid.settleRow(row, customer, contract.customerId)
  const run = firstRun(roster, row)
  if (run) setPeriod(roster, row, [run])
}

function firstRun(roster: Roster, row: GridRow): AllocationPeriodRecord | undefined {
  const contract = roster.contractOf(row)
  const { contractPeriod } = valuesOf(contract)
  const { site, designation } = placeOf(row)
  const item = itemsOf(contract).find((each) => idOf(each.locationCode) === site && idOf(each.designation) === designation)
  if (!contractPeriod || !item) return undefined
  const { min, max } = contractPeriod
  const first = Math.max(roster.month.days[0]!.getTime(), min ? timeOf(min) : 0)
  // Such a contract has ended.
  if (max && timeOf(max) < first) return undefined
  return {
    min: new Date(first).toISOString(),
    ...(max && { max: new Date(timeOf(max)).toISOString() }),
    shiftCode: idOf(item.shiftCode) ?? null,
    shiftType: regular,
    inTime: null,
    outTime: null,
  }
}

/** A guard who had this place before has a row, which nobody sees while it has no days in the month: that row is used. */
export async function chooseGuard(roster: Roster, row: GridRow, field: FieldDef, value: unknown) {
  const { grid } = roster
  if (idOf(value) === placeOf(row).guard) return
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
