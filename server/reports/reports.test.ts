import type { FolderRow } from 'core/lib/vyx-doctypes'
import type { ListReportConfig, ReportColumn } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import readXlsxFile from 'read-excel-file/node'
import { testEngines } from 'server/db/testing'
import { pdfTexts, smallestLetter, widestLine } from 'server/documents/testing'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { openWorks } from 'server/payroll/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

type Boss = Awaited<ReturnType<TestServer['signUp']>>

/** The first minutes of a month, while the world still writes February. */
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-01T00:05+05:30') }))
afterAll(() => void vi.useRealTimers())
const ofThisMonth = { month: '03', year: '2027', payslipStatus: 'approved', payslipType: 'regular' }

const col = (header: string, expr: string, more: Partial<ReportColumn> = {}): ReportColumn => ({ header, expr, show: true, ...more })
const summed = { agg: true, op: 'sum' } as const

/** Everybody may see them, and with them the names of the guards. */
const visits: FolderRow = {
  customField: { guardId: { type: 'docpicker', label: 'Guard', datasource: 'guards' } },
  txn: { list: { id: 'list', system: true, permissions: 'true' }, view: { id: 'view', system: true, permissions: 'true' } },
  referencePaths: [{ type: 'docpicker', path: 'attributes.customFields.guardId', doctypeId: 'employees' }],
}

describe.each(testEngines)('reports on %s', (engine) => {
  let test: TestServer
  let boss: Boss
  let ravi: number
  let asha: number
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('acme')
    const people = [
      { employeeName: 'Ravi Kumar', uanNo: '101234567890', bankAcNo: '777', birthDate: '1990-05-02T18:30:00.000Z' },
      { employeeName: 'Asha\nRani' },
    ]
    ;[ravi, asha] = await keep('employees', people)
    const pay = {
      totalEarnings: 18424.8,
      basicSalary: 11870,
      epsSalary: 13129.62,
      pf: 1576,
      employerEps: 1094,
      employerPf: 482,
      ncpDays: 1,
      advance: 500,
      netSalary: 16348.8,
    }
    await keep('payslips', [
      {
        ...ofThisMonth,
        ...pay,
        employeeId: [ravi],
        contractSalaryItems: [
          { locationCode: 'Dock 4', basicSalary: 7000 },
          { locationCode: 'Gate', basicSalary: 4870 },
        ],
      },
      { ...ofThisMonth, employeeId: [asha], basicSalary: 100 },
      { ...ofThisMonth, employeeId: [ravi], payslipType: 'arrear', basicSalary: 5 },
    ])
  })
  afterAll(() => test?.close())

  const keep = (folder: string, records: Record<string, unknown>[]) =>
    store(
      test,
      boss.businessId,
      folder,
      records.map((customFields) => ({ name: String(customFields.employeeName ?? customFields.name ?? ''), customFields })),
    )
  const seeded = async (id: string): Promise<ListReportConfig> => {
    const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
    return vyxUtility.getObjectValueByKey(tree, ['resources', 'report', String(boss.businessId), id]) as ListReportConfig
  }
  const view = async (config: unknown, ctrlParams = {}, client: TestClient = boss) => {
    const { status, body } = await client.post('/reports/view', { config, ctrlParams })
    return status === 200 ? body : `${status} ${body.message}`
  }
  /** The file as text. */
  const exported = async (config: unknown, exportParams: unknown, client: TestClient = boss) => {
    const { status, body } = await client.post('/reports/export', { config, ctrlParams: { offset: 0, limit: 0 }, exportParams })
    if (status !== 200) return `${status} ${body.message}`
    const { rawPayload } = await test.server.inject({ url: new URL(body.url).pathname })
    return { name: body.file as string, content: rawPayload, text: rawPayload.toString() }
  }
  const report = (dataSource: string, cols: ReportColumn[], more: ListReportConfig = {}) => ({
    reportType: 'list',
    dataSource,
    projections: { cols },
    ...more,
  })

  it('computes every report that a new firm has', async () => {
    const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
    const reports = vyxUtility.getObjectValueByKey<Record<string, ListReportConfig>>(tree, [
      'resources',
      'report',
      String(boss.businessId),
    ])!
    const folders = Object.entries(reports).filter(([, { dataSource }]) => dataSource)
    const answers = await Promise.all(folders.map(async ([id, config]) => [id, await view(config)]))
    expect(answers.filter(([, answer]) => typeof answer === 'string')).toEqual([])
    expect(answers.length).toBeGreaterThan(10)
  })

  it('shows the month of the provident fund', async () => {
    expect(await view(await seeded('PFStatutoryReportECR'))).toMatchObject([
      {
        UAN: '101234567890',
        'MEMBER NAME': 'Ravi Kumar',
        'GROSS WAGES': 18424.8,
        'EPF WAGES': 13129.62,
        'EPS WAGES': 13129.62,
        rowCount: 2,
      },
      { UAN: null, 'MEMBER NAME': 'Asha\nRani', 'EPF_CONTRI REMITTED': null, rowCount: 2 },
    ])
  })

  it('takes nobody without a birthday for born, neither by its filter nor in a column', async () => {
    const cols = [col('Name', 'employeeName'), col('Born', 'if(birthDate < today, "yes", "no")')]
    const born = async (filters: string) => (await view(report('employees', cols, { filters }))).map(({ Born }: { Born: string }) => Born)
    expect(await born('birthDate < today')).toEqual(['yes'])
    expect(await born('birthDate == null')).toEqual(['no', 'no'])
  })

  it('gives a row for each line of a list, with totals of all of them', async () => {
    expect(await view(await seeded('contractWiseMonthlySalaryRegister'))).toMatchObject([
      { 'Emp Name': 'Ravi Kumar', 'Location Code': 'Dock 4', Basic: 7000, 'sum[Basic]': 11870, rowCount: 2 },
      { 'Emp Name': 'Ravi Kumar', 'Location Code': 'Gate', Basic: 4870, rowCount: 2 },
    ])
    const twoLists = report('invoices', [col('a', 'invoiceItems.qty'), col('b', 'invContractItems.qty')])
    expect(await view(twoLists)).toBe('422 A report can show the lines of one list.')
  })

  it('counts a record once, however many lines it has', async () => {
    const net = col('Net', 'netSalary', { ...summed, format: '%.2f' })
    const cols = [
      col('Site', 'contractSalaryItems.locationCode'),
      net,
      col('Name', 'employeeId.employeeName'),
      { ...net, header: 'Most', op: 'max' as const },
    ]
    const withNet = report('payslips', cols, { exportOptions: { exportColumnHeaders: true }, orderBy: [{ header: 'Net', order: 'DESC' }] })
    expect(await view(withNet)).toEqual([
      { Site: 'Dock 4', Net: 16348.8, Name: 'Ravi Kumar', Most: 16348.8, 'sum[Net]': 16348.8, 'max[Most]': 16348.8, rowCount: 2 },
      { Site: 'Gate', Net: null, Name: 'Ravi Kumar', Most: null, rowCount: 2 },
    ])
    const { text }: any = await exported(withNet, { exportType: 'csv', csvPlatform: 'csvLinux' })
    expect(
      text
        .split('\n')
        .slice(1, 4)
        .map((line: string) => line.split(';')[1]),
    ).toEqual(['"16348.80"', '""', '"16348.80"'])
  })

  describe('as a table of the folder', () => {
    const items = (...columns: string[]) => ({ contractSalaryItems: Object.fromEntries(columns.map((id) => [id, { visible: true }])) })
    const register = {
      doctypeId: 'payslips',
      template: 'grid',
      attributes: { customFields: { payslipType: ['regular'] } },
      orderBy: 'netSalary',
      projections: { ...items('locationCode', 'basicSalary'), netSalary: { visible: true, includeInTotal: true } },
    }
    const file = async (filters: object, exportType = 'xls') => {
      const { body } = await boss.post('/tracking/getExportUrl', {
        filters: { ...register, ...filters },
        controlParams: { limit: 50 },
        exportType,
      })
      if (!body.url) return body.message
      return (await test.server.inject({ url: new URL(body.url).pathname })).rawPayload
    }
    const sheet = async (filters: object) => ((await readXlsxFile(await file(filters))) as any)[0].data

    it('has the value of a record on its first line, so that rows and total agree', async () => {
      expect(await sheet({})).toEqual([
        ['S.No.', 'Net Salary', 'Location Code', 'Basic Salary'],
        [1, 16348.8, 'Dock 4', 7000],
        [2, null, 'Gate', 4870],
        ['Total:', 16348.8, null, null],
      ])
    })

    it('has dates that a spreadsheet sorts, like every report', async () => {
      const born = new Date('1990-05-03T00:00:00Z')
      const people = { doctypeId: 'employees', attributes: {}, orderBy: 'id', projections: { birthDate: { visible: true } } }
      expect((await sheet(people)).flat()).toContainEqual(born)
      const cols = [col('Born', 'birthDate', { type: 'date', format: 'dd/MM/yyyy' })]
      const { content }: any = await exported(report('employees', cols, { filters: 'birthDate != null' }), { exportType: 'xls' })
      expect((await readXlsxFile(content))[0]).toMatchObject({ data: [[born]] })
    })

    it('begins with a picker of a list', async () => {
      const { body } = await boss.post('/txn/list', {
        filters: { ...register, projections: items('designation') },
        controlParams: { limit: 9 },
      })
      expect(body.result?.[0].data).toHaveLength(2)
    })

    it('has all lines of pay when it lays itself out', async () => {
      const layout = (bodyTemplate: string) => ({ displayProperties: { bodyTemplate }, projections: items('locationCode', 'basicSalary') })
      const lines = '<% _.forEach(rows, function (row) { %>${getcustomFn(row, cols, filters, null, true).length} lines<% }) %>'
      const own = { ...layout(lines), recordset: 'contractSalaryItems', postFunction: 'getTabularRecordsetRecord' }
      const summedItems = { locationCode: { visible: true }, basicSalary: { visible: true, includeInTotal: true } }
      expect(await sheet({ ...own, projections: { contractSalaryItems: summedItems } })).toEqual(await sheet(own))
      expect(await sheet(own)).toEqual([
        ['S.No.', 'Location Code', 'Basic Salary'],
        [1, 'Dock 4', 7000],
        [2, 'Gate', 4870],
        ['SUB TOTAL (EMP WISE)', null, 11870],
      ])
      expect((await pdfTexts(await file(own, 'pdf'))).join()).toContain('3 lines')
      expect((await sheet(layout('x'))).slice(1)).toEqual([
        [1, 'Dock 4', 7000],
        [2, 'Gate', 4870],
      ])
      expect(await file(layout('<% if ( %>'), 'pdf')).toMatch(/^Invalid configuration/)
    })
  })

  it('writes the file of the provident fund line by line', async () => {
    const file = await exported(await seeded('PFStatutoryReportECR'), {
      exportType: 'csv',
      csvDelimeter: '',
      csvSeperator: '#~#',
      csvPlatform: 'csvWindows',
    })
    expect(file).toMatchObject({
      name: expect.stringMatching(/^PF_Statutory_Report_ECR_\d{4}-\d\d-\d\d\.txt$/),
      text: '101234567890#~#Ravi Kumar#~#18425#~#13130#~#13130#~#13130#~#1576#~#1094#~#482#~#1#~#0\r\n#~#Asha Rani#~##~##~##~##~##~##~##~##~#0',
    })
  })

  it('tells state insurance who left this month, nothing of who left before, and names nobody who was never insured', async () => {
    const [left, gone, numbered, uninsured] = await keep('employees', [
      {
        employeeName: 'Left',
        reasonOfLeavingForEsi: '2',
        dateOfLeaving: '2027-02-28T18:30:00.000Z',
      },
      { employeeName: 'Gone', reasonOfLeavingForEsi: '2', dateOfLeaving: '2020-08-18T18:30:00.000Z' },
      { employeeName: 'Numbered', esicNo: '3112345678' },
      { employeeName: 'Uninsured', esicNo: '' },
    ])
    const paid = { ...ofThisMonth, payslipType: 'regular' }
    await keep('payslips', [
      ...[left, gone].map((id) => ({ ...paid, employeeId: [id], esiSalary: 10 })),
      ...[numbered, uninsured].map((id) => ({ ...paid, employeeId: [id], esiSalary: 0, attendanceDays: 0 })),
    ])
    const file: any = await exported(await seeded('esicStatutoryReport'), { exportType: 'csv' })
    const lines = file.text.split('\r\n')
    expect(lines[0]).toBe('\ufeff"Business Name : acme Ltd"')
    expect(lines[2]).toMatch(/^"1";"";"Left";"";"10";"\d";"01-03-2027"$/)
    expect(lines.slice(3)).toEqual(['"2";"";"Gone";"";"10";"0";""', '"3";"3112345678";"Numbered";"0";"0";"0";""'])
  })

  it('shows nobody more than his lists do', async () => {
    const supervisor = await joinAs(test, boss.businessId, 'super', ['team'])
    const guard = await joinAs(test, boss.businessId, 'guard', ['guards'])
    await configure(test, boss.businessId, { folders: { visits }, datasource: { guards: { doctypeId: 'employees' } } })
    const name = col('Name', 'employeeName')
    const bank = col('Bank', 'bankAcNo')
    expect(await view(report('employees', [name]), {}, supervisor)).toContainEqual(expect.objectContaining({ Name: 'Ravi Kumar' }))
    const hidden = '403 You may not see "Bank Ac No" of Employees.'
    const refused: [unknown, TestClient, string][] = [
      [report('employees', [name, bank]), supervisor, hidden],
      [report('employees', [{ ...bank, show: false }], { orderBy: [{ header: 'Bank', order: 'ASC' }] }), supervisor, hidden],
      [report('employees', [name], { filters: 'bankAcNo == "777"' }), supervisor, hidden],
      [report('employees', [{ ...name, ...summed, op: 'count', groupBy: ['bankAcNo'] }]), supervisor, hidden],
      [{ ...report('employees', [name]), projections: { cols: [name], distinctOn: ['bankAcNo'] } }, supervisor, hidden],
      [await seeded('PFStatutoryReportECR'), guard, '403 You may not see Payslips.'],
      [report('visits', [col('Bank', 'guardId.bankAcNo')]), guard, hidden],
      [report('visits', [col('Name', 'name')], { filters: 'guardId[0].bankAcNo == "777"' }), guard, hidden],
      [report(`payslips__${boss.businessId}`, [name]), guard, '422 This folder does not exist.'],
    ]
    for (const path of [
      ['attributes', 'customFields', 'password'],
      ['attributes', 'customFields', 'bankAcNo'],
    ]) {
      refused.push([report('employees', [{ ...bank, isAttribute: true, path }]), boss, `403 You may not see "${path[2]}" of Employees.`])
    }
    for (const [config, client, message] of refused) {
      expect(await view(config, {}, client)).toBe(message)
      expect(await exported(config, {}, client)).toBe(message)
    }
    const parts = [report('employees', [name]), await seeded('PFStatutoryReportECR')]
    expect(await view({ reportType: 'predefined', config: parts }, {}, supervisor)).toBe('403 You may not see Payslips.')
  })

  describe('made by the office', () => {
    const amount = col('Amount', 'invoiceAmount', { type: 'number', format: '%.2f', ...summed })
    const byCustomer = (more: ListReportConfig = {}) =>
      report('invoices', [col('Customer', 'customerId.name', { type: 'string' }), amount], {
        title: 'Invoices',
        orderBy: [{ header: 'Customer', order: 'ASC' }],
        exportOptions: { exportColumnHeaders: true, exportIndexes: true },
        ...more,
      })

    beforeAll(async () => {
      const [acme, baroda] = await keep('partners', [{ name: '=1+1' }, { name: 'baroda <b> मिल' }])
      const amounts = [10, 20.5, -12.5, ...Array(227).fill(1)]
      await keep(
        'invoices',
        amounts.map((invoiceAmount, at) => ({ invoiceAmount, customerId: at === 1 ? [] : [at === 2 ? acme : baroda] })),
      )
    })

    it('is ordered whatever the letter case, missing values last, with the same totals on each page', async () => {
      const pages = await Promise.all([0, 100, 200].map((offset) => view(byCustomer(), { limit: 100, offset })))
      expect(pages.map((rows) => rows.length)).toEqual([100, 100, 30])
      for (const [first] of pages) expect(first).toMatchObject({ 'sum[Amount]': 245, rowCount: 230 })
      expect([pages[0][0], pages[0][1], pages[2][29]].map(({ Customer }) => Customer)).toEqual(['=1+1', 'baroda <b> मिल', null])
      const largest = await view(byCustomer({ orderBy: [{ header: 'Amount', order: 'DESC' }] }), { limit: 2 })
      expect(largest.map(({ Amount }: any) => Amount)).toEqual([20.5, 10])
    })

    it('is a spreadsheet that can be added up, and a csv text that reads in one', async () => {
      const { content }: any = await exported(byCustomer(), { exportType: 'xls' })
      const [{ data }] = (await readXlsxFile(content)) as any
      expect(data.slice(0, 2)).toEqual([
        ['S.no', 'Customer', 'Amount'],
        [1, '=1+1', -12.5],
      ])
      expect(data.at(-1)).toEqual(['Grand Summary', null, 245])
      const { text }: any = await exported(byCustomer(), { exportType: 'csv', csvPlatform: 'csvLinux' })
      expect(text.split('\n').slice(0, 3)).toEqual([
        '\ufeff"S.no";"Customer";"Amount"',
        `"1";"'=1+1";"-12.50"`,
        '"2";"baroda <b> मिल";"10.00"',
      ])
    })

    it('is a PDF with titles on each sheet and all columns on it', async () => {
      const wide = Array.from({ length: 27 }, (_, at) => ({ ...amount, header: `Column ${at}`, agg: false }))
      const { content }: any = await exported({ ...byCustomer({ orderBy: [] }), projections: { cols: wide } }, { exportType: 'pdf' })
      const sheets = await pdfTexts(content)
      expect(sheets.length).toBeGreaterThan(1)
      for (const text of sheets) expect(text).toMatch(/Column\s*26/)
      expect(sheets[0]).toContain('10.00')
      expect(await widestLine(content)).toBeLessThan(1)
    })

    it('has each record on one page of a table in groups, also of namesakes and without a pick', async () => {
      const people = await keep(
        'employees',
        ['Ann', 'ann', 'Bob', 'Ann', 'Cid'].map((employeeName) => ({ employeeName })),
      )
      // Of so many people the first names are read alone.
      const others = await keep(
        'employees',
        Array.from({ length: 150 }, () => ({ employeeName: 'Zoe' })),
      )
      const picks = [...people, ...people].sort((a, b) => (a % 3) - (b % 3)).map((id) => [id])
      const ids = await keep(
        'arrears',
        [...picks, undefined, undefined].map((employeeId) => ({ employeeId, bonus: 1 })),
      )
      const table = async (limit: number, offset: number) => {
        const filters = {
          ...{ doctypeId: 'arrears', template: 'grid', id: ids, groupBy: 'attributes.customFields.employeeId.name' },
          projections: { bonus: { visible: true, includeInSubTotal: true } },
        }
        const { body } = await boss.post('/txn/list', { filters, controlParams: { limit, offset } })
        return body.result[0].data as { name: string | null; rows: { id: number }[]; 'sum.bonus': number }[]
      }
      const idsOn = (groups: Awaited<ReturnType<typeof table>>) => groups.flatMap(({ rows }) => rows.map(({ id }) => id))
      const whole = await table(100, 0)
      expect(new Set(whole.map((group) => `${group.name} ${group['sum.bonus']}`))).toEqual(
        new Set(['Ann 4', 'ann 2', 'Bob 2', 'Cid 2', 'null 2']),
      )
      expect(idsOn(whole).sort()).toEqual([...ids].sort())
      for (const limit of [5, 2]) {
        const pages = []
        for (let offset = 0; offset < ids.length; offset += limit) pages.push(...idsOn(await table(limit, offset)))
        expect(pages).toEqual(idsOn(whole))
      }
      await test.system.db.rows('delete from applications.docs where id = any($1::bigint[])', [[...ids, ...people, ...others]])
    })

    it('stands in the folder as a table with groups and sums of the whole', async () => {
      const view = {
        doctypeId: 'invoices',
        template: 'grid',
        groupBy: 'attributes.customFields.customerId.name',
        projections: {
          customerId: { name: { visible: true, label: 'Customer', order: 1 } },
          invoiceAmount: { visible: true, label: 'Invoice Amount', order: 2, includeInTotal: true, includeInSubTotal: true },
        },
        brixel: 'invoiceAmount != 0',
      }
      const table = async (filters: object, controlParams = { limit: 100, offset: 100 }, client: TestClient = boss) => {
        const { body } = await client.post('/txn/list', { filters: { ...view, ...filters }, controlParams })
        return body.result?.[0] ?? body.message
      }
      const { data, meta } = await table({})
      expect(meta).toEqual({
        cols: [
          {
            label: 'Customer',
            path: ['attributes', 'customFields', 'customerId', 0, 'name'],
            type: 'text',
            order: 1,
            format: null,
            includeInTotal: false,
            includeInSubTotal: false,
          },
          {
            label: 'Invoice Amount',
            path: ['attributes', 'customFields', 'invoiceAmount'],
            type: 'number',
            order: 2,
            format: '%.2f',
            includeInTotal: true,
            includeInSubTotal: true,
          },
        ],
        groupBy: { path: ['attributes', 'customFields', 'customerId', 0, 'name'], type: 'text' },
        total: ['invoiceAmount'],
        subTotal: ['invoiceAmount'],
      })
      expect(data).toMatchObject([
        { rowType: 'subGroup', name: 'baroda <b> मिल', 'sum.invoiceAmount': 237, rowCount: 230 },
        { rowType: 'group', 'sum.invoiceAmount': 245, rows: [] },
      ])
      expect(data[0].rows).toHaveLength(100)
      expect(valuesOf<any>(data[0].rows[0]).customerId[0].name).toBe('baroda <b> मिल')
      expect((await table({ displayProperties: { hideRows: true } }, { limit: 2, offset: 0 })).data).toMatchObject([
        { name: '=1+1', 'sum.invoiceAmount': -12.5 },
        { name: 'baroda <b> मिल' },
        { rowType: 'group', 'sum.invoiceAmount': 245, groupRowCount: 3 },
      ])
      const plain = await table({ groupBy: null, projections: { invoiceAmount: { visible: true } } }, { limit: 2, offset: 228 })
      expect([plain.data.length, plain.data[0].rowCount, plain.meta.total]).toEqual([2, 230, []])
      expect(
        (
          await table(
            {
              doctypeId: 'payslips',
              groupBy: null,
              projections: { contractSalaryItems: { basicSalary: { visible: true } } },
              brixel: null,
            },
            { limit: 9, offset: 0 },
          )
        ).data,
      ).toMatchObject([
        { attributes: { customFields: { contractSalaryItems: [{ basicSalary: 7000 }] } } },
        { attributes: { customFields: { contractSalaryItems: [{ basicSalary: 4870 }] } } },
      ])
      const clerk = await joinAs(test, boss.businessId, 'clerk', ['team'])
      const ofPeople = { doctypeId: 'employees', groupBy: null, brixel: null, projections: { bankAcNo: { visible: true } } }
      expect(await table(ofPeople, undefined, clerk)).toBe('You may not see "Bank Ac No" of Employees.')
    })

    it('cannot do harm by the templates of its header', async () => {
      const withHeader = (header: string) =>
        byCustomer({ displayProperties: { header }, exportOptions: { exportHeader: true }, filters: 'invoiceAmount == 20.5' })
      const harmful = [
        '<%= env.constructor.constructor("return process")() %>',
        '<% while (true) {} %>',
        '<% _.forEach(rows, function f() { _.forEach(rows, f) }) %>x',
      ]
      for (const header of harmful) {
        const file: any = await exported(withHeader(header), { exportType: 'csv' })
        expect(typeof file === 'string' ? file : file.text).toMatch(/^422 Invalid configuration|^.?"x"/)
      }
    })

    it('says what is wrong with it', async () => {
      await keep('advance', [{ advance: 'no number' }])
      const header = `a"'); drop table x; --`
      expect(await view(report('invoices', [col(header, 'id')]), { limit: 1 })).toMatchObject([{ [header]: expect.any(Number) }])
      const faults: [unknown, string][] = [
        [
          byCustomer({ filters: 'customerId.name == "Acme"' }),
          'Invalid filters\nPlease write customerId[0].name in place of customerId.name.',
        ],
        [byCustomer({ filters: 'customerId.id == 5' }), 'Invalid filters\nPlease write customerId[0].id in place of customerId.id.'],
        [byCustomer({ filters: 'invoiceAmount' }), 'Invalid filters\nIt must be one condition.'],
        [report('invoices', [col('X', 'nothing')]), '"X" cannot be read. There is no field "nothing".'],
        [report('invoices', [col('X', 'id; name')]), '"X" cannot be read. It must be one expression.'],
        [report('invoices', [amount, col('sum[Amount]', 'id')]), '"sum[Amount]": Please give this column another name.'],
        [report('advance', [col('X', 'advance')]), 'This report cannot be computed. Please look at "X".'],
      ]
      for (const [config, message] of faults) expect(await view(config)).toBe(`422 ${message}`)
    })
  })

  it('adds up the year for a page of its own, each part by itself', async () => {
    const taxes = [
      ['02', 140],
      ['03', 280],
      ['11', 70],
    ]
    await keep(
      'invoices',
      taxes.map(([month, serviceTax]) => ({ month, year: '2016', serviceTax, serviceTaxToBePaidByCustomer: 'no' })),
    )
    const office = vyxUtility.clone(await seeded('dgOfficeReport'))
    office.config![0].filters = 'year == "2016" and serviceTaxToBePaidByCustomer == "no"'
    office.config![1].filters = 'year == "2016"'
    expect(await view(office)).toEqual([
      [
        { quarter: 1, quarterlySum: 420, annualSum: 490, year: '2016', rowCount: 2 },
        { quarter: 4, quarterlySum: 70, annualSum: 490, year: '2016', rowCount: 2 },
      ],
      [],
    ])
    expect((await pdfTexts(((await exported(office, { exportType: 'pdf' })) as any).content)).join(' ')).toContain('490.00')
    const { text }: any = await exported(office, { exportType: 'csv', csvPlatform: 'csvLinux' })
    expect(text.split('\n').slice(1, 4)).toEqual(['"1";"420";"490";"2016"', '"4";"70";"490";"2016"', ''])
  })
})

it('shows the office who was on duty on a day and what proves it, and a guard himself', async () => {
  const test = await openTestServer()
  const { boss, hire, allocate, customer } = await openWorks(test)
  const [present, absent] = [await hire('Present'), await hire('Absent')]
  for (const id of [present, absent]) await allocate(id, '2026-08-01')
  const hours = await hire('Own hours')
  const night = { shiftCode: 'L', inTime: '1320', outTime: '0360' }
  await allocate(hours, '2026-08-01', '2026-08-31', { run: night })
  const guard = await joinAs(test, boss.businessId, 'guard', ['guards'])
  const place = { customerId: [customer], locationCode: 'Dock 4', shiftCode: 'E', avStatus: 'approved' }
  const proof = (employee: number, time: string, shiftCode = 'E') => ({
    txnDate: time,
    customFields: { ...place, shiftCode, employeeId: [employee], timestamp: time },
  })
  await store(test, boss.businessId, 'AV', [
    proof(present, '2026-08-12T02:00:00.000Z'),
    proof(guard.employeeId, '2026-08-12T03:00:00.000Z'),
    proof(present, '2026-08-12T19:00:00.000Z'),
    proof(hours, '2026-08-13T00:10:00.000Z'),
  ])
  const ask = async (client: TestClient, dataSource: string, date = '2026-08-11T18:30:00.000Z') => {
    const { body } = await client.post('/reports/view', { config: { reportType: 'list', dataSource, date } })
    return body
  }
  expect((await ask(boss, 'avReport')).data).toMatchObject([
    { employee: 'Present', time: '07:30', customer: 'Harbour', location: 'Dock 4', shift: 'E', status: 'approved' },
    { employee: 'guard' },
  ])
  expect((await ask(guard, 'avReport')).data).toEqual([{ timestamp: '2026-08-12T03:00:00.000Z', status: 'approved' }])
  const [{ customerName, arData }] = await ask(boss, 'gps_attendance')
  expect([customerName, arData]).toMatchObject([
    'Harbour',
    [
      {
        locationCode: 'Dock 4',
        header: [
          { shiftBlock: 'E', inTime: '2026-08-12T00:30:00.000Z', outTime: '2026-08-12T08:30:00.000Z', contractQty: 1 },
          { shiftBlock: 'L', inTime: '2026-08-12T08:30:00.000Z' },
        ],
        data: {
          E: { [present]: { attendanceStatus: 'P', submitAV: 1 }, [absent]: { attendanceStatus: 'P*', submitAV: 0 } },
          L: { [hours]: { attendanceStatus: 'P', submitAV: 1 } },
        },
      },
    ],
  ])
  // What he sent in the morning is of the night that ended, not of the next one.
  const [nextDay] = await ask(boss, 'gps_attendance', '2026-08-12T18:30:00.000Z')
  expect(nextDay.arData[0].data.L[hours]).toMatchObject({ attendanceStatus: 'P*', submitAV: 0 })
  // After a night he stays for the early shift and was to stay for the late one.
  const nights = { locationCode: 'Dock 4', shiftCode: 'N', inTime: '1320', outTime: '0360' }
  const [{ attributes }] = await boss.list('partners', { id: [customer] })
  await boss.apply('partners', 'edit', customer, { shiftItems: [...attributes.customFields.shiftItems.slice(0, 2), nights] })
  const tireless = await hire('Tireless')
  for (const shiftCode of ['E', 'L']) await allocate(tireless, '2026-08-14', '2026-08-14', { run: { shiftCode } })
  await store(test, boss.businessId, 'AV', [proof(tireless, '2026-08-13T20:00:00.000Z', 'N'), proof(tireless, '2026-08-14T01:00:00.000Z')])
  const [{ arData: twice }] = await ask(boss, 'gps_attendance', '2026-08-13T18:30:00.000Z')
  expect(['E', 'L'].map((shift) => twice[0].data[shift][tireless].submitAV)).toEqual([1, 0])
  expect(await ask(guard, 'gps_attendance')).toEqual([])
  expect(await ask(await joinAs(test, boss.businessId, 'clerk', ['team']), 'gps_attendance')).toMatchObject({
    message: 'You may not see GPS Attendance.',
  })

  for (const [dataSource, count] of Object.entries({ avReport: 3, gps_attendance: 4 })) {
    const config = { title: dataSource, dataSource, date: '2026-08-11T18:30:00.000Z' }
    const { body } = await boss.post('/reports/export', { config, exportParams: { exportType: 'xls' } })
    const { rawPayload } = await test.server.inject({ url: new URL(body.url).pathname })
    expect(((await readXlsxFile(rawPayload)) as any)[0].data).toHaveLength(count)
  }
  const own = { config: { title: 'Mine', dataSource: 'avReport', date: '2026-08-11T18:30:00.000Z' }, exportParams: { exportType: 'csv' } }
  const { body: ofGuard } = await guard.post('/reports/export', own)
  expect((await test.server.inject({ url: new URL(ofGuard.url).pathname })).body).toContain('08:30')
  const dated = { title: 'On duty', dataSource: 'avReport', date: '2026-08-11T18:30:00.000Z' }
  const { body: ofDay } = await boss.post('/reports/export', { config: dated, exportParams: { exportType: 'pdf' } })
  const { rawPayload: day } = await test.server.inject({ url: new URL(ofDay.url).pathname })
  expect([ofDay.file, (await pdfTexts(day))[0]]).toEqual([
    expect.stringMatching(/^On_duty_12_August_2026_/),
    expect.stringContaining('On duty, 12 August 2026'),
  ])

  // The sheets of the present month are made when somebody asks for them.
  const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
  const register = vyxUtility.getObjectValueByKey(tree, ['resources', 'report', String(boss.businessId), 'monthlyAttendanceRegister'])
  // But not in the name of somebody who may view what he has made.
  const view = { id: 'view', label: 'View', permissions: 'createdBy[0].id == env.employee.id' }
  const edits = { [`folders.folder.${boss.businessId}.attendancesheets.txn.view`]: view }
  await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  expect((await guard.post('/reports/view', { config: register })).body).toEqual([])
  const { body: sheets } = await boss.post('/reports/view', { config: register })
  expect(sheets.map((row: any) => [row['Emp Name'], typeof row.attendanceData]).sort()).toEqual(
    expect.arrayContaining([['Absent', 'object']]),
  )

  const { body: paper } = await boss.post('/reports/export', { config: register, exportParams: { exportType: 'pdf' } })
  const { rawPayload: pdf } = await test.server.inject({ url: new URL(paper.url).pathname })
  expect((await pdfTexts(pdf))[0]).toMatch(/26 ?27 ?28/)
  expect(await smallestLetter(pdf)).toBeGreaterThan(7)
  expect(await widestLine(pdf)).toBeLessThan(1)

  // The customer has taken the folder, and works with nothing else.
  const buyer = await test.signUp('harbour')
  await boss.apply('partners', 'edit', customer, { bxhandle: 'harbour' })
  await test.system.db.rows(
    `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, value)
     values ($1, 'folders', 'folder', $2, 'attendance', '{}')`,
    [buyer.businessId, boss.businessId],
  )
  await test.system.db.rows(
    `update applications.settings set value = (value::jsonb || '{"enabled": false}')::json where owner_business_id = $1 and entry_id = 'erp'`,
    [buyer.businessId],
  )
  await configure(test, buyer.businessId, {})
  expect(await ask(buyer, 'gps_attendance')).toEqual([])
  await test.system.db.rows(
    `update applications.settings set value = jsonb_set(value::jsonb, '{txn,list}', '{"id": "list", "system": true, "sharedGroups": ["customers"]}')::json
     where owner_business_id = $1 and setting_type = 'folder' and entry_id = 'attendance'`,
    [boss.businessId],
  )
  for (const { businessId } of [boss, buyer]) await configure(test, businessId, {})
  const [shared] = await ask(buyer, 'gps_attendance')
  expect(shared.arData[0].data.E[absent]).toEqual({ employeeName: 'Absent', attendanceStatus: 'P', submitAV: 0 })
  await test?.close()
})
