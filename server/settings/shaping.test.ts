import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import { ownPatience, patience } from 'server/db/patience'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'

const refused = (text: string) => ({ status: 422, body: { message: text } })
const done = { status: 200 }

describe.each(testEngines)('an administrator shapes a folder on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let place: string
  let firms = 0
  beforeAll(async () => {
    test = await openTestServer({}, engine)
  })
  afterAll(() => test?.close())
  beforeEach(async () => {
    boss = await test.signUp(`shaping-${++firms}`)
    place = `folders.folder.${boss.businessId}`
    const options = [
      { id: 'good', label: 'Good' },
      { id: 'bad', label: 'Bad' },
    ]
    await write({ [`resources.datasource.${boss.businessId}.results`]: { id: 'results', data: options } })
    const { blank } = await folders()
    await write({ [`${place}.visits`]: { ...blank, id: 'visits', label: 'Visits', canShare: true } }, 'create')
  })

  const post = (txnId: string, userInput: object, client: TestClient = boss) =>
    client.post('/settings/applyTransaction', { txnId, userInput })
  const write = (edits: object, txnId = 'edit') => post(txnId, { edits, scope: 'business' })
  const remove = (path: string) => post('delete', { path: `${place}.${path}`, scope: 'business' })
  const settings = async () => (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings
  const folders = async (): Promise<Record<string, FolderRow>> => (await settings()).folders.folder[boss.businessId]
  const writeField = (id: string, keys: FieldDef, txnId?: string) =>
    write({ [`${place}.visits.customField.${id}`]: { id, label: id, type: 'text', ...keys } }, txnId)
  const writeTxn = (id: string, keys: object, txnId?: string) => write({ [`${place}.visits.txn.${id}`]: { id, label: id, ...keys } }, txnId)
  const keep = (...records: Record<string, unknown>[]) =>
    store(
      test,
      boss.businessId,
      'visits',
      records.map((customFields) => ({ customFields })),
    )
  const times = (count: number, values: Record<string, unknown>) => Array.from({ length: count }, () => values)

  it('where a deleted field leaves its values for whoever adds it again as it was', async () => {
    await writeField('zone', { label: 'Zone' }, 'create')
    await keep(...times(13, { zone: 'North' }), { zone: 'South' }, {})
    expect(await remove('visits.customField.zone')).toMatchObject(done)
    expect(await writeField('zone', { type: 'number' }, 'create')).toMatchObject(
      refused('14 records still have values of a deleted field "zone". Choose another name.'),
    )
    expect(await writeField('zone', { label: 'Zone', includeInFilters: true }, 'create')).toMatchObject(done)
    expect(await boss.list('visits', { zone: 'south' })).toMatchObject([{ attributes: { customFields: { zone: 'South' } } }])
  })

  it('in all the time that rewriting a large folder needs, and nobody waits so long for anything else', async () => {
    await writeField('zone', { type: 'select', datasource: 'results' }, 'create')
    const { db } = test.system
    const waits: [isRewriting: boolean, isPatient: boolean][] = []
    const watched = (inner: Db): Db => ({
      ...inner,
      rows(sql, values) {
        waits.push([/^update applications.docs/.test(sql), ownPatience() > patience])
        return inner.rows(sql, values)
      },
    })
    const { transaction } = db
    const spy = vi.spyOn(db, 'transaction').mockImplementation((work, options) => transaction((inner) => work(watched(inner)), options))
    expect(await writeField('zone', { type: 'select', datasource: 'results', allowMultiple: true })).toMatchObject(done)
    spy.mockRestore()
    expect(waits).toContainEqual([true, true])
    expect([waits[0], waits.at(-1)]).toEqual([
      [false, false],
      [false, false],
    ])
  })

  it('where a field cannot have the name of what every record has', async () => {
    for (const id of ['name', 'status', 'createdBy', 'attributes']) {
      expect(await writeField(id, {}, 'create')).toMatchObject(refused(`"${id}" is taken. Choose another name.`))
    }
  })

  it('where a choice can become several and one again while no record has two, and no type changes under its values', async () => {
    const kind = { label: 'Kind', type: 'select', datasource: 'results', includeInFilters: true }
    await writeField('kind', kind, 'create')
    await writeField('lines', { type: 'recordset', recordDef: [{ id: 'mark', ...kind }] }, 'create')
    const [first] = await keep({ kind: 'good', lines: [{ mark: 'bad' }, {}] }, { kind: 'bad' }, {})
    const several = { ...kind, allowMultiple: true }
    expect(await writeField('kind', several)).toMatchObject(done)
    expect(await writeField('lines', { type: 'recordset', recordDef: [{ id: 'mark', ...several }] })).toMatchObject(done)
    expect(await boss.list('visits', { kind: 'good' })).toMatchObject([
      { id: first, attributes: { customFields: { kind: ['good'], lines: [{ mark: ['bad'] }, {}] } } },
    ])
    expect(await writeField('kind', { label: 'Kind' })).toMatchObject(refused('2 records have a value in "Kind". Add a new field instead.'))
    expect(await writeField('kind', { ...several, label: 'Sort' })).toMatchObject(done)
    expect(await writeField('kind', kind)).toMatchObject(done)
    expect(await writeField('lines', { type: 'recordset', recordDef: [{ id: 'mark', ...kind }] })).toMatchObject(done)
    expect(await boss.list('visits', { kind: 'good' })).toMatchObject([
      { attributes: { customFields: { kind: { id: 'good' }, lines: [{ mark: { id: 'bad' } }, {}] } } },
    ])
    await writeField('kind', several)
    await keep({ kind: ['good', 'bad'] })
    expect(await writeField('kind', kind)).toMatchObject(refused('1 record has several values in "Kind". Add a new field instead.'))
  })

  it('where a choice that a rule was written for stays one, and keeps the options that records have', async () => {
    const source = (id: string, ...ids: string[]) =>
      write({ [`resources.datasource.${boss.businessId}.${id}`]: { id, data: ids.map((each) => ({ id: each, label: each })) } })
    const state = { label: 'State', type: 'select', datasource: 'results' }
    await writeField('state', state, 'create')
    await writeTxn('judge', { label: 'Judge', conditions: 'state.id == "good"' }, 'txnCreate')
    expect(await writeField('state', { ...state, allowMultiple: true })).toMatchObject(
      refused('"State" is needed by "Judge" in Visits, which expects one choice.'),
    )
    await remove('visits.txn.judge')
    await keep({ state: 'good' }, {})
    await source('marks', 'a', 'b')
    await source('more', 'good', 'best')
    expect(await writeField('state', { ...state, datasource: 'marks' })).toMatchObject(
      refused('1 record has a value in "State". Add a new field instead.'),
    )
    expect(await writeField('state', { ...state, datasource: 'more' })).toMatchObject(done)
  })

  it('where a list is typed into as a table when that was chosen, also after another form was saved', async () => {
    const list = { type: 'recordset', recordDef: [{ id: 'qty', label: 'Qty', type: 'number' }] }
    const template = async () => (await folders()).visits.customField!.lines!.template
    await writeField('lines', { ...list, template: 'grid' }, 'create')
    expect(await template()).toBe('grid')
    await writeField('lines', { ...list, label: 'Things' })
    expect(await template()).toBe('grid')
    await writeField('lines', { ...list, template: 'list' })
    expect(await template()).toBe('list')
  })

  it('where a column stays, and stays one choice, as long as a rule needs it', async () => {
    const mark = { id: 'mark', label: 'Mark', type: 'select', datasource: 'results' }
    const several = { ...mark, allowMultiple: true }
    const note = { id: 'note', label: 'Note', type: 'text' }
    const writeLines = (...recordDef: FieldDef[]) => writeField('lines', { label: 'Lines', type: 'recordset', recordDef })
    const oneChoice = (user: string) => refused(`"Mark" is needed by "${user}" in Visits, which expects one choice.`)
    // A field of the folder with the name of the column is another one.
    await writeField('mark', { label: 'Mark', type: 'select', datasource: 'results' }, 'create')
    await writeField('other', { visibleExpr: 'mark == "good"' }, 'create')

    await writeLines(mark, { ...note, visibleExpr: 'mark == "bad"' })
    expect(await writeLines(several, { ...note, visibleExpr: 'mark == "bad"' })).toMatchObject(oneChoice('Lines: Note'))
    expect(await writeLines({ ...note, visibleExpr: 'mark == "bad"' })).toMatchObject(
      refused('"Mark" is needed by "Lines: Note" in Visits.'),
    )
    expect(await writeLines(several, note)).toMatchObject(done)
    expect(await writeLines(mark, note)).toMatchObject(done)
    await writeTxn('judge', { label: 'Judge', conditions: 'some(lines, [line], line.mark == "bad")' }, 'txnCreate')
    expect(await writeLines(several, note)).toMatchObject(oneChoice('Judge'))
    expect(await writeLines(note)).toMatchObject(refused('"Mark" is needed by "Judge" in Visits.'))
    expect(await writeLines(mark)).toMatchObject(done)
    await remove('visits.txn.judge')
    expect(await writeLines(note)).toMatchObject(done)
  })

  it('where options have ids of their own, and lines that were only begun are left out', async () => {
    const list = (...data: object[]) => write({ [`resources.datasource.${boss.businessId}.states`]: { id: 'states', data } })
    expect(await list({ id: 'a', label: 'A' }, {}, { label: ' ' })).toMatchObject(done)
    expect((await settings()).resources.datasource[boss.businessId].states.data).toEqual([{ id: 'a', label: 'A' }])
    expect(await list({ id: 'a', label: 'A' }, { id: 'a', label: 'B' })).toMatchObject(
      refused('Two options have the id "a". Each needs one of its own.'),
    )
    expect(await list({ label: 'B' })).toMatchObject(refused('Each option needs an id.'))
  })

  it('where the filter of a data source works on the database', async () => {
    await write({ [`resources.datasource.${boss.businessId}.whom`]: { id: 'whom', doctypeId: 'employees' } })
    await writeField('driver', { type: 'docpicker', datasource: 'whom' }, 'create')
    await writeField('seats', { type: 'number' }, 'create')
    await writeField('zone', {}, 'create')
    const source = (filters: string) =>
      write({ [`resources.datasource.${boss.businessId}.cars`]: { id: 'cars', doctypeId: 'visits', filters } })
    for (const filters of [
      'zone beginsWith "N" and getMonth(txnDate) == "01"',
      'driver == {driver} and seats > {seats} and zone != {zone}',
      'zone containedIn {zones}',
    ])
      expect(await source(filters), filters).toMatchObject(done)
    for (const filters of ['seats contains 4', 'seats + 1', 'driver > 5'])
      expect((await source(filters)).body.message, filters).toMatch(/^The filter cannot be used\. /)
  })

  it('where every data source that comes with a firm can be stored as it is', async () => {
    const sources = (await settings()).resources.datasource[boss.businessId]
    for (const [id, source] of Object.entries(sources))
      expect(await write({ [`resources.datasource.${boss.businessId}.${id}`]: source }), id).toMatchObject(done)
  })

  it('where names are words, and no member that every object has', async () => {
    expect(await writeField('zone', { label: '   ' }, 'create')).toMatchObject(refused('The display name of "zone" is missing.'))
    for (const id of ['constructor', 'toString', 'valueOf'])
      expect(await writeField(id, {}, 'create')).toMatchObject(refused(`"${id}" has a meaning of its own. Choose another name.`))
  })

  it('where a group stays that a rule names', async () => {
    const group = (txnId: string, id: string | null, userInput = {}) =>
      boss.post('/txn/apply', { doctypeId: 'groups', txnId, id, userInput })
    await group('create', null, { id: 'drivers', name: 'Drivers' })
    await writeTxn('judge', { label: 'Judge', permissions: 'some(env.employee.groups, [each], each == "drivers")' }, 'txnCreate')
    expect(await group('delete', 'drivers')).toMatchObject(refused('"Drivers" is needed by "Judge" in Visits.'))
    await writeTxn('judge', { label: 'Judge', permissions: 'envGroups contains "drivers"' })
    expect(await group('delete', 'drivers')).toMatchObject(refused('"Drivers" is needed by "Judge" in Visits.'))
    await remove('visits.txn.judge')
    expect(await group('delete', 'drivers')).toMatchObject(done)
  })

  it('where a picker stays with its folder, also when its data source moves', async () => {
    const source = (doctypeId: string) => write({ [`resources.datasource.${boss.businessId}.whom`]: { id: 'whom', doctypeId } })
    await source('employees')
    await writeField('who', { type: 'docpicker', datasource: 'whom' }, 'create')
    expect(await source('partners')).toMatchObject(done)
    await keep({ who: [boss.businessId] })
    expect(await source('employees')).toMatchObject(refused('1 record has a value in "who". Add a new field instead.'))
  })

  it('where a column stays as long as a line has a value in it, and always when it came with the folder', async () => {
    const columns = (...ids: string[]) => ({ type: 'recordset', recordDef: ids.map((id) => ({ id, label: id, type: 'number' })) })
    await writeField('lines', columns('qty', 'rate'), 'create')
    expect(await writeField('lines', columns('qty'))).toMatchObject(done)
    await writeField('lines', columns('qty', 'rate'))
    await keep({ lines: [{ qty: 1 }, { rate: 2 }] }, { lines: [{ qty: 1 }] })
    expect(await writeField('lines', columns('qty'))).toMatchObject(refused('1 record has a value in "rate". Hide the column instead.'))
    const items = (await folders()).purchase.customField!.items!
    const fewer = { ...items, recordDef: items.recordDef!.slice(1) }
    expect((await write({ [`${place}.purchase.customField.items`]: fewer })).body.message).toContain(
      'came with the folder. Hide the column instead.',
    )
  })

  it('where nothing goes that a rule needs', async () => {
    await writeField('zone', { label: 'Zone' }, 'create')
    await writeTxn('reschedule', { label: 'Reschedule', actions: 'zone = "North"' }, 'txnCreate')
    expect(await remove('visits.customField.zone')).toMatchObject(refused('"Zone" is needed by "Reschedule" in Visits.'))
    await remove('visits.txn.reschedule')
    expect(await remove('visits.customField.zone')).toMatchObject(done)
    expect(await remove('visits.txn.edit')).toMatchObject(refused('"Edit" belongs to every folder. Change who may run it instead.'))
    for (const id of ['edit', 'print']) expect(await writeTxn(id, {}, 'txnCreate')).toMatchObject(refused(`"${id}" already exists.`))
  })

  it('where a field stays as long as a saved filter asks for it or a report shows it', async () => {
    await writeField('zone', { label: 'Zone', type: 'select', datasource: 'results', includeInFilters: true }, 'create')
    const filter = `resources.filter.${boss.businessId}.good`
    const report = `resources.report.${boss.businessId}.zones`
    await write({ [filter]: { title: 'Good ones', doctypeId: 'visits', attributes: { customFields: { zone: 'good' } } } })
    expect(await writeField('zone', { type: 'select', datasource: 'results', allowMultiple: true })).toMatchObject(done)
    const needed = refused('"zone" is needed by "Good ones" in Visits.')
    expect(await writeField('zone', { type: 'select', datasource: 'results', allowMultiple: true, includeInFilters: false })).toMatchObject(
      needed,
    )
    expect(await remove('visits.customField.zone')).toMatchObject(needed)
    await post('delete', { path: filter, scope: 'business' })
    await write({ [report]: { title: 'Zones', dataSource: 'visits', projections: { cols: [{ header: 'Zone', expr: 'zone' }] } } })
    expect(await remove('visits.customField.zone')).toMatchObject(refused('"zone" is needed by "Zones" in Reports.'))
    await post('delete', { path: report, scope: 'business' })
    expect(await remove('visits.customField.zone')).toMatchObject(done)
  })

  it('where a field may be called as the title of a saved filter', async () => {
    await writeField('title', { label: 'Title', includeInFilters: true }, 'create')
    await keep({ title: 'Dr' }, {})
    expect(await boss.list('visits', { title: 'New ones' })).toHaveLength(2)
    expect(await boss.list('visits', { attributes: { customFields: { title: 'dr' } } })).toHaveLength(1)
  })

  it('where rules name only what there is', async () => {
    await writeField('zone', { validExpr: 'zone != "x"' }, 'create')
    expect(await writeField('note', { visibleExpr: 'zon == "North"' }, 'create')).toMatchObject(refused('There is no "zon" in Visits.'))
    expect(await writeTxn('edit', { permissions: 'env.employee.group contains "admin"' })).toMatchObject(
      refused('There is no "env.employee.group".'),
    )
    const column = { id: 'rate', type: 'number', visibleExpr: 'qty > 1 and zone == "North"' }
    expect(
      await writeField('lines', {
        type: 'recordset',
        recordDef: [
          { id: 'qty', label: 'q', type: 'number' },
          { ...column, label: 'r' },
        ],
      }),
    ).toMatchObject(done)
    const link = { type: 'link', dest: 'leaves', txnId: 'create', inputs: 'leaveType = zone' }
    expect(await writeField('toLeaves', link)).toMatchObject(done)
    expect((await boss.list('visits')).length).toBe(0)
  })

  it('where no rule writes, and every word of it means something', async () => {
    const twoSigns = refused('One "=" writes a value. Write "==" to compare.')
    const state = { label: 'State', type: 'select', datasource: 'results' }
    await writeField('state', state, 'create')
    for (const key of ['visibleExpr', 'readonlyExpr', 'validExpr'])
      expect(await writeField('state', { ...state, [key]: 'state = "good"' })).toMatchObject(twoSigns)
    for (const key of ['conditions', 'permissions'])
      expect(await writeTxn('judge', { [key]: 'admin = true' }, 'txnCreate')).toMatchObject(twoSigns)
    const source = (filters: string) =>
      write({ [`resources.datasource.${boss.businessId}.judged`]: { id: 'judged', doctypeId: 'visits', filters } })
    expect(await source('state = "good"')).toMatchObject(twoSigns)
    expect(await source('state == "good" and id != {id}')).toMatchObject(done)
    expect(await writeTxn('judge', { actions: 'stat = "good"' }, 'txnCreate')).toMatchObject(refused('There is no "stat" in Visits.'))
    expect(await writeTxn('judge', { actions: 'state = "god"' }, 'txnCreate')).toMatchObject(refused('"State" has no option "god".'))
    expect(await writeTxn('judge', { actions: 'state = "good"' }, 'txnCreate')).toMatchObject(done)
    expect(await writeField('no', { type: 'number', aggExpr: 'reduce(visitsList, [sum, row], sum + row.no, 0)' }, 'create')).toMatchObject(
      done,
    )
  })

  it('where a rule that was stored with one "=" compares, for everybody and in every list', async () => {
    await writeField('state', { type: 'select', datasource: 'results' }, 'create')
    const step = (id: string, keys: object) => ({ [id]: { id, label: id, permissions: 'true', actions: 'state = "good"', ...keys } })
    const txn = {
      ...step('take', { conditions: 'state = "good"' }),
      ...step('judge', { conditions: 'state == "good"' }),
      ...step('free', { permissions: 'admin = true' }),
      ...step('view', { permissions: 'state = "good"' }),
    }
    await configure(test, boss.businessId, { folders: { visits: { ...(await folders()).visits, txn } } })
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    const [bad, good] = await keep({ state: 'bad' }, { state: 'good' })
    const run = async (txnId: string, id: number) =>
      (await ravi.post('/txn/apply', { doctypeId: 'visits', txnId, id, userInput: {} })).status
    expect([await run('take', bad), await run('judge', bad), await run('free', bad), await run('take', good)]).toEqual([403, 403, 403, 200])
    for (const filters of [{}, { brixel: 'state = "good"' }]) expect(await ravi.list('visits', filters)).toMatchObject([{ id: good }])
  })

  it('where options that are taken out keep their labels', async () => {
    const source = `resources.datasource.${boss.businessId}`
    await writeField('result', { type: 'select', datasource: 'results', textField: 'label' }, 'create')
    await keep({ result: 'bad' })
    const good = { id: 'results', data: [{ id: 'good', label: 'Good' }] }
    expect(await write({ [`${source}.results`]: good })).toMatchObject(done)
    expect(await boss.list('visits')).toMatchObject([{ attributes: { customFields: { result: { id: 'bad', label: 'Bad' } } } }])
    const config = { dataSource: 'visits', projections: { cols: [{ header: 'Result', expr: 'result' }] } }
    expect((await boss.post('/reports/view', { config })).body).toMatchObject([{ Result: 'Bad' }])
    const { leaveStatus, results } = (await settings()).resources.datasource[boss.businessId]
    expect(results).toEqual({ ...good, label: 'Results', retired: [{ id: 'bad', label: 'Bad' }] })
    const withoutApproved = leaveStatus.data.filter(({ id }: { id: string }) => id !== 'approved')
    expect((await write({ [`${source}.leaveStatus`]: { ...leaveStatus, data: withoutApproved } })).body.message).toMatch(
      /^"approved" is needed by "Approve" in Leaves\.$/i,
    )
  })

  it('and moves entries without touching their rules', async () => {
    await writeField('zone', { visibleExpr: 'true' }, 'create')
    const order = (path: string, at: unknown) => write({ [`${place}.${path}.displayOrder`]: at }, 'instanceEdit')
    expect(await order('visits.customField.zone', 3)).toMatchObject(done)
    expect(await order('visits.txn.print', 2)).toMatchObject(done)
    expect(await order('attendancesheets.customField.month', 1)).toMatchObject(done)
    const { customField, txn } = (await folders()).visits
    expect(customField!.zone).toMatchObject({ visibleExpr: 'true', displayOrder: 3 })
    expect(txn!.print).toEqual({ id: 'print', displayOrder: 2 })
    expect((await order('visits.customField.gone', 1)).status).toBe(422)
    expect((await order('visits.txn.edit', 'first')).status).toBe(400)
    // A guard still cannot do more than before.
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['guards'])
    const [id] = await keep({ zone: 'x' })
    expect((await ravi.post('/txn/apply', { doctypeId: 'visits', txnId: 'edit', id, userInput: {} })).status).toBe(403)
  })

  it('and switches a folder on together with its module', async () => {
    const isOn = async () => (await settings()).folders.folderContainer[boss.businessId].channelAutomation.enabled
    await write({ [`${place}.orders.enabled`]: true })
    expect(await isOn()).toBe(true)
    await write({ [`${place}.orders.enabled`]: false })
    expect(await isOn()).toBe(false)
  })

  it('and counts from the number that was given last', async () => {
    const sequence = (value: unknown, last?: number, label = 'Visit No') =>
      write({ [`resources.sequence.${boss.businessId}.visitNo`]: { id: 'visitNo', label, value, last } })
    await sequence(0)
    await writeField('no', { type: 'number' }, 'create')
    await writeTxn('create', { label: 'Create', permissions: 'true', actions: 'no = seq.nextval("visitNo")' })
    const next = async () =>
      (await boss.post('/txn/apply', { doctypeId: 'visits', txnId: 'create', userInput: {} })).body[0].attributes.customFields.no
    const last = async () => (await boss.post('/settings/numbers', {})).body.visitNo
    expect([await next(), await next(), await next(), await last()]).toEqual([1, 2, 3, 3])
    await sequence(3, 3, 'Number')
    expect(await next()).toBe(4)
    await sequence(0, 4)
    expect([await last(), await next()]).toEqual([0, 1])
    await sequence(500, 1)
    expect(await next()).toBe(501)
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['team'])
    expect((await ravi.post('/settings/numbers', {})).status).toBe(403)
  })
})
