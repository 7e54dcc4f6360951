import { setTimeout as wait } from 'node:timers/promises'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { findSession } from 'server/accounts/sessions'
import { testEngines } from 'server/db/testing'
import { type Cell, workbookOf } from 'server/documents'
import { openTestServer, type TestServer } from 'server/http/testing'
import { openFolder } from 'server/records/folder'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { chooseComputed } from './computed-choices'
import { type ReadSheet, readWorkbook } from './read-workbook'

type Rows = Record<string, Cell[][]>

describe.each(testEngines)('a spreadsheet on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let guard: Awaited<ReturnType<typeof joinAs>>
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('sheets')
    guard = await joinAs(test, boss.businessId, 'Ravi', ['team', 'guards'])
  })
  afterAll(() => test?.close())

  async function send(folder: string, content: Uint8Array | Rows, client: typeof guard | typeof boss = boss) {
    const sheets = content instanceof Uint8Array ? [] : Object.entries(content).map(([name, rows]) => ({ name, rows }))
    const file = content instanceof Uint8Array ? content : await workbookOf(sheets, { timezone: '+05:30' })
    const form = new FormData()
    form.append('file', new Blob([Buffer.from(file)]), 'people.xlsx')
    const request = new Request('http://x', { method: 'POST', body: form })
    const answer = await test.server.inject({
      method: 'POST',
      url: `/upload/uploadData/${folder}`,
      headers: { 'content-type': request.headers.get('content-type')!, 'x-odbsessid': client.session ?? '' },
      payload: Buffer.from(await request.arrayBuffer()),
    })
    return answer.statusCode === 200 ? 'ok' : `${answer.statusCode} ${answer.json().message}`
  }

  const ask = async (part: string, client: typeof guard | typeof boss = boss) =>
    (await client.post('/upload/getUploadResult', { reqId: `${boss.businessId}${part}` })).body

  /** The messages of the lines, with a star for each that was stored. */
  async function result(): Promise<string[]> {
    for (;;) {
      const rows = await ask('exl')
      if (rows.at(-1)?.EOF) return rows.map(({ id, msg, error }: any) => (id ? `* ${msg}` : (msg ?? error ?? 'end')))
      await wait(20)
    }
  }

  async function upload(folder: string, content: Rows) {
    expect(await send(folder, content)).toBe('ok')
    return result()
  }

  const templateOf = async (folder: string): Promise<ReadSheet[]> => {
    const { body } = await boss.post('/downloadTemplate/getFolderTemplate', { params: { doctypeId: folder, txnId: 'downloadTemplate' } })
    const { rawPayload } = await test.server.inject(new URL(body.oneUrl).pathname)
    return readWorkbook(rawPayload)
  }

  it('has a template with what people may fill in, and its choices', async () => {
    const [people, rests, choices] = await templateOf('employees')
    expect(people.rows[0]).toEqual(expect.arrayContaining(['No.', 'Employee Name', 'PF No', 'Designation', 'Gender']))
    expect(people.rows[0]).not.toEqual(expect.arrayContaining(['Allow Login']))
    expect(rests).toMatchObject({ name: 'Weekly Rest Policy Items', rows: [['No.', 'Employment Period', 'Weekly Rest Policy']] })
    const gender = choices.rows[0].indexOf('Gender')
    expect([choices.name, choices.rows.map((row) => row[gender])]).toEqual(['Choices', expect.arrayContaining(['Male', 'Female'])])
    const groups = choices.rows[0].indexOf('Groups')
    expect(choices.rows.map((row) => row[groups])).toEqual(expect.arrayContaining(['team', 'guards']))
    expect((await templateOf('recruitment'))[0].rows[0]).not.toEqual(expect.arrayContaining(['Belt No']))
  })

  it('makes a record of each line, names the faulty ones, and takes only what is new from the same file', async () => {
    await boss.apply('products', 'create', null, { name: 'Guard' })
    const lines = (designation: string, phone: string | number) => ({
      Employees: [
        ['employee name', 'No.', 'pfNo', 'DESIGNATION', 'Date of Joining', 'Gender', 'Mobile', 'Groups'],
        ['आशा राव', 1, '00417', 'guard', new Date('2026-07-31T18:30:00Z'), 'Female', phone, 'team, guards'],
        [null, 2],
        ['Ravi Rao', 3, 7, designation, '31/12/2025', designation === 'Guard' ? 'm' : 'x', 9800000002],
      ],
      'Weekly Rest Policy Items': [
        ['No.', 'Employment Period', 'Weekly Rest Policy'],
        [1, '01-08-2026 - 31-08-2026', null],
      ],
    })
    expect(await upload('employees', lines('Gaurd', '9800000001'))).toEqual([
      '* Row 2: आशा राव',
      'Row 4: Designation: there is no "Gaurd" in "Products". Gender: there is no "x".',
      'end',
    ])
    const [asha] = await boss.list('employees', { pfNo: '00417' })
    expect(valuesOf(asha)).toMatchObject({
      employeeName: 'आशा राव',
      designation: [{ name: 'Guard' }],
      dateOfJoining: '2026-07-31T18:30:00.000Z',
      gender: { id: 'F' },
      groups: ['team', 'guards'],
      weeklyRestPolicyItems: [{ employmentPeriod: { min: '2026-07-31T18:30:00.000Z' } }],
    })
    expect(await upload('employees', lines('Guard', '9800000001'))).toEqual(['Row 2: imported already', '* Row 4: Ravi Rao', 'end'])
    expect(valuesOf((await boss.list('uploadData'))[0]).uploadStatus).toBe('1 imported, 0 refused.')
  })

  it('fits that was filled before its fields got other names', async () => {
    const place = `folders.folder.${boss.businessId}.employees.customField`
    const { customField } = (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[boss.businessId]
      .employees
    const rename = (label?: string) => {
      const named = ['pfNo', 'weeklyRestPolicyItems'].map((id) => [
        `${place}.${id}`,
        { ...customField[id], ...(label && { label: `${label} ${id}` }) },
      ])
      return boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: Object.fromEntries(named), scope: 'business' } })
    }
    expect(await rename('New')).toMatchObject({ status: 200 })
    const rows = {
      Employees: [
        ['No.', 'Employee Name', 'PF No'],
        [1, 'Old Template', 'MH/77'],
      ],
      'Weekly Rest Policy Items': [
        ['No.', 'Weekly Rest Policy'],
        [1, 'Every Monday'],
      ],
    }
    expect(await upload('employees', rows)).toEqual(['* Row 2: Old Template', 'end'])
    const [{ attributes }] = await boss.list('employees', { employeeName: 'Old Template' })
    expect(attributes.customFields).toMatchObject({ pfNo: 'MH/77', weeklyRestPolicyItems: [{ weeklyRestPolicy: { id: 'everyMonday' } }] })
    await rename()
  })

  it('makes nobody of the total below the table', async () => {
    const rows = [
      ['Employee Name', 'Bank Ac No'],
      ['Kusum', '123'],
      ['Grand Total', 1],
    ]
    expect(await upload('employees', { a: rows })).toEqual(['* Row 2: Kusum', 'Row 3: This is a total. Please delete the line.', 'end'])
    const customer = [
      ['Name', 'Email'],
      ['Total', 'office@total.test'],
    ]
    expect(await upload('partners', { a: customer })).toEqual(['* Row 2: Total', 'end'])
  })

  it('refuses people and things without a name', async () => {
    const refused = (label: string) => [`Row 2: ${label} is missing.`, '* Row 3: Kavita', 'end']
    const rows = (heading: string, other: string) => ({
      a: [
        ['No.', heading, other],
        [1, null, '9800000003'],
        [2, 'Kavita', null],
      ],
    })
    expect(await upload('employees', rows('Employee Name', 'Mobile'))).toEqual(refused('Employee Name'))
    expect(await upload('partners', rows('Name', 'Mobile'))).toEqual(refused('Name'))
  })

  it.each<[string, Rows | Uint8Array, string]>([
    ['that is none', Buffer.from('No.,Name'), 'cannot be read'],
    [
      'with an unknown heading',
      {
        a: [
          ['Name', 'Colour'],
          ['Cap', 'red'],
        ],
      },
      'the column "Colour" is unknown',
    ],
    ['with an empty row above the headings', { a: [[null], ['Name'], ['Cap']] }, 'the first row has to name the columns'],
    ['with a title above the headings', { a: [['Caps of 2026'], ['Name'], ['Cap']] }, 'the first row has to name the columns'],
    [
      'with values under no heading',
      {
        a: [
          ['Name', null],
          ['Cap', 'red'],
        ],
      },
      'the column of "red" in row 2 has no heading',
    ],
    [
      'with lines of a list that belong to nobody',
      {
        a: [
          ['No.', 'Name'],
          [1, 'Cap'],
        ],
        Notes: [
          ['No.', 'Comment'],
          [2, 'x'],
        ],
      },
      'no line of the first sheet has the number 2',
    ],
  ])('%s is refused with a reason', async (_case, content, reason) => {
    expect(await send('products', content)).toContain(reason)
  })

  it('that would take all memory is refused before it is read', async () => {
    const parts = unzipSync(await workbookOf([{ name: 'a', rows: [['Name'], ['Cap']] }], { timezone: '+05:30' }))
    const sheet = 'xl/worksheets/sheet1.xml'
    const corner = '<row r="1048576"><c r="XFD1048576"><v>1</v></c></row></sheetData>'
    const far = zipSync({ ...parts, [sheet]: strToU8(strFromU8(parts[sheet]).replace('</sheetData>', corner)) })
    expect(await send('products', far)).toContain('a sheet reaches down to row 1048576 and right to column XFD')
    // The size that the zip names for a file stands 22 bytes before its name.
    const long = Buffer.from(zipSync({ ...parts, 'xl/blanks.xml': [new Uint8Array(1), { level: 0 }] }))
    long.writeUInt32LE(1e9, long.lastIndexOf('xl/blanks.xml') - 22)
    expect(await send('products', long)).toContain('it unpacks to 954 MB')
  })

  it('belongs to whoever may upload, and without lines has a total of 0', async () => {
    expect(await send('products', { a: [['Name']] }, guard)).toMatch('403 ')
    expect((await guard.post('/downloadTemplate/getFolderTemplate', { params: { doctypeId: 'products' } })).status).toBe(403)
    expect(await upload('products', { a: [['Name'], [null]] })).toEqual(['end'])
    expect(await ask('exlT')).toEqual([{ total: 0 }])
    for (const path of ['/upload/getUploadResult', '/common/deleteProgressMessage']) {
      expect((await guard.post(path, { reqId: `${boss.businessId}exl` })).status).toBe(403)
    }
    expect(await ask('exl')).toEqual([{ EOF: true }])
    for (const part of ['exl', 'exlT']) await boss.post('/common/deleteProgressMessage', { reqId: `${boss.businessId}${part}` })
    expect([await ask('exl'), await ask('exlT')]).toEqual([[], []])
  })

  it('keeps its result for whoever sent it, although a colleague has sent the next one', async () => {
    const colleague = await joinAs(test, boss.businessId, 'Bina', ['team', 'admin'])
    const ofBoss = await upload('products', { a: [['Name'], ['Whistle']] })
    for (const part of ['exl', 'exlT']) await colleague.post('/common/deleteProgressMessage', { reqId: `${boss.businessId}${part}` })
    expect(await send('products', { a: [['Name'], ['Lathi'], ['Torch']] }, colleague)).toBe('ok')
    await expect.poll(async () => (await ask('exl', colleague)).at(-1)).toEqual({ EOF: true })
    expect([await ask('exlT', colleague), await ask('exlT')]).toEqual([[{ total: 2 }], [{ total: 1 }]])
    expect(await result()).toEqual(ofBoss)
  })

  it('names two records of one name, and takes no account number that has lost its end', async () => {
    const [first, second] = await store(test, boss.businessId, 'products', [{ name: 'Driver' }, { name: 'Driver' }])
    const rows = [
      ['Employee Name', 'Designation', 'Bank Ac No'],
      ['A', 'driver', 1],
      ['B', String(second), 1234567890123450],
    ]
    expect(await upload('employees', { a: rows })).toEqual([
      `Row 2: Designation: "driver" is the name of ${first} and ${second}. Write the number.`,
      'Row 3: Bank Ac No: 1234567890123450 has lost its last digits. Type it into a cell for text.',
      'end',
    ])
  })

  it('is read as it looks to whoever filled it', async () => {
    await boss.apply('products', 'create', null, { name: 'Head Guard' })
    const rows: Cell[][] = [
      ['Employee Name', 'Bank Ac\nNo', 'Aadhar No', 'Date of Joining', 'Designation', 'Esi Percentage'],
      ['Zoya\u00a0 Khan\u200b', { value: 417, format: '00000000000' }, '1.23457E+11', 43_922, 'head\u00a0guard', null],
      ['Yash', { value: 417, format: '00000000000' }, null, 43_922, 'head\u00a0guard', { value: 0.0325, format: '0.00%' }],
      ['Xavi', null, null, null, 'not found', null],
    ]
    const parts = unzipSync(await workbookOf([{ name: 'a', rows }], { timezone: '+05:30' }))
    const sheet = 'xl/worksheets/sheet1.xml'
    const withError = strFromU8(parts[sheet]).replace(/(<c r="E4")[^>]*>.*?<\/c>/, '$1 t="e"><f>VLOOKUP(A4,B:B,1,0)</f><v>#N/A</v></c>')
    const merged = (cells: string) =>
      withError.replace('</sheetData>', `</sheetData><mergeCells count="1"><mergeCell ref="${cells}"/></mergeCells>`)
    const sendMerged = (cells: string) => send('employees', zipSync({ ...parts, [sheet]: strToU8(merged(cells)) }))
    expect(await sendMerged('E2:E3')).toContain('The cells E2 to E3 are merged. Please unmerge them, and write the value into each line.')
    expect(await sendMerged('A1:A2')).toContain('keep one row of headings')
    expect(await send('employees', zipSync({ ...parts, [sheet]: strToU8(withError) }))).toBe('ok')
    expect(await result()).toEqual([
      'Row 2: Aadhar No: 1.23457E+11 has lost its last digits. Type it into a cell for text.',
      '* Row 3: Yash',
      'Row 4: Designation: the formula gives #N/A. Write the value, or leave the cell empty.',
      'end',
    ])
    expect(valuesOf((await boss.list('employees', { employeeName: 'Yash' }))[0])).toMatchObject({
      bankAcNo: '00000000417',
      dateOfJoining: '2020-03-31T18:30:00.000Z',
      designation: [{ name: 'Head Guard' }],
      esiPercentage: 3.25,
    })
  })

  it.each([
    ['refused where months and days have changed places', [3, 4, 8], '422 .*so 08-03-2020 became 03-08-2020'],
    ['taken where they have not', [3, 4, 13], 'ok'],
    ['taken where all dates begin a month', [1, 1, 1], 'ok'],
  ])('with dates and texts is %s', async (_case, days, answer) => {
    const dates = days.map((date) => new Date(Date.UTC(2020, 7, date)))
    const rows = [...dates, '15/08/2020', '16/8/2020', '31-12-2020'].map((date, at): Cell[] => [`Joined ${at}`, date])
    expect(await send('employees', { a: [['Employee Name', 'Date of Joining'], ...rows] })).toMatch(new RegExp(`^${answer}`))
    if (answer === 'ok') await result()
  })

  it.each<[string, Cell[]]>([
    ['texts', ['04/05/2026', '04/25/2026', '01/02/2026']],
    ['dates and texts', [new Date('2026-05-04'), '04/25/2026', new Date('2026-02-01')]],
    ['texts but for two', ['04/05/2026', '04/25/2026', '04/26/2026', '04/27/2026', '25/04/2026', new Date('2026-04-26')]],
    [
      'dates and texts of short years',
      [...['2026-05-04', '2026-02-01', '2026-07-06'].map((day) => new Date(day)), '25-04-26', '31-12-25', '15-03-26'],
    ],
  ])('with the month first in its %s is refused as a whole', async (_case, dates) => {
    const rows = dates.map((date, at): Cell[] => [`Began ${at}`, date])
    expect(await send('employees', { a: [['Employee Name', 'Date of Joining'], ...rows] })).toMatch(
      /^422 .*"Date of Joining": .*month first/,
    )
  })

  it('that was corrected makes nobody twice', async () => {
    const people = (city: string | null, phone: string): Rows => ({
      a: [
        ['Employee Name', 'Mobile', 'Aadhar No', 'City'],
        ['Sita Rao', '98222 22222', '2234 5678 9012', city],
        ['Om Das', phone, null, null],
        ['Om Das', '9844444444', null, null],
      ],
    })
    expect(await upload('employees', people(null, '9833333333'))).toEqual([
      '* Row 2: Sita Rao',
      '* Row 3: Om Das',
      '* Row 4: Om Das',
      'end',
    ])
    const [sita] = await boss.list('employees', { employeeName: 'Sita Rao' })
    const om = (await boss.list('employees', { employeeName: 'Om Das' })).map(({ id }: { id: number }) => id).sort()
    expect(await upload('employees', people('Pune', '9833333334'))).toEqual([
      `Row 2: Sita Rao is here already, with the number ${sita.id}. Change that record.`,
      `* Row 3: Om Das. Another of this name has the number ${om[0]}.`,
      'Row 4: imported already',
      'end',
    ])
    const customers = (city: string | null) => ({
      a: [
        ['Name', 'Website URL'],
        ['Quay', city],
      ],
    })
    expect(await upload('partners', customers(null))).toEqual(['* Row 2: Quay', 'end'])
    expect(await upload('partners', customers('quay.test'))).toEqual([expect.stringContaining('Quay is here already'), 'end'])
    const twice = [
      ['Name', 'Email'],
      ['Pier', 'office@pier.test'],
      ['PIER', null],
    ]
    expect(await upload('partners', { a: twice })).toEqual(['* Row 2: Pier', expect.stringContaining('PIER is here already'), 'end'])
  })

  it('takes two men of one name with one telephone for two, where their papers differ', async () => {
    const people = (...papers: (string | null)[]): Rows => ({
      a: [['Employee Name', 'Mobile', 'Aadhar No'], ...papers.map((paper) => ['Ajay Lal', '98555 55555', paper])],
    })
    expect(await upload('employees', people('3234 5678 9012'))).toEqual(['* Row 2: Ajay Lal', 'end'])
    const [{ id }] = await boss.list('employees', { employeeName: 'Ajay Lal' })
    const known = `Row 3: Ajay Lal is here already, with the number ${id}. Change that record.`
    expect(await upload('employees', people('3234 5678 9013', null))).toEqual([
      `* Row 2: Ajay Lal. Another of this name has the number ${id}.`,
      known,
      'end',
    ])
  })

  it('whose name was corrected, or is there in two spellings, makes nobody twice', async () => {
    const people = (...names: string[]): Rows => ({
      a: [['Employee Name', 'Aadhar No', 'UAN No'], ...names.map((name) => [name, '4234 5678 9012', '0'])],
    })
    expect(await upload('employees', people('Rmesh Kumar'))).toEqual(['* Row 2: Rmesh Kumar', 'end'])
    const [{ id }] = await boss.list('employees', { employeeName: 'Rmesh Kumar' })
    const known = `has the Aadhar No of Rmesh Kumar, number ${id}. Correct the file, or change that record.`
    expect(await upload('employees', people('Ramesh Kumar', 'Ramesh Kumaar'))).toEqual([
      `Row 2: Ramesh Kumar ${known}`,
      `Row 3: Ramesh Kumaar ${known}`,
      'end',
    ])
    const spellings: Rows = {
      a: [
        ['Employee Name', 'PAN No'],
        ['Sunil Patil', 'abcpk1234f'],
        ['Suneel Patil', 'ABCPK 1234 F'],
      ],
    }
    expect(await upload('employees', spellings)).toEqual([
      '* Row 2: Sunil Patil',
      expect.stringContaining('Row 3: Suneel Patil has the PAN No of Sunil Patil'),
      'end',
    ])
  })

  it('takes the sites of a line from its customer, whatever their letters', async () => {
    const shiftItems = [{ locationCode: 'Dock 4', shiftCode: 'Day', inTime: '0480', outTime: '1200' }]
    const mill = { name: 'Mill', groups: ['customers'], locationItems: [{ locationCode: 'Dock 4' }], shiftItems }
    await boss.apply('partners', 'create', null, mill)
    const sheet = (site: string, rate = '21,700', months = '01-04-2026 to 31-03-2027') => ({
      a: [
        ['No.', 'Customer', 'Contract Period'],
        [1, 'mill', months],
      ],
      'Contract Items': [
        ['No.', 'Location Code', 'Shift Code', 'Qty', 'Monthly Rate'],
        [1, site, 'day', 3, rate],
      ],
    })
    expect(await upload('contracts', sheet('Dock 5'))).toEqual([
      'Row 2: Sheet "Contract Items", row 2: Location Code: there is no "Dock 5". Sheet "Contract Items", row 2: Shift Code: there is no "day".',
      'end',
    ])
    expect(await upload('contracts', sheet('dock 4'))).toEqual(['* Row 2: mill', 'end'])
    const [contract] = await boss.list('contracts')
    expect(valuesOf(contract)).toMatchObject({
      contractPeriod: { min: '2026-03-31T18:30:00.000Z', max: '2027-03-30T18:30:00.000Z' },
      contractItems: [{ locationCode: { id: 'Dock 4' }, shiftCode: { id: 'Day' }, qty: 3, amount: 65_100 }],
    })
    const known = `Row 2: mill is here already, with the number ${contract.id}. Change that record.`
    expect(await upload('contracts', sheet('Dock 4', '22,700'))).toEqual([known, 'end'])
    expect(await upload('contracts', sheet('Dock 4', '22,700', '01-04-2027 to 31-03-2028'))).toEqual(['* Row 2: mill', 'end'])
    const months = '01-04-2029 to 31-03-2030'
    const withoutLines = [['Name', 'Customer', 'Contract Period'], ...['Day', 'Night'].map((name) => [name, 'mill', months])]
    expect(await upload('contracts', { a: withoutLines })).toEqual(['* Row 2: Day', '* Row 3: Night', 'end'])
  })

  it('tells where a rule took the place of an amount', async () => {
    const amounts = ['Basic Salary', 'HRA', 'Conveyance']
    const salaries = [
      ['A', 15_000, 1000, 500],
      ['B', '15,000.00', '3,000', null],
    ]
    expect(await upload('salarystructure', { a: [['Name', ...amounts], ...salaries] })).toEqual([
      '* Row 2: A. HRA is computed: 3000, not 1000.',
      '* Row 3: B',
      'end',
    ])
    const rates = ['Location Code', 'Qty', 'Monthly Rate', 'Overtime Rate']
    const contract = {
      a: [
        ['No.', 'Customer', 'Contract Period'],
        [1, 'mill', '01-04-2030 to 31-03-2031'],
      ],
      'Contract Items': [
        ['No.', ...rates],
        [1, 'Dock 4', 3, 21_700, 700],
      ],
    }
    expect(await upload('contracts', contract)).toEqual(['* Row 2: mill. Overtime Rate is computed: 21700, not 700.', 'end'])
  })

  it('makes no second salary of one that was corrected', async () => {
    const [{ id }] = await boss.apply('employees', 'create', null, { employeeName: 'Paid Pal' })
    const salary = (basic: number, month = 'Apr') => ({
      a: [
        ['Employee', 'Effective Month', 'Effective Year', 'Basic Salary'],
        ['paid pal', month, 2020, basic],
      ],
    })
    expect(await upload('salarystructure', salary(15_000))).toEqual(['* Row 2: paid pal', 'end'])
    expect(await upload('salarystructure', salary(16_000))).toEqual([expect.stringContaining('paid pal is here already'), 'end'])
    expect(await upload('salarystructure', salary(16_000, 'May'))).toEqual(['* Row 2: paid pal', 'end'])
    const ofNow = {
      a: [
        ['Employee', 'Basic Salary'],
        ['paid pal', 17_000],
      ],
    }
    expect(await upload('salarystructure', ofNow)).toEqual(['* Row 2: paid pal', 'end'])
    const corrected = {
      a: [
        ['Employee', 'Basic Salary'],
        ['paid pal', 18_000],
      ],
    }
    expect(await upload('salarystructure', corrected)).toEqual([expect.stringContaining('paid pal is here already'), 'end'])
    expect(await boss.list('salarystructure', { employeeId: [id] })).toHaveLength(3)
  })

  it('with more lines than its rules can look at denies no site', async () => {
    const folder = await openFolder(test.system, (await findSession(test.system, boss.session))!, 'contracts')
    folder.args.budget = { steps: -1e9 }
    const input = { attributes: { customFields: { contractItems: [{ locationCode: 'ATM 1' }] } } }
    await expect(chooseComputed(test.system, folder, input, () => '')).rejects.toThrow('There are too many lines in "Contract Items".')
  })

  it('names the row with what cannot be stored, and takes the others', async () => {
    const format = 'dd/mm/yyyy'
    const cells: [Cell, Cell][] = [
      ['01-04-2026', 9000],
      [{ value: 0, format }, 9000],
      [{ value: 9_822_000_000, format }, 9000],
      ['01-04-0206', 9000],
      ['01-04-2026', '9'.repeat(400)],
      ['02-04-2026', 9000],
    ]
    const rows = [['Name', 'Date', 'Basic Salary'], ...cells.map((values, at) => [`Grade ${at}`, ...values])]
    expect(await upload('salarystructure', { a: rows })).toEqual([
      '* Row 2: Grade 0',
      'Row 3: Date: "00-01-1900" is not a date such as 31-12-2026.',
      'Row 4: Date: the cell shows ########, because it is set to dates. Set it to text, and write the value again.',
      'Row 5: Date: "01-04-0206" is not a date such as 31-12-2026.',
      'Row 6: Basic Salary is not a number.',
      '* Row 7: Grade 5',
      'end',
    ])
  })

  it('with hundreds of sites has choices for all its lines', async () => {
    const sites = Array.from({ length: 200 }, (_, at) => `ATM ${at}`)
    const shifts = sites.flatMap((site) => ['Day', 'Night'].map((shift) => [1, site, shift]))
    const customer = {
      a: [
        ['No.', 'Name'],
        [1, 'Bank of ATMs'],
      ],
      Locations: [['No.', 'Location Code'], ...sites.map((site) => [1, site])],
      Shifts: [['No.', 'Location Code', 'Shift'], ...shifts],
    }
    expect(await upload('partners', customer)).toEqual(['* Row 2: Bank of ATMs', 'end'])
    const contract = (items: Cell[][]) => ({
      a: [
        ['No.', 'Customer', 'Contract Period'],
        [1, 'Bank of ATMs', '01-04-2026'],
      ],
      'Contract Items': [['No.', 'Location Code', 'Shift Code'], ...items],
    })
    const withoutShift = contract(sites.map((site) => [1, site, 'Noon']))
    expect(await upload('contracts', withoutShift)).toEqual([
      expect.stringMatching(/^Row 2: (Sheet "Contract Items", row \d+: Shift Code: there is no "Noon"\. ){10}And 190 more\.$/),
      'end',
    ])
    expect(await upload('contracts', contract(shifts))).toEqual(['* Row 2: Bank of ATMs', 'end'])
  })

  it('asks about equal rows, which may be two people', async () => {
    const rows = (phone: string | null) => ({ a: [['Employee Name', 'Mobile'], ['Santosh Kumar'], ['Santosh Kumar', phone]] })
    const twin = 'Row 3: Santosh Kumar is the same as row 2. Change only this line: delete it, or add what tells it apart.'
    expect(await upload('employees', rows(null))).toEqual(['* Row 2: Santosh Kumar', twin, 'end'])
    expect(await upload('employees', rows(null))).toEqual(['Row 2: imported already', twin, 'end'])
    expect(await upload('employees', rows('9866666666'))).toEqual([
      'Row 2: imported already',
      expect.stringMatching(/^\* Row 3: Santosh Kumar\. Another of this name/),
      'end',
    ])
  })

  it('gives equal rows the same reason when none of them came in', async () => {
    const [{ id }] = await boss.apply('partners', 'create', null, { name: 'Wharf' })
    const known = `Wharf is here already, with the number ${id}. Change that record.`
    expect(await upload('partners', { a: [['Name'], ['Wharf'], ['Wharf']] })).toEqual([`Row 2: ${known}`, `Row 3: ${known}`, 'end'])
  })

  it('takes nobody for another whose papers are only applied for', async () => {
    const people = [
      ['Applicant A', 'Applied on 01/04/2026', '9877777771'],
      ['Applicant B', 'Applied on 01/04/2026', '9877777772'],
      ['Applicant A', 'Applied on 01/04/2026', '9877777773'],
      ['Applicant C', '0', '9877777774'],
      ['Applicant C', '0', '9877777775'],
      ['Applicant D', 'MH/BAN/0012345/000/0001234', null],
      ['Applicant E', 'MH/BAN/0012345/000/0001234', null],
    ]
    expect(await upload('employees', { a: [['Employee Name', 'UAN No', 'Mobile'], ...people] })).toEqual([
      '* Row 2: Applicant A',
      '* Row 3: Applicant B',
      '* Row 4: Applicant A',
      '* Row 5: Applicant C',
      '* Row 6: Applicant C',
      '* Row 7: Applicant D',
      expect.stringContaining('Row 8: Applicant E has the UAN No of Applicant D'),
      'end',
    ])
  })

  it('tells things of one name by their codes, which may look like days', async () => {
    const pipes = ['10-12-24', '10-12-36'].map((code) => ['Pipe', code])
    expect(await upload('products', { a: [['Name', 'Product Code'], ...pipes] })).toEqual(['* Row 2: Pipe', '* Row 3: Pipe', 'end'])
  })

  it('gives nobody two salaries of one month', async () => {
    await boss.apply('employees', 'create', null, { employeeName: 'Only One' })
    const rows = [
      ['Employee', 'Basic Salary'],
      ['Only One', 12_000],
      ['only one', 14_000],
    ]
    const known = expect.stringContaining('Row 3: only one is here already')
    expect(await upload('salarystructure', { a: rows })).toEqual(['* Row 2: Only One', known, 'end'])
  })

  it('is taken back once, but for the records that somebody has worked with', async () => {
    const names = ['Paid', 'Edited', 'Gone', 'Gone too']
    await upload('employees', { a: [['Employee Name'], ...names.map((name) => [name])] })
    const idOf = async (employeeName: string) => (await boss.list('employees', { employeeName }))[0]?.id
    await store(test, boss.businessId, 'payslips', [{ customFields: { employeeId: [await idOf('Paid')] } }])
    await boss.apply('employees', 'edit', await idOf('Edited'), { city: 'Pune' })
    const [log] = await boss.list('uploadData')
    expect(valuesOf(log)).toMatchObject({
      fileName: 'people.xlsx',
      doctypeId: 'employees',
      uploadStatus: '4 imported, 0 refused.',
    })
    expect(await boss.apply('uploadData', 'rollback', log.id)).toMatchObject([
      { attributes: { customFields: { isRollBack: true, rollBackStatus: expect.stringMatching('^2 deleted, 2 kept. These') } } },
    ])
    expect(await Promise.all(names.map(idOf))).toEqual([expect.any(Number), expect.any(Number), undefined, undefined])
    expect(await boss.apply('uploadData', 'rollback', log.id)).toBe('422 This upload was rolled back already.')
  })

  it('is taken back to its end when what was uploaded after it is gone', async () => {
    const names = ['Dina', 'Dora']
    const uploadBoth = async (paid: string[]) => {
      await upload('employees', { a: [['Employee Name'], ...names.map((name) => [name])] })
      await upload('salarystructure', { a: [['Employee', 'Basic Salary'], ...paid.map((name) => [name, 9000])] })
      return (await boss.list('uploadData'))
        .map(({ id }: { id: number }) => id)
        .sort((a: number, b: number) => a - b)
        .slice(-2)
    }
    const rollBack = async (...ids: number[]) => {
      const answer = await boss.apply('uploadData', 'rollback', ids)
      return Array.isArray(answer) ? answer.map((row) => valuesOf(row).rollBackStatus) : answer
    }
    const [people, salaries] = await uploadBoth(['Dora'])
    expect(await rollBack(people)).toEqual([expect.stringMatching('^1 deleted, 1 kept. These')])
    expect([await rollBack(salaries), await rollBack(people)]).toEqual([['1 deleted, 0 kept.'], ['1 deleted, 0 kept.']])
    expect(await rollBack(people)).toBe('422 This upload was rolled back already.')

    const both = await uploadBoth(names)
    expect(await rollBack(both[0])).toMatch(/^422 Nothing of "people.xlsx" can be deleted/)
    expect(await rollBack(...both)).toEqual(['2 deleted, 0 kept.', '2 deleted, 0 kept.'])
  })

  it('only changes a day that somebody has entered, and leaves it when it is taken back', async () => {
    // A firm may allow uploads where none are offered.
    await test.system.db.rows(
      `update applications.settings as known set value = jsonb_set(known.value::jsonb, '{txn,uploadData}', (model.value #> '{txn,uploadData}')::jsonb)
       from applications.settings as model where model.entry_id = 'contracts' and known.entry_id = 'attendance'
         and model.setting_type = 'folder' and known.setting_type = 'folder' and model.owner_business_id = $1 and known.owner_business_id = $1`,
      [boss.businessId],
    )
    await test.system.db.rows(`update directory.businesses set settings_version = nextval('applications.ids') where id = $1`, [
      boss.businessId,
    ])
    const [designation] = await boss.apply('products', 'create', null, { name: 'Sentry' })
    const [meera] = await boss.apply('employees', 'create', null, { employeeName: 'Meera' })
    const values = { employeeId: [meera.id], designation: [designation.id], locationCode: 'Gate' }
    const [entered] = await boss.apply('attendance', 'create', null, { txnDate: '2026-08-05', attributes: { customFields: values } })
    const lines = ['05-08-2026', '06-08-2026'].map((date) => [date, 'Meera', 'Sentry', 'Gate', 'Absent'])
    await upload('attendance', { a: [['Date', 'Employee', 'Designation', 'Location Code', 'Attendance Type'], ...lines] })
    const days = async () => (await boss.list('attendance')).map((row: any) => [row.id, valuesOf<any>(row).attendanceType.id])
    expect(await days()).toEqual(
      expect.arrayContaining([
        [entered.id, 'A'],
        [expect.any(Number), 'A'],
      ]),
    )
    const [log] = await boss.list('uploadData')
    await boss.apply('uploadData', 'rollback', log.id)
    expect(await days()).toEqual([[entered.id, 'A']])
  })

  it('that was interrupted says after which row, and the next upload goes on', async () => {
    await upload('products', { a: [['Name'], ['Belt'], ['Rope']] })
    const { db } = test.system
    await db.rows('update applications.uploads set ended = false where id = (select max(id) from applications.uploads)')
    expect(await result()).toEqual(['* Row 2: Belt', '* Row 3: Rope', 'The upload was interrupted after row 3.'])
    expect(await upload('products', { a: [['Name'], ['Belt'], ['Lamp']] })).toEqual(['Row 2: imported already', '* Row 3: Lamp', 'end'])
  })
})
