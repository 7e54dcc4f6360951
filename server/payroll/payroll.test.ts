import { readSheet } from 'read-excel-file/node'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { keepAttendanceSheets } from '.'
import { day, make, openWorks, period, type Works } from './testing'

describe.each(testEngines)('payroll on %s', (engine) => {
  let test: TestServer
  let works: Works
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    works = await openWorks(test)
  })
  afterAll(() => test?.close())

  it('pays a month to the last paisa', async () => {
    const ravi = await works.hire('Ravi Kumar')
    await works.allocate(ravi, '2026-08-01')
    await works.holiday('2026-08-15')
    await works.attend(ravi, '2026-08-12', { attendanceType: 'A' })
    for (const date of ['2026-08-18', '2026-08-19', '2026-08-20']) await works.attend(ravi, date, { inTime: '0360', outTime: '0960' })
    await works.leave(ravi, '2026-08-24T03:30:00Z', '2026-08-25T12:30:00Z')
    await works.boss.apply('advance', 'create', null, { employeeId: [ravi], month: '08', year: '2026', advance: 5000, emi: 500 })
    expect(await works.pay('08')).toEqual([{ title: 'Ravi Kumar', status: 'Created' }])
    expect(await works.payslip(ravi, '08')).toMatchObject({
      workingDays: 26,
      attendanceDays: 25,
      overtimeHrs: 6,
      ncpDays: 1,
      basicSalary: 11870,
      hra: 2374.04,
      conveyance: 629.81,
      da: 1259.62,
      washing: 259.62,
      bonus: 988.79,
      overtime: 1042.92,
      totalEarnings: 18424.8,
      pf: 1576,
      esi: 301,
      professionalTax: 200,
      advance: 500,
      totalDeductions: 2577,
      netSalary: 15847.8,
      epsSalary: 13129.62,
      esiSalary: 17176.39,
      employerEps: 1094,
      employerPf: 482,
      pfAdminCharges: 65.65,
      edliContribution: 65.65,
      employerEsic: 816,
      netPfContribution: 3283.3,
      contractSalaryItems: [{ basicSalary: 11870, advance: 500, totalEarnings: 18424.8, netSalary: 15847.8 }],
    })
  })

  const otherSite = async () => ({ contractId: [await works.contract()] })

  it('pays everybody who was never absent exactly his salary', async () => {
    const [stays, moves, rests] = [await works.hire('Stays'), await works.hire('Moves'), await works.hire('Rests')]
    await works.allocate(stays, '2026-08-01')
    await works.allocate(moves, '2026-08-01', '2026-08-15')
    await works.allocate(moves, '2026-08-16', null, await otherSite())
    await works.allocate(rests, '2026-08-01')
    await works.leave(rests, '2026-08-07T03:30:00Z', '2026-08-10T12:30:00Z')
    await works.pay('08', '2026', { employeeId: [stays, moves, rests] })
    for (const id of [stays, moves, rests])
      expect(await works.payslip(id, '08')).toMatchObject({ totalEarnings: 18077.34, attendanceDays: 26, ncpDays: 0 })
    const { contractSalaryItems } = await works.payslip(moves, '08')
    expect(contractSalaryItems.map(({ attendanceDays }: any) => attendanceDays)).toEqual([12, 14])
  })

  it('counts the record of a day once, whatever somebody is allocated for besides', async () => {
    const double = await works.hire('Double')
    await works.allocate(double, '2026-09-01')
    await works.allocate(double, '2026-09-01', '2026-09-02', { run: { shiftCode: 'L', shiftType: 'overtime' } })
    await works.attend(double, '2026-09-01', { inTime: '0360', outTime: '1080' })
    await works.pay('09', '2026', { employeeId: [double] })
    expect(await works.payslip(double, '09')).toMatchObject({
      attendanceDays: 26,
      overtimeHrs: 8,
      contractSalaryItems: [{ overtimeHrs: 8 }],
    })
  })

  it('names who cannot be paid and why, and pays him after it is mended', async () => {
    const other = { ...works.line, salarystructureGroupId: undefined }
    const bare = await works.contract({ contractItems: [other] })
    const [asha, om, fine] = [await works.hire('Asha'), await works.hire('Om'), await works.hire('Fine')]
    await works.allocate(asha, '2026-10-01', null, { contractId: [bare] })
    await works.allocate(om, '2026-10-01', null, { run: { shiftCode: 'N' } })
    await works.allocate(fine, '2026-10-01')
    const chosen = { employeeId: [asha, om, fine] }
    expect(await works.pay('10', '2026', chosen)).toEqual([
      { title: 'Asha', status: 'Not made', err: 'No salary for Guard at Dock 4. Enter it in "Salary Structure".' },
      { title: 'Om', status: 'Not made', err: 'Shift N has no times at Dock 4.' },
      { title: 'Fine', status: 'Created', err: '' },
    ])
    await works.boss.apply('contracts', 'edit', bare, { contractItems: [works.line] })
    const [{ id: allocation }] = await works.boss.list('allocation', { attributes: { customFields: { employeeId: [om] } } })
    const run = { min: '2026-09-30T18:30:00.000Z', max: '2026-10-30T18:30:00.000Z', shiftCode: 'E', shiftType: 'regular' }
    await works.boss.apply('allocation', 'edit', allocation, { allocationPeriod: [run] })
    expect(await works.pay('10', '2026', { employeeId: [asha, om] })).toEqual([
      { title: 'Asha', status: 'Created' },
      { title: 'Om', status: 'Created' },
    ])
  })

  it('names whose contract is gone, and counts of each day what was recorded last', async () => {
    const { boss } = works
    const [lost, mended] = [await works.hire('Lost'), await works.hire('Mended')]
    const gone = await works.contract()
    const allocation = await works.allocate(lost, '2026-10-01', null, { contractId: [gone] })
    const deleted = await works.hire('Deleted')
    await works.allocate(deleted, '2026-10-01', null, { contractId: [gone] })
    await boss.apply('employees', 'delete', deleted)
    await boss.apply('contracts', 'delete', gone)
    await works.allocate(mended, '2026-10-01')
    await works.attend(mended, '2026-10-12', { attendanceType: 'A' })
    await works.attend(mended, '2026-10-12', { attendanceType: 'P' })
    await works.attend(mended, '2026-10-13', { attendanceType: 'A', attendanceExceptionType: 'monthlyAttendance' })
    await works.leave(mended, '2026-10-14T03:30:00Z', '2026-10-14T12:30:00Z', { leaveType: 'LWP', leaveStatus: 'created' })
    expect(await works.pay('10', '2026', { employeeId: [lost, mended, deleted] })).toEqual([
      { title: 'Lost', status: 'Not made', err: `Allocation ${allocation} belongs to a contract that was deleted.` },
      { title: 'Deleted', status: 'Not made', err: 'This employee was deleted, but is still allocated.' },
      { title: 'Mended', status: 'Created', err: '' },
    ])
    await boss.apply('employees', 'delete', mended)
    const [again] = await works.pay('10', '2026', { employeeId: [mended] })
    expect(again).toEqual({ title: 'Mended', status: 'Unchanged', err: 'This employee was deleted, but is still allocated.' })
    expect(await works.payslip(mended, '10')).toMatchObject({ attendanceDays: 27, ncpDays: 0 })
  })

  it('pays regular staff without a contract, and who is only due a bonus', async () => {
    const [clerk, former] = [await works.hire('Clerk', { employeeType: 'regular', groups: ['team'] }), await works.hire('Former')]
    await salary(clerk, { basicSalary: 10000 })
    await works.boss.apply('reimbursements', 'create', null, {
      employeeId: [former],
      month: '10',
      year: '2026',
      bonus: 500,
      lta: 200,
      otherIncome: 100,
    })
    await works.pay('10', '2026', { employeeId: [clerk, former] })
    const paid = await works.payslip(clerk, '10')
    expect(paid).toMatchObject({ totalEarnings: 12000, pf: 1200, esi: 210, professionalTax: 0 })
    expect(paid.contractSalaryItems).toMatchObject([{ totalEarnings: 12000, netSalary: 10590 }])
    expect(await works.payslip(former, '10')).toMatchObject({ bonus: 500, otherIncome: 300, totalEarnings: 800, esi: 6 })
  })

  it('pays a bonus for all months since the last', async () => {
    const guard = await works.hire('Bonus')
    await salary(guard, { basicSalary: 10000, bonusPolicy: 'quarterly', bonus: 100 })
    await works.allocate(guard, '2026-04-01', '2026-06-15')
    const paid: number[] = []
    for (const month of ['04', '05', '06']) {
      await works.pay(month, '2026', { employeeId: [guard] })
      paid.push((await works.payslip(guard, month)).bonus)
    }
    // Half of June has 13 of 26 days.
    expect(paid).toEqual([0, 0, 250])
  })

  it('pays the bonus of who has left in the month in which all others get theirs', async () => {
    const left = await works.hire('Left Early')
    await salary(left, { basicSalary: 10000, bonusPolicy: 'yearly', bonus: 100 })
    await works.allocate(left, '2026-11-01', '2026-12-31')
    await works.pay('11', '2026', { employeeId: [left] })
    await works.pay('12', '2026', { employeeId: [left] })
    const chosen = { employeeId: [left], contractId: [works.firstContract] }
    expect(await works.pay('01', '2027', chosen)).toEqual([])
    const title = 'Left Early'
    expect(await works.pay('03', '2027', chosen)).toEqual([{ title, status: 'Created' }])
    expect(await works.payslip(left, '03')).toMatchObject({ bonus: 200, totalEarnings: 200, netSalary: 200, attendanceDays: 0 })
    expect(await works.pay('03', '2027', chosen)).toEqual([{ title, status: 'Updated' }])
    expect(await works.pay('03', '2028', chosen)).toEqual([])
  })

  const salary = (employee: number, values: object) =>
    works.boss.apply('salarystructure', 'create', null, { employeeId: [employee], month: '01', year: '2026', ...values })

  it.each([
    ['a salary above the limit', { basicSalary: 18000 }, {}, '11', { pf: 1800, employerEps: 1250, employerPf: 550 }],
    ['the limit lifted', { basicSalary: 18000 }, { pfExceed: true }, '11', { pf: 2160, employerEps: 1250, employerPf: 910 }],
    ['no fund', { basicSalary: 18000 }, { pfDeduct: false }, '11', { pf: 0, employerEps: 0, netPfContribution: 0 }],
    ['professional tax of February', { basicSalary: 18000 }, {}, '02', { professionalTax: 300 }],
    ['welfare fund in December', { basicSalary: 18000 }, { employeeType: 'regular' }, '12', { lwfDeduction: 12, employerLwfDeduction: 18 }],
    ['wages above the limit of state insurance', { basicSalary: 18334 }, {}, '11', { esi: 0, employerEsic: 0, esiSalary: 0 }],
  ])('deducts by law: %s', async (name, structure, values, month, expected) => {
    const employee = await works.hire(name, values)
    await salary(employee, structure)
    await works.allocate(employee, `2026-${month}-01`)
    await works.pay(month, '2026', { employeeId: [employee] })
    expect(await works.payslip(employee, month)).toMatchObject(expected)
  })

  it.each([
    ['a restricted salary', 18000, { pfPolicy: true, pfAmount: 10000 }, {}, { pf: 1200, epsSalary: 10000 }],
    ['no fund for the contract', 18000, { pfDeduct: false }, {}, { pf: 0 }],
    ['a fund for its line only', 18000, { pfDeduct: false }, { pfDeduction: true }, { pf: 1800 }],
    ['insurance up to a ceiling', 20000, { esiExceed: true, esiPolicy: true }, {}, { esiSalary: 21000, esi: 368, employerEsic: 998 }],
    ['insurance of the whole salary', 20000, { esiExceed: true }, {}, { esiSalary: 24000, esi: 420 }],
    ['a percentage of its own', 10000, { esiEmpPercentage: 3.25 }, {}, { esi: 210, employerEsic: 390 }],
    ['a fixed tax', 10000, { professionalTaxPolicy: 'fixedAmount', professionalTax: 150 }, {}, { professionalTax: 150 }],
  ])('keeps to the contract: %s', async (name, basicSalary, terms, line, expected) => {
    const employee = await works.hire(name)
    await salary(employee, { basicSalary })
    const contractId = [await works.contract({ ...terms, contractItems: [{ ...works.line, ...line }] })]
    await works.allocate(employee, '2026-09-01', null, { contractId })
    await works.pay('09', '2026', { employeeId: [employee] })
    expect(await works.payslip(employee, '09')).toMatchObject(expected)
  })

  it('insures by a text of the contract, and nobody in a district without state insurance', async () => {
    const { boss } = works
    const [own, remote] = [await works.hire('Own'), await works.hire('Remote')]
    for (const id of [own, remote]) await salary(id, { basicSalary: 10000 })
    const policy = await make(boss, 'esiPolicyMap', { esicExpr: 'basicSalary' })
    const [nicobar] = await boss.list('district', { name: 'Nicobar' })
    const dock = {
      locationItems: [{ locationCode: 'Dock 4', districtId: [nicobar.id] }],
      shiftItems: [{ locationCode: 'Dock 4', shiftCode: 'E', inTime: '0360', outTime: '0840' }],
    }
    const island = await make(boss, 'partners', dock, { name: 'Island' })
    await works.allocate(own, '2026-09-01', null, { contractId: [await works.contract({ esiPolicyId: [policy] })] })
    await works.allocate(remote, '2026-09-01', null, { contractId: [await works.contract({ customerId: [island] })] })
    await works.pay('09', '2026', { employeeId: [own, remote] })
    expect(await works.payslip(own, '09')).toMatchObject({ esiSalary: 10000, esi: 175 })
    expect(await works.payslip(remote, '09')).toMatchObject({ esi: 0, employerEsic: 0 })
  })

  it('takes nobody out of the state insurance for overtime, and nobody in for a short month', async () => {
    const [busy, manager] = [await works.hire('Busy'), await works.hire('Manager')]
    await salary(busy, { basicSalary: 16500, conveyance: 200 })
    await salary(manager, { basicSalary: 18000, conveyance: 400 })
    await works.holiday('2026-11-10')
    await works.allocate(busy, '2026-11-01')
    await works.allocate(manager, '2026-11-01', '2026-11-14')
    // 20 000 / 25 days / 8 hours, paid double for 10 hours, are 2000.
    for (const date of ['2026-11-02', '2026-11-03', '2026-11-04', '2026-11-05', '2026-11-06']) {
      await works.attend(busy, date, { inTime: '0360', outTime: '0960' })
    }
    await works.pay('11', '2026', { employeeId: [busy, manager] })
    expect(await works.payslip(busy, '11')).toMatchObject({ overtime: 2000, esiSalary: 22000, esi: 385, employerEsic: 1045 })
    expect(await works.payslip(manager, '11')).toMatchObject({ esi: 0, employerEsic: 0 })
  })

  it('takes back loans month by month, also after a payslip was corrected', async () => {
    const { boss } = works
    const debtor = await works.hire('Debtor')
    await works.allocate(debtor, '2027-01-01', '2027-12-31')
    const loan = (advance: number, emi: number) =>
      boss.apply('advance', 'create', null, { employeeId: [debtor], month: '01', year: '2027', advance, emi })
    await loan(5000, 2000)
    await loan(900, 300)
    const taken: number[] = []
    for (const month of ['01', '02', '03', '04', '05', '06']) {
      await works.pay(month, '2027', { employeeId: [debtor] })
      const [slip] = await boss.list('payslips', { attributes: { customFields: { employeeId: [debtor], month, year: '2027' } } })
      if (month === '02') await boss.apply('payslips', 'edit', slip.id, { advance: 500 })
      taken.push(month === '02' ? 500 : slip.attributes.customFields.advance)
    }
    expect(taken).toEqual([2300, 500, 2300, 800, 0, 0])
  })

  it.each([
    ['', []],
    [', also before another loan begins', [{ month: '03', year: '2027', advance: 3000, emi: 1000 }]],
  ])('takes back no more than was lent when a month is paid after the next one%s', async (name, later) => {
    const debtor = await works.hire(`Paid Late${name}`)
    await works.allocate(debtor, '2026-11-01')
    for (const loan of [{ month: '11', year: '2026', advance: 5000, emi: 2000 }, ...later])
      await works.boss.apply('advance', 'create', null, { employeeId: [debtor], ...loan })
    const [first, late, next, last] = ['11/2026', '12/2026', '01/2027', '02/2027'].map((month) => month.split('/') as [string, string])
    for (const month of [first, next, late, late, last]) await works.pay(...month, { employeeId: [debtor] })
    const taken = [first, late, next, last].map(async ([month, year]) => (await works.payslip(debtor, month, { year })).advance)
    expect(await Promise.all(taken)).toEqual([2000, 1000, 2000, 0])
  })

  it('takes back the same when a month is run again after one in which another loan has begun', async () => {
    const debtor = await works.hire('Borrows Again')
    await works.allocate(debtor, '2026-11-01')
    const first = { month: '11', year: '2026', advance: 5000, emi: 3000 }
    for (const loan of [first, { month: '01', year: '2027', advance: 3000, emi: 500 }])
      await works.boss.apply('advance', 'create', null, { employeeId: [debtor], ...loan })
    const taken = async (month: string, year: string) => {
      await works.pay(month, year, { employeeId: [debtor] })
      return (await works.payslip(debtor, month, { year })).advance
    }
    expect([await taken('11', '2026'), await taken('12', '2026'), await taken('01', '2027')]).toEqual([3000, 2000, 500])
    expect(await taken('12', '2026')).toBe(2000)
  })

  it('says where the bonus of a month is missing that is paid after the one it is paid with', async () => {
    const guard = await works.hire('Bonus Late')
    await works.allocate(guard, '2027-04-01')
    await make(works.boss, 'salarystructure', {
      employeeId: [guard],
      month: '04',
      year: '2026',
      basicSalary: 12000,
      bonusPolicy: 'quarterly',
    })
    const run = (month: string) => works.pay(month, '2027', { employeeId: [guard] })
    for (const month of ['04', '06']) await run(month)
    const err = 'The bonus of May 2027 belongs to June 2027. Run that month again.'
    // The first answer may be lost.
    for (const _ of ['first', 'second']) expect(await run('05')).toContainEqual({ title: 'Bonus Late', status: 'To check', err })
    await run('06')
    expect(await works.payslip(guard, '06', { year: '2027' })).toMatchObject({ bonus: 2998.8 })
    expect(await run('05')).toEqual([{ title: 'Bonus Late', status: 'Updated' }])
    await works.attend(guard, '2027-05-12', { attendanceType: 'A' })
    expect(await run('05')).toContainEqual({ title: 'Bonus Late', status: 'To check', err })

    const gone = await works.hire('Gone Before June')
    await works.allocate(gone, '2027-05-01', '2027-05-31')
    await make(works.boss, 'salarystructure', {
      employeeId: [gone],
      month: '04',
      year: '2026',
      basicSalary: 12000,
      bonusPolicy: 'quarterly',
    })
    expect(await works.pay('05', '2027', { employeeId: [gone] })).toContainEqual({ title: 'Gone Before June', status: 'To check', err })
  })

  it('never takes more than was earned, and says what is still owed', async () => {
    const poor = await works.hire('Poor')
    await works.allocate(poor, '2026-09-01', '2026-09-01')
    await works.boss.apply('advance', 'create', null, { employeeId: [poor], month: '09', year: '2026', advance: 5000, emi: 2000 })
    const [{ status }] = await works.pay('09', '2026', { employeeId: [poor] })
    const { advance, netSalary } = await works.payslip(poor, '09')
    expect(netSalary).toBe(0)
    expect(status).toBe(`Created. Not deducted: ${(2000 - advance).toFixed(2)} of the loan`)
  })

  it('says when nobody has entered how a loan is taken back', async () => {
    const debtor = await works.hire('Without Instalments')
    await works.allocate(debtor, '2026-09-01')
    await works.boss.apply('advance', 'create', null, { employeeId: [debtor], month: '09', year: '2026', advance: 5000 })
    expect(await works.pay('09', '2026', { employeeId: [debtor] })).toEqual([
      { title: 'Without Instalments', status: 'Created. Not deducted: 5000.00 of a loan without "Deduction Per Month"' },
    ])
  })

  it('says what somebody owes when he leaves', async () => {
    const leaver = await works.hire('Leaves Owing', { dateOfLeaving: day('2026-12-01') })
    await works.allocate(leaver, '2026-11-01')
    await works.boss.apply('advance', 'create', null, { employeeId: [leaver], month: '11', year: '2026', advance: 2000, emi: 500 })
    const statusOf = async (month: string) => (await works.pay(month, '2026', { employeeId: [leaver] }))[0].status
    expect(await statusOf('11')).toBe('Created')
    expect(await statusOf('12')).toBe('Created. Not deducted: 1000.00 of the loan that is due later')
  })

  it.each([
    [3, [333.33, 333.34, 333.33]],
    [null, [1000]],
  ])('pays arrears in instalments that add up (%s), and insures them by the month that they are for', async (noOfInstallments, amounts) => {
    const { boss } = works
    const late = await works.hire(`Late ${noOfInstallments}`, { employeeType: 'dailyWager' })
    const due = { employeeId: [late], contractId: [works.firstContract], locationCode: 'Dock 4', designation: [works.guard] }
    await boss.apply('arrears', 'create', null, {
      ...due,
      arrearMonth: '05',
      arrearYear: '2026',
      month: '09',
      year: '2026',
      noOfInstallments,
      conveyance: 1000,
    })
    const paid: number[] = []
    for (const month of ['09', '10', '11', '12']) {
      await works.pay(month, '2026', { employeeId: [late] })
      const [slip] = await boss.list('payslips', { attributes: { customFields: { employeeId: [late], month } } })
      if (slip) paid.push(slip.attributes.customFields.totalEarnings)
    }
    expect(paid).toEqual(amounts)
  })

  const late =
    '2000.00 of the arrears of May 2026 are paid now, because less was paid in their time than is entered. If they are settled, correct "Arrears" to what was paid, and run again.'
  const toDeduct = 'Correct "Arrears" to what was paid, and enter the difference in "Payroll Deductions".'
  it.each([
    ['fewer instalments', { noOfInstallments: 1 }, [1000, 2000], late],
    ['another number of them', { noOfInstallments: 2 }, [1000, 2000]],
    ['more', { conveyance: 6000 }, [1000, 2500, 2500]],
    ['less', { conveyance: 2000 }, [1000, 500, 500]],
    ['another head', { conveyance: 0, washing: 3000 }, [1000, 1500, 500]],
    ['a later start', { month: '10' }, [1000, 666.67, 666.66, 666.67]],
    ['another month that they are for', { arrearMonth: '04' }, [1000, 1000, 1000]],
    ['too little', { conveyance: 500 }, [1000], `1000.00 of the arrears of May 2026 were paid, but 500.00 are entered now. ${toDeduct}`],
  ])('pays what is entered in all when arrears get %s after the first instalment', async (name, change, amounts, err?: string) => {
    const { boss } = works
    const guard = await works.hire(`Arrears ${name}`, { employeeType: 'dailyWager' })
    const chosen = { employeeId: [guard] }
    const begin = { arrearMonth: '05', arrearYear: '2026', month: '09', year: '2026', noOfInstallments: 3 }
    const arrear = await make(boss, 'arrears', { ...chosen, ...begin, conveyance: 3000 })
    const slips = async (month: string) => boss.list('payslips', { attributes: { customFields: { ...chosen, month, year: '2026' } } })
    await works.pay('09', '2026', chosen)
    const [{ id }] = await slips('09')
    await boss.apply('payslips', 'approve', id)
    await boss.apply('arrears', 'edit', arrear, change)
    const said: unknown[] = []
    for (const month of ['10', '11', '10', '12']) said.push(...(await works.pay(month, '2026', chosen)).map((row) => row.err))
    const paid = await Promise.all(['09', '10', '11', '12'].map(slips))
    expect(paid.flat().map(({ attributes }: any) => attributes.customFields.totalEarnings)).toEqual(amounts)
    expect([...new Set(said.filter(Boolean))]).toEqual(err ? [err] : [])
  })

  it('follows arrears that are deleted and entered again, and says who was paid those of somebody else', async () => {
    const { boss } = works
    const [wrong, right] = [await works.hire('Arrears Wrong'), await works.hire('Arrears Right')]
    const values = { arrearMonth: '05', arrearYear: '2026', month: '09', year: '2026', noOfInstallments: 3, conveyance: 3000 }
    const enter = (more: object) => make(boss, 'arrears', { ...values, employeeId: [wrong], ...more })
    const told = async (month: string) => {
      const rows = await works.pay(month, '2026', { employeeId: [wrong, right] })
      return rows.flatMap(({ err }) => err || [])
    }
    const paid = async (month: string) => {
      const slips = await boss.list('payslips', {
        attributes: { customFields: { arrearMonth: '05', arrearYear: '2026', month, year: '2026' } },
      })
      const own = slips.map(({ attributes: { customFields } }: any) => [customFields.employeeId[0].id, customFields.totalEarnings])
      return own.filter(([id]: number[]) => [wrong, right].includes(id))
    }
    await works.allocate(wrong, '2026-09-01')
    const first = await enter({})
    await told('09')
    await boss.apply('arrears', 'delete', first)
    const again = await enter({})
    expect(await told('10')).toEqual([])
    expect(await paid('10')).toEqual([[wrong, 1000]])

    await boss.apply('arrears', 'edit', again, { employeeId: [right] })
    const steps = 'Enter in "Payroll Deductions" what was too much.'
    expect(await told('11')).toEqual([`2000.00 were paid of arrears of May 2026 that are not entered any more. ${steps}`])
    expect(await told('12')).toEqual([])
    await enter({ conveyance: 2000 })
    expect(await told('11')).toEqual([])
    expect(await paid('11')).toEqual([[right, 3000]])
  })

  it('pays a month in which somebody has entered arrears for nobody', async () => {
    const before = await works.pay('01', '2025')
    await make(works.boss, 'arrears', { arrearMonth: '05', arrearYear: '2024', month: '01', year: '2025', conveyance: 300 })
    expect(await works.pay('01', '2025')).toEqual(before)
  })

  it('names arrears that were entered when their month was paid already, and pays them by that month', async () => {
    const guard = await works.hire('Arrears Too Late')
    await works.allocate(guard, '2026-09-01')
    const run = (month: string) => works.pay(month, '2026', { employeeId: [guard] })
    await run('09')
    const begin = { arrearMonth: '05', arrearYear: '2026', month: '09', year: '2026' }
    const arrear = await make(works.boss, 'arrears', { employeeId: [guard], ...begin, conveyance: 300 })
    const err =
      'The arrears of May 2026 were to be paid from September 2026 on, and never were. Run that month again, let them start later, or delete them if they are settled.'
    expect(await run('10')).toContainEqual({ title: 'Arrears Too Late', status: 'To check', err })
    expect(await run('09')).toContainEqual({ title: 'Arrears Too Late, arrears of May 2026', status: 'Created' })
    expect(await run('10')).toEqual([{ title: 'Arrears Too Late', status: 'Updated' }])
    await works.boss.apply('arrears', 'delete', arrear)
    expect(await run('09')).toContainEqual({ title: 'Arrears Too Late, arrears of May 2026', status: 'Nothing to pay, deleted' })
  })

  it('leaves alone what people approved or corrected, and takes back what nobody is due any more', async () => {
    const { boss } = works
    const names = ['Approved', 'Corrected', 'Gone', 'Absent', 'Same']
    const ids: number[] = []
    for (const name of names) ids.push(await works.hire(name))
    const allocations: number[] = []
    for (const id of ids) allocations.push(await works.allocate(id, '2026-06-01', '2026-06-30'))
    const chosen = { employeeId: ids }
    await works.pay('06', '2026', chosen)
    const slipOf = async (id: number) =>
      (await boss.list('payslips', { attributes: { customFields: { employeeId: [id], month: '06' } } }))[0]
    await boss.apply('payslips', 'approve', (await slipOf(ids[0])).id)
    await boss.apply('payslips', 'edit', (await slipOf(ids[1])).id, { incomeTax: 100 })
    const { netSalary, contractSalaryItems } = (await slipOf(ids[1])).attributes.customFields
    expect(contractSalaryItems).toMatchObject([{ incomeTax: 100, netSalary: expect.closeTo(netSalary, 2) }])
    await boss.apply('allocation', 'delete', allocations[2])
    await works.attend(ids[3], '2026-06-10', { attendanceType: 'A' })
    const answer = await boss.apply('payslips', 'generatePayroll', null, { month: '06', year: '2026', ...chosen })
    expect(answer.at(-1)).toEqual({
      status: 'ok',
      message: [
        { title: 'Name', status: 'Status' },
        { title: 'Approved', status: 'Approved, unchanged' },
        { title: 'Corrected', status: 'Corrected by hand, unchanged' },
        { title: 'Gone', status: 'Nothing to pay, deleted' },
        { title: 'Absent', status: 'Updated' },
        { title: 'Same', status: 'Updated' },
      ],
    })
    expect(answer.flatMap(({ id, name }: any) => (id ? [name] : []))).toEqual(['Absent'])
    const present = await boss.list('payslips', { attributes: { customFields: { employeeId: ids, month: '06' } } })
    expect(present).toHaveLength(4)
    const sheets = await boss.list('attendancesheets', { attributes: { customFields: { employeeId: ids, month: '06' } } })
    expect(sheets.map(({ attributes }: any) => attributes.customFields.attendanceDays).sort()).toEqual([25, 26, 26, 26])
  })

  it('says no to who may not, to what is no month, and to a second press', async () => {
    const guard = await joinAs(test, works.boss.businessId, 'Guard', ['team', 'guards'])
    expect(await guard.apply('payslips', 'generatePayroll', null, { month: '07', year: '2026' })).toMatch(/^403 /)
    expect(await works.pay('', '2026')).toBe('422 Choose a month and a year.')
    const other = await test.signUp('other-firm')
    const stranger = await make(other, 'employees', { employeeName: 'Stranger' })
    expect(await works.pay('07', '2026', { employeeId: [stranger] })).toEqual([])
    const second = await test.system.runs.inTurn(works.boss.businessId, 'payroll', () => works.pay('07'))
    expect(second).toContain('422 Payslips are being made already')
  })

  it('keeps the sheets of whom it has paid when he is hired anew or his contract is renewed', async () => {
    const { boss } = works
    const [again, renewed, unpaid] = [await works.hire('Again'), await works.hire('Renewed'), await works.hire('Unpaid')]
    const contract = await works.contract()
    for (const id of [again, unpaid]) await works.allocate(id, '2026-04-01', '2026-04-30')
    await works.allocate(renewed, '2026-04-01', '2026-04-30', { contractId: [contract] })
    const chosen = { employeeId: [again, renewed, unpaid], month: '04', year: '2026' }
    await works.pay('04', '2026', chosen)
    const slips = await boss.list('payslips', { attributes: { customFields: { ...chosen, employeeId: [again, renewed] } } })
    for (const { id } of slips) await boss.apply('payslips', 'approve', id)
    await boss.apply('contracts', 'edit', contract, { contractPeriod: period('2026-05-01', null) })
    for (const id of [again, unpaid]) await boss.apply('employees', 'edit', id, { dateOfJoining: day('2026-05-01') })
    await keepAttendanceSheets(test.system, { businessId: boss.businessId, createdBy: boss.employeeId, month: 4, year: 2026 })
    const sheets = await boss.list('attendancesheets', { attributes: { customFields: chosen } })
    expect(sheets.map(({ name }: any) => name).sort()).toEqual(['Again', 'Renewed'])
  })

  it('has the sheets of a month that is not paid yet', async () => {
    const early = await works.hire('Early')
    const allocation = await works.allocate(early, '2026-04-01', '2026-04-30')
    const asked = { businessId: works.boss.businessId, createdBy: works.boss.employeeId, month: 4, year: 2026 }
    const keep = () => keepAttendanceSheets(test.system, asked)
    const sheets = async () =>
      (await works.boss.list('attendancesheets', { attributes: { customFields: { employeeId: [early], month: '04' } } })).map(
        ({ attributes }: any) => attributes.customFields,
      )
    await keep()
    const [sheet] = await sheets()
    expect(sheet).toMatchObject({ employeeId: [{ id: early }], attendanceDays: 26, workingHrs: 208, contractHrs: 8 })
    expect(sheet.attendanceData[day('2026-04-05')]).toMatchObject({ attType: 'R', workingHrs: 0 })
    await works.boss.apply('allocation', 'delete', allocation)
    await keep()
    expect(await sheets()).toEqual([])
  })

  it('keeps the sheets of a deleted contract, and of somebody who was deleted', async () => {
    const { boss } = works
    const keep = () => keepAttendanceSheets(test.system, { businessId: boss.businessId, createdBy: boss.employeeId, month: 3, year: 2026 })
    const contractId = await works.contract()
    const [stays, goes] = [await works.hire('Was There'), await works.hire('Was Deleted')]
    const sheets = () => boss.list('attendancesheets', { attributes: { customFields: { employeeId: [stays, goes], month: '03' } } })
    await works.allocate(stays, '2026-03-01', '2026-03-31', { contractId: [contractId] })
    await works.allocate(goes, '2026-03-01', '2026-03-31')
    await keep()
    expect(await sheets()).toHaveLength(2)
    await boss.apply('contracts', 'delete', contractId)
    await boss.apply('employees', 'delete', goes)
    await keep()
    expect(await sheets()).toHaveLength(2)
  })

  it('knows nobody who has attended in a month to come', async () => {
    const guard = await works.hire('Planned')
    await works.allocate(guard, '2026-01-01', null)
    const next = new Date(Date.now() + 35 * 24 * 60 * 60 * 1000)
    const [month, year] = [String(next.getMonth() + 1).padStart(2, '0'), String(next.getFullYear())]
    const pay = { employeeId: [guard] }
    expect(await works.pay(month, year, pay)).toEqual([{ title: 'Planned', status: 'Created' }])
    expect((await works.payslip(guard, month, { year })).ncpDays).toBe(0)
    const [sheet] = await works.boss.list('attendancesheets', { attributes: { customFields: { ...pay, month, year } } })
    const { attendanceDays, attendanceData } = sheet.attributes.customFields
    expect([attendanceDays, new Set(Object.values<any>(attendanceData).map(({ attType }) => attType))]).toEqual([0, new Set([''])])
  })

  it('says when an approved payslip is too old, until an arrear has made it good', async () => {
    const { boss } = works
    const guard = await works.hire('Too Old')
    await salary(guard, { basicSalary: 13500 })
    await works.allocate(guard, '2026-05-01', '2026-05-31')
    await works.attend(guard, '2026-05-12', { attendanceType: 'A' })
    const run = () => works.pay('05', '2026', { employeeId: [guard] })
    await run()
    const [{ id }] = await boss.list('payslips', { attributes: { customFields: { employeeId: [guard], month: '05' } } })
    await boss.apply('payslips', 'approve', id)
    const unchanged = { title: 'Too Old', status: 'Approved, unchanged' }
    expect(await run()).toEqual([unchanged])
    await works.attend(guard, '2026-05-12', { attendanceType: 'P' })
    const advice = 'Delete it and run again, or pay an arrear.'
    expect(await run()).toEqual([{ ...unchanged, err: `Approved with 600.00 less than is due now. ${advice}` }])
    const arrear = {
      arrearMonth: '05',
      arrearYear: '2026',
      month: '06',
      year: '2026',
      noOfInstallments: 1,
      conveyance: 599.5,
    }
    await boss.apply('arrears', 'create', null, { employeeId: [guard], locationCode: 'Dock 4', designation: [works.guard], ...arrear })
    expect(await run()).toEqual([unchanged])
    for (const date of ['13', '14']) await works.attend(guard, `2026-05-${date}`, { attendanceType: 'A' })
    expect((await run())[0].err).toBe(`Approved with 600.00 more than is due now. Delete it and run again.`)
  })

  it('pays nobody for a month without duty but the office, and says so', async () => {
    const [idle, present, left, clerk] = [
      await works.hire('Idle', { employeeType: 'regular' }),
      await works.hire('Present', { employeeType: 'regular' }),
      await works.hire('Left', { employeeType: 'regular', dateOfLeaving: day('2026-06-30') }),
      await works.hire('Posted Clerk', { employeeType: 'regular', groups: ['team'] }),
    ]
    const [unnamed, lapsed] = [
      await works.contract({ contractPeriod: null }),
      await works.contract({ contractPeriod: period('2026-09-01', null) }),
    ]
    await works.attend(present, '2026-08-12')
    await works.allocate(clerk, '2026-08-01', '2026-08-31', { contractId: [unnamed] })
    const early = await works.hire('Too Early')
    await works.allocate(early, '2026-08-10', '2026-08-12', { contractId: [lapsed] })
    await works.allocate(left, '2026-06-01', null, { contractId: [lapsed] })
    expect(await works.pay('08', '2026', { employeeId: [idle, present, left, clerk, early] })).toEqual([
      { title: 'Idle', status: 'Not made', err: 'Idle has no duty in August 2026.' },
      { title: 'Present', status: 'Not made', err: 'Present has attendance, but no allocation in August 2026.' },
      { title: 'Posted Clerk', status: 'Not made', err: `Contract ${unnamed} has no "Contract Period", and he is allocated.` },
      { title: 'Too Early', status: 'Not made', err: `Contract ${lapsed} begins on 01-09-2026, and he is allocated before.` },
    ])
  })

  it('names who has a salary in the office, but was entered as a daily wager', async () => {
    const clerk = await works.hire('Accountant', { groups: ['team'], dateOfJoining: day('2026-05-01') })
    const spare = await works.hire('Spare Guard')
    for (const id of [clerk, spare]) await salary(id, { month: '05', year: '2026', basicSalary: 15000 })
    const said = async (month: string) => (await works.pay(month)).filter(({ title }) => ['Accountant', 'Spare Guard'].includes(title))
    expect(await said('04')).toEqual([])
    const err = 'Accountant has a salary, but no allocation. For office staff choose the Employee Type "Regular".'
    expect(await said('05')).toEqual([{ title: 'Accountant', status: 'Not made', err }])
    await works.boss.apply('employees', 'edit', clerk, { employeeType: 'regular' })
    expect(await said('05')).toMatchObject([{ title: 'Accountant', status: 'Created' }])
  })

  it('names who was on duty before he joined or after he left', async () => {
    const [back, again, late, anew] = [
      await works.hire('Came Back', { dateOfLeaving: day('2026-03-31') }),
      await works.hire('Planned Again', { dateOfLeaving: day('2026-03-31') }),
      await works.hire('Late Entry', { dateOfJoining: day('2026-08-10') }),
      await works.hire('Hired Anew', { dateOfJoining: day('2026-08-24') }),
    ]
    for (const id of [back, late]) {
      await works.allocate(id, '2026-01-01')
      for (const date of ['2026-08-06', '2026-08-07']) await works.attend(id, date)
    }
    await works.attend(back, '2026-08-08', { attendanceType: 'A' })
    await works.allocate(again, '2026-08-17')
    await works.allocate(anew, '2026-07-01', '2026-08-05')
    await works.allocate(anew, '2026-08-24')
    const later = (name: string) => `${name} left on 31-03-2026, but is on duty later. Correct "Date of Leaving".`
    const early = (name: string, joined: string) => `${name} joined on ${joined}, but is on duty before. Correct "Date of Joining".`
    expect((await works.pay('08', '2026', { employeeId: [back, again, late, anew] })).filter(({ err }) => err)).toEqual([
      { title: 'Came Back', status: 'Not made', err: later('Came Back') },
      { title: 'Planned Again', status: 'Not made', err: later('Planned Again') },
      { title: 'Late Entry', status: 'Paid in part', err: `${early('Late Entry', '10-08-2026')} Not paid: 06-08-2026 to 07-08-2026.` },
      { title: 'Hired Anew', status: 'Paid in part', err: `${early('Hired Anew', '24-08-2026')} Not paid: 01-08-2026 to 05-08-2026.` },
    ])
  })

  it('keeps the payslips of who has left and come back, and stayed in the plan', async () => {
    const { boss } = works
    const back = [await works.hire('Approved Before'), await works.hire('Not Yet')]
    for (const id of back) await works.allocate(id, '2026-03-01')
    const run = () => works.pay('03', '2026', { employeeId: back })
    await run()
    const slips = () => boss.list('payslips', { attributes: { customFields: { employeeId: back, month: '03' } } })
    const [{ id: first }] = (await slips()).filter(({ name }: { name: string }) => name === 'Approved Before')
    await boss.apply('payslips', 'approve', first)
    for (const id of back) await boss.apply('employees', 'edit', id, { dateOfJoining: day('2026-04-05') })
    const err = 'By "Date of Joining" he came later. Delete it if he was not here before.'
    expect(await run()).toEqual([
      { title: 'Approved Before', status: 'Approved, unchanged', err },
      { title: 'Not Yet', status: 'Unchanged', err },
    ])
    expect(await slips()).toHaveLength(2)
  })

  it('says who was not paid because he has left and come back before the month was run', async () => {
    const [back, paid] = [await works.hire('Back Early'), await works.hire('Back Late')]
    for (const id of [back, paid]) await works.allocate(id, '2026-03-01')
    const run = () => works.pay('03', '2026', { employeeId: [back, paid] })
    await works.pay('03', '2026', { employeeId: [paid] })
    for (const id of [back, paid]) await works.boss.apply('employees', 'edit', id, { dateOfJoining: day('2026-04-05') })
    await test.system.db.rows(`update applications.docs set creation_date = '2025-06-01' where id = any($1::bigint[])`, [[back, paid]])
    const err = (name: string) => `${name} joined on 05-04-2026, but is on duty before. Correct "Date of Joining".`
    expect(await run()).toEqual([
      { title: 'Back Early', status: 'Not made', err: err('Back Early') },
      { title: 'Back Late', status: 'Unchanged', err: err('Back Late') },
    ])
  })

  it('names attendance that changes nothing', async () => {
    const [reliever, absent, regular] = [await works.hire('Came Again'), await works.hire('Site Forgotten'), await works.hire('Regular')]
    await works.allocate(reliever, '2026-08-03', '2026-08-03')
    for (const date of ['2026-08-05', '2026-08-06']) await works.attend(reliever, date)
    for (const id of [absent, regular]) await works.allocate(id, '2026-08-01')
    await works.attend(absent, '2026-08-05', { attendanceType: 'A', contractId: [], locationCode: null })
    await works.attend(regular, '2026-08-05', { attendanceType: 'A' })
    const advice = 'does not count. Add an allocation there, or correct its contract, location and designation.'
    expect((await works.pay('08', '2026', { employeeId: [reliever, absent, regular] })).filter(({ err }) => err)).toEqual([
      { title: 'Came Again', status: 'To check', err: `Attendance of 05-08-2026 to 06-08-2026 ${advice}` },
      { title: 'Site Forgotten', status: 'To check', err: `Attendance of 05-08-2026 ${advice}` },
    ])
  })

  it('names who is at two places at once', async () => {
    const [moved, double] = [await works.hire('Moved'), await works.hire('Second Shift')]
    const elsewhere = await otherSite()
    await works.allocate(moved, '2026-08-01', '2026-08-31')
    await works.allocate(moved, '2026-08-27', '2026-08-31', elsewhere)
    await works.allocate(double, '2026-08-01', '2026-08-31')
    await works.allocate(double, '2026-08-27', '2026-08-31', { ...elsewhere, run: { shiftCode: 'L' } })
    const err = 'Allocated at two places at once, and paid for both: 27-08-2026 to 31-08-2026. Look at "Allocation".'
    expect((await works.pay('08', '2026', { employeeId: [moved, double] })).filter(({ err }) => err)).toEqual([
      { title: 'Moved', status: 'To check', err },
    ])
  })

  it('lists the wages of a month as a spreadsheet, a block for each customer', async () => {
    const { boss } = works
    const [guard, double] = [await works.hire('00417'), await works.hire('Double Duty')]
    const mill = await make(
      boss,
      'partners',
      {
        locationItems: [{ locationCode: 'Dock 4', address1: '1 Road', city: 'Pune', state: 'Goa' }],
        shiftItems: [{ locationCode: 'Dock 4', shiftCode: 'E', inTime: '0360', outTime: '0840' }],
      },
      { name: 'Mill' },
    )
    const second = await works.contract({ customerId: [mill] })
    await works.allocate(guard, '2026-03-01', '2026-03-31')
    await works.allocate(double, '2026-03-01', '2026-03-15')
    await works.allocate(double, '2026-03-16', '2026-03-31', { contractId: [second] })
    const chosen = { month: '03', year: '2026', employeeId: [guard, double] }
    const ask = (client: Pick<typeof boss, 'post'>, customFields: object) =>
      client.post('/exports/getExcelRegister', { params: { userInputValues: { attributes: { customFields } } } })
    expect((await ask(boss, chosen)).body.message).toBe('There are no payslips for March 2026.')
    await works.pay('03', '2026', chosen)
    const { oneUrl } = (await ask(boss, chosen)).body
    const { rawPayload } = await test.server.inject(new URL(oneUrl).pathname)
    const lines = await readSheet(rawPayload)
    expect(lines.filter(([first]) => first === 'REGISTER OF WAGES')).toHaveLength(2)
    expect(lines.flatMap((line) => line.filter((cell) => String(cell).startsWith('Mill ')))).toEqual(['Mill 1 Road,, Pune'])
    const people = lines.filter(([first]) => typeof first === 'number').map((line) => [line[0], line[1], line[4], typeof line.at(-2)])
    expect(people).toEqual([
      [1, '00417', 27, 'number'],
      [2, 'Double Duty', 12, 'number'],
      [1, 'Double Duty', 15, 'number'],
    ])
    const colleague = await joinAs(test, boss.businessId, 'Colleague', ['team', 'guards'])
    expect((await ask(colleague, chosen)).status).toBe(403)
  })
})
