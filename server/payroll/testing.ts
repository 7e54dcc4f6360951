/** A firm in Maharashtra that guards "Dock 4" in Pune, for the tests of pay. Everything that is not named has its default. */
import type { TestClient, TestServer } from 'server/http/testing'

type Values = Record<string, unknown>

export const day = (date: string) => new Date(`${date}T00:00:00+05:30`).toISOString()

export const period = (min: string, max: string | null) => ({ min: day(min), max: max && day(max) })

export type Works = Awaited<ReturnType<typeof openWorks>>

/** Answers the id of the record that was made. */
export async function make(boss: TestClient, folder: string, values: Values, more: Values = {}): Promise<number> {
  const made = await boss.apply(folder, 'create', null, { name: '', ...more, attributes: { customFields: values } })
  if (typeof made === 'string') throw new Error(`${folder}: ${made}`)
  return made[0].id
}

export async function openWorks(test: TestServer, handle = 'works') {
  const boss = await test.signUp(handle)
  const [pune] = await boss.list('district', { name: 'Pune' })
  const guard = await make(boss, 'products', { productSubCategory: 'worker' }, { name: 'Guard' })
  const customer = await make(
    boss,
    'partners',
    {
      groups: ['customers'],
      locationItems: [{ locationCode: 'Dock 4', city: 'Pune', state: 'Maharashtra', districtId: [pune.id] }],
      shiftItems: [
        { locationCode: 'Dock 4', shiftCode: 'E', inTime: '0360', outTime: '0840' },
        { locationCode: 'Dock 4', shiftCode: 'L', inTime: '0840', outTime: '1080' },
        { locationCode: 'Dock 4', shiftCode: 'N' },
      ],
    },
    { name: 'Harbour' },
  )
  const heads = { basicSalary: 12345, da: 1310, conveyance: 655, washing: 270, bonusPolicy: 'monthly' }
  const group = await make(boss, 'salarystructuregroups', { designation: [guard], ...heads })
  const line = { locationCode: 'Dock 4', designation: [guard], shiftCode: 'E', qty: 1, monthlyRate: 21700, salarystructureGroupId: [group] }
  const terms = { serviceChargeRate: 8, professionalTaxPolicy: 'stateSlabs', lwfDeduction: true }
  const contract = (values: Values = {}) =>
    make(boss, 'contracts', {
      customerId: [customer],
      contractPeriod: period('2026-01-01', null),
      contractItems: [line],
      ...terms,
      ...values,
    })
  const firstContract = await contract()

  return {
    boss,
    guard,
    customer,
    line,
    contract,
    firstContract,
    hire: (name: string, values: Values = {}) =>
      make(boss, 'employees', { employeeName: name, groups: ['team', 'guards'], ...values }, { name }),
    /** From the first day to the last, or for good. */
    allocate: (employee: number, min: string, max: string | null = '2027-12-31', { run = {}, ...values }: Values & { run?: Values } = {}) =>
      make(boss, 'allocation', {
        contractId: [firstContract],
        employeeId: [employee],
        designation: [guard],
        locationCode: 'Dock 4',
        allocationPeriod: [{ ...period(min, max), shiftCode: 'E', shiftType: 'regular', ...run }],
        ...values,
      }),
    attend: (employee: number, date: string, values: Values = {}) =>
      make(
        boss,
        'attendance',
        {
          contractId: [firstContract],
          employeeId: [employee],
          designation: [guard],
          locationCode: 'Dock 4',
          shiftCode: 'E',
          attendanceExceptionType: 'dailyAttendance',
          ...values,
        },
        { txnDate: day(date) },
      ),
    leave: (employee: number, min: string, max: string, values: Values = {}) =>
      make(boss, 'leaves', { employeeId: [employee], leaveType: 'CL', leaveStatus: 'approved', leavePeriod: { min, max }, ...values }),
    holiday: (date: string) => make(boss, 'holidays', {}, { name: 'Holiday', txnDate: day(date) }),
    /** Runs the payroll. Answers the rows of the result without their headings. */
    async pay(month: string, year = '2026', chosen: Values = {}) {
      const answer = await boss.apply('payslips', 'generatePayroll', null, { month, year, ...chosen })
      if (typeof answer === 'string') return answer as never
      return answer.at(-1).message.slice(1) as { title: string; status: string; err?: string }[]
    },
    async payslip(employee: number, month: string, more: Values = {}) {
      const slips = await boss.list('payslips', {
        attributes: { customFields: { employeeId: [employee], month, payslipType: 'regular', ...more } },
      })
      return slips[0]?.attributes.customFields
    },
  }
}
