/** The month of each allocation as a record, for the attendance register and for reports. */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import { blocks } from 'server/runs'
import type { System } from 'server/system'
import { type Firm, rule } from 'server/txns/firm'
import { allocatedIn, readDeployment } from './deployment'
import { type AllocationDuty, type Duty, daysIn, dutiesOf, overtimeIn } from './duty'
import { fingerprint } from './fingerprint'
import { roundMoney } from './money'
import { type PayMonth, payMonth } from './pay-month'

/** Others have their turn between them. */
const peopleAtOnce = 100

interface SheetsAsked {
  businessId: number
  createdBy: number
  month: string | number
  year: string | number
  /** Only of people who have none yet. */
  missing?: boolean
}

/** Makes the sheets of a month, and brings those that exist up to date. */
export async function keepAttendanceSheets(system: System, { businessId, createdBy, missing, ...asked }: SheetsAsked): Promise<void> {
  const month = payMonth(asked.month, asked.year)
  const inFirm = <Result>(work: (firm: Firm) => Promise<Result>) => system.inFirm(businessId, work, { createdBy })
  const people = await inFirm(async (firm) => {
    const allocated = await firm.findIds('allocation', allocatedIn(month), 'employeeId')
    const known = new Set(await firm.findIds('attendancesheets', rule`month == ${month.month} and year == ${month.year}`, 'employeeId'))
    return missing ? allocated.filter((id) => !known.has(id)) : [...new Set([...allocated, ...known])]
  })
  for (const employeeIds of blocks(people, peopleAtOnce)) {
    await inFirm(async (firm) => storeSheets(firm, month, employeeIds, dutiesOf(await readDeployment(firm, { ...month, employeeIds }))))
  }
}

/** Stores the sheets of these people. Those of allocations that they do not have any more go, unless more than the allocation went. */
export async function storeSheets(firm: Firm, month: PayMonth, employeeIds: number[], duties: Duty[]): Promise<void> {
  // Two who ask for them at the same moment would both make the missing ones.
  await firm.db.rows('select pg_advisory_xact_lock(hashtext($1))', [`attendancesheets ${firm.businessRow.id}`])
  const stored = await firm.findPicking(
    'attendancesheets',
    'employeeId',
    employeeIds,
    rule`month == ${month.month} and year == ${month.year} and employeeId containedIn ${employeeIds}`,
  )
  const known = grouped(stored, ({ attributes }) => attributes.allocationId)
  for (const { employee, allocations } of duties) {
    for (const allocation of allocations.filter(({ alcRow }) => alcRow)) {
      const allocationId = allocation.alcRow!.id
      const { values, attendanceData } = sheetOf(month, employee, allocation)
      const name = personName(employee)
      const mark = fingerprint({ name, values, attendanceData })
      const attributes = { allocationId, fingerprint: mark, customFields: { attendanceData } }
      // Whoever reads a report makes those of everybody. They are not his: a rule may let people view what they have made.
      const given = { name, createdBy: null, attributes }
      const [sheet] = known.get(allocationId) ?? []
      if (!sheet) await firm.create('attendancesheets', values, given)
      else if (sheet.attributes.fingerprint !== mark) await firm.edit('attendancesheets', [sheet], values, given)
      known.set(allocationId, known.get(allocationId)?.slice(1) ?? [])
    }
  }
  const left = [...known.values()].flat()
  if (left.length) await firm.remove('attendancesheets', await withoutPaid(firm, month, await withoutLost(firm, left)))
}

/** A deleted contract, and a deleted employee, take their plan along. What was attended stays true. */
async function withoutLost(firm: Firm, sheets: RecordOf<'attendancesheets'>[]): Promise<RecordOf<'attendancesheets'>[]> {
  const idsIn = (picker: 'contractId' | 'employeeId') => [...new Set(sheets.flatMap((sheet) => idOf(valuesOf(sheet)[picker]) ?? []))]
  const stillThere = async (folder: 'contracts' | 'employees', ids: number[]) =>
    new Set<number | undefined>(ids.length ? await firm.findIds(folder, rule`id containedIn ${ids}`) : [])
  const contracts = await stillThere('contracts', idsIn('contractId'))
  const employees = await stillThere('employees', idsIn('employeeId'))
  return sheets.filter((sheet) => {
    const { contractId, employeeId } = valuesOf(sheet)
    return contracts.has(idOf(contractId)) && employees.has(idOf(employeeId))
  })
}

/** Who is hired anew joins on another day, and a renewed contract has another period. What was paid before stays true as well. */
async function withoutPaid(firm: Firm, { month, year }: PayMonth, sheets: RecordOf<'attendancesheets'>[]) {
  const allocationOf = ({ attributes }: RecordOf<'attendancesheets'>) => Number(attributes.allocationId)
  const planned = new Set(await firm.findIds('allocation', rule`id containedIn ${sheets.map(allocationOf)}`))
  const approved = rule`payslipStatus == "approved" and month == ${month} and year == ${year}`
  const paid = new Set<number | undefined>(await firm.findIds('payslips', approved, 'employeeId'))
  return sheets.filter((sheet) => !planned.has(allocationOf(sheet)) || !paid.has(idOf(valuesOf(sheet).employeeId)))
}

/** Nobody has attended on a day to come, though he may be paid for it already. */
function sheetOf(month: PayMonth, employee: RecordOf<'employees'>, { sheet, contract, days: paid }: AllocationDuty) {
  const now = new Date()
  const days = paid.filter(({ dtString }) => new Date(dtString) <= now)
  const attendanceDays = daysIn(days)
  const worked = days.filter(({ kind }) => kind === 'work')
  const overtimeHrs = overtimeIn(days)
  const overtimeDays = sheet.contractHrs ? roundMoney(overtimeHrs / sheet.contractHrs) : 0
  const attendanceData = Object.fromEntries(
    Object.values(sheet.days).map(({ dt, dtString, attType, workingHrs, overtimeHrs: overtime }) => [
      dtString,
      dt <= now ? { attType: attType ?? '', workingHrs, overtimeHrs: overtime } : { attType: '', workingHrs: 0, overtimeHrs: 0 },
    ]),
  )
  const values: FieldsOf<'attendancesheets'> = {
    ...month,
    contractId: contract?.contractRow.id,
    customerId: contract?.customerRow?.id,
    employeeId: employee.id,
    designation: Number(sheet.designation),
    locationCode: sheet.locationCode,
    contractHrs: sheet.contractHrs,
    workingDays: daysIn(worked),
    workingHrs: roundMoney(Object.values(attendanceData).reduce((sum, day) => sum + day.workingHrs, 0)),
    overtimeHrs,
    overtimeDays,
    attendanceDays,
    netAttendanceDays: roundMoney(attendanceDays + overtimeDays),
  }
  return { values, attendanceData }
}
