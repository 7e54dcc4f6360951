import { setTimeout as wait } from 'node:timers/promises'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { testEngines } from 'server/db/testing'
import { type Cell, workbookOf } from 'server/documents'
import { openTestServer, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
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

  const ask = async (part: string) => (await boss.post('/upload/getUploadResult', { reqId: `${boss.businessId}${part}` })).body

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
      'Row 4: Designation: there is no "Gaurd". Gender: there is no "x".',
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
    const merged = withError.replace('</sheetData>', '</sheetData><mergeCells count="1"><mergeCell ref="E2:E3"/></mergeCells>')
    expect(await send('employees', zipSync({ ...parts, [sheet]: strToU8(merged) }))).toContain('The cells E2 to E3 are merged.')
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
    ['refused where months and days have changed places', 8, '422 .*so 08-03-2020 became 03-08-2020'],
    ['taken where they have not', 13, 'ok'],
  ])('with dates and texts is %s', async (_case, day, answer) => {
    const dates = [3, 4, day].map((date) => new Date(Date.UTC(2020, 7, date)))
    const rows = [...dates, '15/08/2020', '16/8/2020', '31-12-2020'].map((date, at): Cell[] => [`Joined ${at}`, date])
    expect(await send('employees', { a: [['Employee Name', 'Date of Joining'], ...rows] })).toMatch(new RegExp(`^${answer}`))
    if (answer === 'ok') await result()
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

  it('takes the sites of a line from its customer, whatever their letters', async () => {
    await boss.apply('partners', 'create', null, { name: 'Mill', groups: ['customers'], locationItems: [{ locationCode: 'Dock 4' }] })
    const sheet = (site: string) => ({
      a: [
        ['No.', 'Customer', 'Contract Period'],
        [1, 'mill', '01-04-2026 to 31-03-2027'],
      ],
      'Contract Items': [
        ['No.', 'Location Code', 'Qty', 'Monthly Rate'],
        [1, site, 3, '21,700'],
      ],
    })
    expect(await upload('contracts', sheet('Dock 5'))).toEqual(['Row 2: Location Code: there is no "Dock 5".', 'end'])
    expect(await upload('contracts', sheet('dock 4'))).toEqual(['* Row 2: mill', 'end'])
    const [contract] = await boss.list('contracts')
    expect(valuesOf(contract)).toMatchObject({
      contractPeriod: { min: '2026-03-31T18:30:00.000Z', max: '2027-03-30T18:30:00.000Z' },
      contractItems: [{ locationCode: { id: 'Dock 4' }, qty: 3, amount: 65_100 }],
    })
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
      { attributes: { customFields: { isRollBack: true, rollBackStatus: '2 deleted, 2 kept.' } } },
    ])
    expect(await Promise.all(names.map(idOf))).toEqual([expect.any(Number), expect.any(Number), undefined, undefined])
    expect(await boss.apply('uploadData', 'rollback', log.id)).toBe('422 This upload was rolled back already.')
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
