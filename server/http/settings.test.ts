/*
 * Sends settings transactions to a test server over its routes and checks the answer, then what is
 * stored, once per engine in `testEngines`. Edits travel as a map from a dotted path to a new
 * value. What became of them is read back from the settings tree, from lists and notifications, or
 * straight from the database. The tests of one engine share a server and its database, so each
 * test signs up firms under names of its own. Within a test the steps build on one another, and
 * moving one changes what the later ones find.
 */
import type { BusinessSettings, FolderRow } from 'core/lib/vyx-doctypes'
import { testEngines } from 'server/db/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

/**
 * A string is taken as the source of a regular expression and looked for anywhere in the message.
 * A part of the sentence is enough, and a full stop in it matches any character.
 */
const refused = (status: number, text: string | RegExp) => ({ status, body: { message: expect.stringMatching(text) } })

describe.each(testEngines)('settings on %s', (engine) => {
  let test: TestServer
  beforeAll(async () => {
    // Opened once for all tests of an engine, so rows that one test leaves behind are still there
    // for the next.
    test = await openTestServer({}, engine)
  })
  // When `beforeAll` fails, `test` is still undefined. Without the question mark a second error
  // would then come on top of the real one.
  afterAll(() => test?.close())

  type Boss = Awaited<ReturnType<TestServer['signUp']>>

  // With "edit" an entry that does not exist yet is stored as well. With "create" an entry that is
  // already there is refused with 422.
  const write = (client: TestClient, edits: object, txnId = 'edit') =>
    client.post('/settings/applyTransaction', { txnId, userInput: { edits, scope: 'business' } })
  // A deletion names a single path, where an edit brings a map of paths and values.
  const remove = (client: TestClient, path: string) =>
    client.post('/settings/applyTransaction', { txnId: 'delete', userInput: { path, scope: 'business' } })
  // The tree as this client may see it. Below each kind it is keyed by business id, so folders
  // that another firm shares stand beside the client's own.
  const treeOf = async (client: TestClient): Promise<BusinessSettings> =>
    (await client.post('/shells/business-env-list', {})).body.result[0].bsettings
  // `businessId` is the owner of the folder and need not be the client's firm. Undefined comes
  // back when the client sees no such folder, or none of that owner.
  const folderOf = async (client: TestClient, businessId: number, id: string) =>
    ((await treeOf(client)).folders.folder[businessId] as Record<string, FolderRow>)?.[id]

  /** What the folder editor posts for "New Folder". */
  async function makeFolder(boss: Boss, id: string, change: FolderRow = {}) {
    const blank = await folderOf(boss, boss.businessId, 'blank')
    // `change` is spread last, so a test can override what comes from Blank, even the
    // `templateId`.
    const row = { ...blank, id, label: id, canDisable: true, canShare: true, ...change }
    return write(boss, { [`folders.folder.${boss.businessId}.${id}`]: row }, 'create')
  }

  it('makes a folder from Blank, where two administrators work at the same time', async () => {
    const boss = await test.signUp('folders')
    const place = `folders.folder.${boss.businessId}.visits`
    const made = await makeFolder(boss, 'visits')
    expect(made).toMatchObject({ status: 200, body: { id: boss.businessId } })
    // `makeFolder` sets neither `templateId` nor `enabled` itself, so these two show what a folder
    // made from Blank ends up with.
    expect(made.body.bsettings.folders.folder[boss.businessId].visits).toMatchObject({
      label: 'visits',
      templateId: 'tracking',
      enabled: true,
    })
    expect(await makeFolder(boss, 'visits')).toMatchObject(refused(422, 'already exists'))
    // No step here has made "media". A new firm already has it, and its id is as taken as that of
    // "visits".
    expect(await makeFolder(boss, 'media')).toMatchObject(refused(422, 'already exists'))
    expect(await makeFolder(boss, 'payslipsOld')).toMatchObject(refused(422, 'cannot begin'))
    expect(await makeFolder(boss, 'people', { templateId: 'users' })).toMatchObject(refused(422, 'this kind'))

    // Read before the two writes below, so this row knows nothing of the field "gate", as with an
    // editor that was opened earlier.
    const asOpened = await folderOf(boss, boss.businessId, 'visits')
    const field = { id: 'gate', label: 'Gate', type: 'text', displayOrder: 1 }
    // Both requests are under way at once and either may be handled first. The expectations below
    // have to hold in both orders.
    const [added, renamed] = await Promise.all([
      write(boss, { [`${place}.customField.gate`]: field }, 'create'),
      write(boss, { [place]: { ...asOpened, label: 'Gate Visits', templateId: 'users', txn: {} } }),
    ])
    expect([added.status, renamed.status]).toEqual([200, 200])
    const row = await folderOf(boss, boss.businessId, 'visits')
    // The posted row had no "gate", an empty `txn` and another `templateId`. Only its label got
    // through: a whole row does not wipe out fields and transactions that it leaves out, nor
    // change the kind of folder.
    expect(row).toMatchObject({ label: 'Gate Visits', templateId: 'tracking', customField: { gate: { label: 'Gate' } }, txn: asOpened.txn })
    expect(await write(boss, { [`${place}.customField.gate`]: field }, 'create')).toMatchObject(refused(422, '"gate" already exists'))

    // The quote is opened and never closed, so the rule ends in the middle of a text.
    const broken = { id: 'view', label: 'View', permissions: 'gate == "' }
    expect(await write(boss, { [`${place}.txn.view`]: broken })).toMatchObject(refused(422, 'permissions cannot be read'))
    // 50,000 letters and the 10 characters around them make 50,010, just over the limit. The rule
    // is well formed otherwise, so its length alone is the reason for the refusal.
    const long = `gate == "${'x'.repeat(50_000)}"`
    // Four places that hold a rule: a transaction, a field, the folder itself and a source of
    // options. The limit has to apply in each.
    for (const edit of [
      { [`${place}.txn.view`]: { ...broken, permissions: long } },
      { [`${place}.customField.gate`]: { ...field, visibleExpr: long } },
      { [place]: { ...row, constraints: long } },
      { [`resources.datasource.${boss.businessId}.visits`]: { id: 'visits', doctypeId: 'visits', filters: long } },
    ])
      expect(await write(boss, edit)).toMatchObject(refused(422, 'A rule may have up to 50,000 letters.'))
    // A missing bracket, a bare name where a quoted one belongs, and a quoted condition that is
    // itself malformed. The last shows that texts inside a rule are read too.
    for (const constraints of ['cons.unique("gate"', 'cons.unique(gate)', 'seq.nextval("gate", "gate = = 1")']) {
      expect(await write(boss, { [place]: { ...row, constraints } })).toMatchObject(refused(422, /could not be opened/))
    }
    expect(await write(boss, { [place]: { ...row, rowTemplate: '<b>{{ row.name | nofilter }}</b>' } })).toMatchObject(
      refused(422, 'filter'),
    )
    // After all these refusals the folder can still be listed, so none of the broken rules was
    // stored.
    expect((await boss.post('/txn/list', { filters: { doctypeId: 'visits' } })).body).toEqual({ result: [], rowCount: 0 })
  })

  it('takes a new entry again whose answer was lost, under its number only', async () => {
    const boss = await test.signUp('lost-answers')
    const id = boss.businessId
    const blank = await folderOf(boss, id, 'blank')
    // One entry of each kind that can be created: a folder, a field, a source of options and a
    // sequence of numbers.
    const entries = {
      [`folders.folder.${id}.visits`]: { ...blank, id: 'visits', label: 'Visits' },
      [`folders.folder.${id}.leaves.customField.gate`]: { id: 'gate', label: 'Gate', type: 'text' },
      [`resources.datasource.${id}.gates`]: { id: 'gates', data: [{ id: 'north', label: 'North' }] },
      [`resources.sequence.${id}.passes`]: { id: 'passes', value: 7 },
    }
    // The index, 0 to 3, serves as the request number, so each path has its own. Adding 100 gives
    // a number that has not been used.
    for (const [index, [path, entry]] of Object.entries(entries).entries()) {
      const add = async (reqId: number, value: object = entry) =>
        (await boss.post('/settings/applyTransaction', { txnId: 'create', userInput: { edits: { [path]: value } }, reqId })).status
      // The calls run in the order written. The same number passes three times, even with a
      // changed label, and a new number meets the existing entry and gets 422.
      expect([await add(index), await add(index), await add(index, { ...entry, label: 'Later' }), await add(100 + index)], path).toEqual([
        ...[200, 200, 200, 422],
      ])
    }
    // "Later" came with the third call, so a repeat under the same number stores what it brings
    // and does not merely return the first answer.
    expect((await treeOf(boss)).resources.sequence[id]).toMatchObject({ passes: { label: 'Later', value: 7 } })
  })

  it('keeps the functions that a transaction was written with', async () => {
    const boss = await test.signUp('functions')
    const place = `folders.folder.${boss.businessId}.leaves.txn`
    const stored = (await folderOf(boss, boss.businessId, 'leaves')).txn!.create
    // Takes the stored transaction and changes its label, which is allowed, together with its
    // handler, which is not.
    const posted = { ...stored, label: 'Apply', txnServerHandler: 'vyx_businesses_txn_cleanup', system: true }
    await write(boss, { [`${place}.create`]: posted, [`${place}.note`]: { id: 'note', label: 'Note', txnPostHandler: 'drop_all' } })
    const { txn } = await folderOf(boss, boss.businessId, 'leaves')
    // The edit is not refused for the foreign handler. The label is taken over and the stored
    // function stays.
    expect(txn!.create).toMatchObject({ label: 'Apply', txnServerHandler: stored.txnServerHandler })
    // A transaction that is new has no stored functions to keep, so both handlers end up null
    // whatever was posted.
    expect(txn!.note).toMatchObject({ label: 'Note', txnServerHandler: null, txnPostHandler: null })
    await remove(boss, `${place}.note`)
    expect((await folderOf(boss, boss.businessId, 'leaves')).txn).not.toHaveProperty('note')
  })

  it('stores all edits or none', async () => {
    const boss = await test.signUp('all-or-none')
    // The id stands in brackets here and between dots elsewhere. Both spellings lead to the same
    // place.
    const place = `folders.folder[${boss.businessId}]`
    const before = await treeOf(boss)
    // The edit of "leaves" is valid alone, as the last write of this test proves. Only "employees"
    // is refused, so an unchanged tree means that the valid edit was dropped with it.
    const answer = await write(boss, { [`${place}.leaves.enabled`]: false, [`${place}.employees.enabled`]: false })
    expect(answer).toMatchObject(refused(422, 'Employees'))
    expect(await treeOf(boss)).toEqual(before)
    expect((await write(boss, { [`${place}.leaves.enabled`]: false })).status).toBe(200)
    expect((await folderOf(boss, boss.businessId, 'leaves')).enabled).toBe(false)
  })

  it('lets everybody keep filters and settings of his own, and nothing else', async () => {
    const boss = await test.signUp('colleagues')
    const id = boss.businessId
    const ravi = await joinAs(test, id, 'ravi', ['team'])
    // Taken before Ravi's filter is made. The comparison further down therefore also proves that
    // deleting the filter leaves nothing behind.
    const before = await treeOf(boss)
    const filter = { title: 'Mine', doctypeId: 'leaves' }
    expect((await write(ravi, { [`resources.filter.${id}.mine`]: filter }, 'create')).status).toBe(200)
    // Read as the boss: a filter made by a colleague lies in the tree of the business, not in
    // Ravi's own settings.
    expect((await treeOf(boss)).resources.filter[id]).toMatchObject({ mine: filter })
    expect((await remove(ravi, `resources.filter.${id}.mine`)).status).toBe(200)

    const order = { displayOrder: { leaves: 1 }, scope: 'business', application: 'folders', settingType: 'folder' }
    // Awaited one by one, so they run in this order. They cover edits, a deletion, the order of
    // folders and taking up another firm's folder.
    const answers = [
      await write(ravi, { [`folders.folder.${id}.leaves.enabled`]: false }),
      await write(ravi, { [`folders.folder.${id}.leaves.txn.create`]: { id: 'create', label: 'Create', permissions: 'true' } }),
      await write(ravi, { [`resources.report.${id}.mine`]: {} }),
      await remove(ravi, `resources.report.${id}.employees`),
      await ravi.post('/settings/applyTransaction', { txnId: 'applyDisplayOrder', userInput: order }),
      await ravi.post('/settings/applyTransaction', { txnId: 'subscribeFolder', userInput: { offer: 'x' } }),
    ]
    expect(answers.map(({ status }) => status)).toEqual(Array(6).fill(403))
    // The first path is the one that was refused above. As a user setting it is accepted, because
    // it changes the folder for Ravi alone.
    await ravi.post('/settings/applyTransaction', {
      txnId: 'editUserSetting',
      userInput: { edits: { [`folders.folder.${id}.leaves.enabled`]: false, 'leaves.customFilter.mine': filter } },
    })
    expect(await treeOf(boss)).toEqual(before)
    const [{ usettings }] = (await ravi.post('/shells/list', {})).body.result
    // `toEqual` allows no further keys, so the six refused attempts have left nothing in his own
    // settings either.
    expect(usettings).toEqual({ folders: { folder: { [id]: { leaves: { enabled: false } } } }, leaves: { customFilter: { mine: filter } } })

    // The very input that gave Ravi a 403, so the refusal was about the person and not about the
    // data.
    expect((await boss.post('/settings/applyTransaction', { txnId: 'applyDisplayOrder', userInput: order })).status).toBe(200)
    expect((await folderOf(boss, id, 'leaves')).displayOrder).toBe(1)
  })

  it('has room for views and own settings, and not for endless ones that all others would load', async () => {
    const boss = await test.signUp('endless')
    const ravi = await joinAs(test, boss.businessId, 'ravi', ['guards'])
    // One text of 600,000 letters fits and two, 1,200,000 together, do not.
    const endless = 'a'.repeat(600_000)
    // The first part is put behind "edit" and "delete": "UserSetting" gives "editUserSetting", and
    // the empty one leaves the plain transaction for the business.
    const places: [txnId: string, path: string][] = [
      ['UserSetting', 'notes'],
      ['', `resources.filter.${boss.businessId}.notes`],
    ]
    for (const [kind, path] of places) {
      const post = (txnId: string, userInput: object) => ravi.post('/settings/applyTransaction', { txnId: txnId + kind, userInput })
      const add = async (number: number) => (await post('edit', { edits: { [path + number]: { title: endless } } })).status
      // The second entry is refused while the first is there and accepted once that is deleted, so
      // what counts is the present total and not what was ever sent.
      expect([await add(1), await add(2), (await post('delete', { path: `${path}1` })).status, await add(2)]).toEqual([200, 422, 200, 200])
    }
  })

  it('lets a firm go on that had more views before there was a limit', async () => {
    const boss = await test.signUp('many-views')
    const place = `resources.filter.${boss.businessId}`
    await write(boss, { [`${place}.old`]: { title: 'Old' }, [`${place}.other`]: { title: 'Other' } })
    // Written with SQL because the transaction itself would refuse a view of 1,100,000 letters.
    await test.system.db.rows(
      `update applications.settings set value = json_build_object('title', repeat('a', 1100000)) where owner_business_id = $1 and entry_id = 'old'`,
      [boss.businessId],
    )
    // The SQL above leaves the version of the settings as it was. This moves it on, as a change
    // through the server would.
    await test.system.db.rows(`update directory.businesses set settings_version = nextval('applications.ids') where id = $1`, [
      boss.businessId,
    ])
    const status = async (edits: object) => (await write(boss, edits)).status
    expect(await status({ [`folders.folder.${boss.businessId}.leaves`]: { label: 'Days off, with a longer name' } })).toBe(200)
    // "Less" has one letter fewer than "Other". The total shrinks, so the edit passes although the
    // firm is still over the limit.
    expect(await status({ [`${place}.other`]: { title: 'Less' } })).toBe(200)
    // 16 letters in place of 4 make the total grow, which is refused while the firm is over the
    // limit.
    expect(await status({ [`${place}.other`]: { title: 'More than before' } })).toBe(422)
    // 1,050,000 letters replace 1,100,000, so even a huge view may be saved if it is smaller than
    // before.
    expect(await status({ [`${place}.old`]: { title: 'a'.repeat(1_050_000) } })).toBe(200)
  })

  it('refuses places that are no settings of the business', async () => {
    const [boss, stranger] = [await test.signUp('first-firm'), await test.signUp('second-firm')]
    const { businessId: id } = boss
    // The first two places belong to the other firm and give 403. The others lie in the caller's
    // own firm or nowhere, and fail for the place itself.
    const cases: [string, number][] = [
      [`folders.folder.${id}.leaves.enabled`, 403],
      [`resources.filter.${id}.mine`, 403],
      [`folders.folderContainer.${stranger.businessId}.erp.enabled`, 422],
      [`folders.folder.${stranger.businessId}.leaves.customField.__proto__`, 422],
      [`folders.folder.${stranger.businessId}.__proto__.enabled`, 400],
      [`folders.folder.${stranger.businessId}.leaves.templateId`, 422],
      [`resources.filter.${stranger.businessId}.2nd`, 422],
      ['', 400],
    ]
    // The path is compared along with the status so that a failure shows which case it was.
    for (const [path, status] of cases) expect([path, (await write(stranger, { [path]: {} })).status]).toEqual([path, status])
    expect((await stranger.post('/shells/business-env-list', { filters: { ownerBusinessId: id } })).body).toEqual({
      result: [],
      rowCount: 0,
    })
  })

  it('gives options and numbers a life beside their folders', async () => {
    const boss = await test.signUp('resources')
    const id = boss.businessId
    // Reads the counter in its own table, since the value in the settings tree need not be the one
    // that is counting. Undefined when there is no such row.
    const running = async (sequence: string) =>
      (
        await test.system.db.rows<{ value: number }>('select value from applications.sequences where owner_business_id = $1 and id = $2', [
          id,
          sequence,
        ])
      )[0]?.value
    const [sequence] = Object.keys((await treeOf(boss)).resources.sequence[id] as object)
    const place = `resources.sequence.${id}`
    // Stands for 41 numbers handed out since the settings were opened.
    await test.system.db.rows('update applications.sequences set value = 41 where owner_business_id = $1 and id = $2', [id, sequence])
    // An editor sends back the old start value with a new label. The 0 must not set the counter
    // back, or numbers would be given out twice.
    await write(boss, { [`${place}.${sequence}`]: { id: sequence, label: 'Numbers', value: 0 } })
    expect(await running(sequence)).toBe(41)
    // 100 lies ahead of 41, so this time the counter follows.
    await write(boss, { [`${place}.${sequence}`]: { id: sequence, label: 'Numbers', value: 100 } })
    expect(await running(sequence)).toBe(100)
    await write(boss, { [`${place}.gatePass`]: { id: 'gatePass', value: 7 } }, 'create')
    expect(await running('gatePass')).toBe(7)
    expect((await remove(boss, `${place}.gatePass`)).status).toBe(200)

    const source = `resources.datasource.${id}`
    expect(await remove(boss, `${source}.leaveType`)).toMatchObject(refused(422, 'used in the folder "Leaves"'))
    const gates = { id: 'gates', data: [{ id: 'north', label: 'North' }] }
    // No label was posted. The stored source gets "Gates" from its id.
    expect((await write(boss, { [`${source}.gates`]: gates }, 'create')).body.bsettings.resources.datasource[id].gates).toEqual({
      ...gates,
      label: 'Gates',
    })
    expect(await write(boss, { [`${source}.sites`]: { id: 'sites', doctypeId: 'nowhere' } })).toMatchObject(
      refused(422, 'no folder "nowhere"'),
    )
    // "partners" exists, unlike "nowhere" above, so the check gets as far as the filter, which
    // breaks off after its operator.
    expect(await write(boss, { [`${source}.sites`]: { id: 'sites', doctypeId: 'partners', filters: 'name ==' } })).toMatchObject(
      refused(422, 'filter cannot be read. Its end is missing.'),
    )
  })

  it('lets a rule of uniqueness in only where the records keep it', async () => {
    const boss = await test.signUp('uniqueness')
    await makeFolder(boss, 'passes')
    const place = `folders.folder.${boss.businessId}.passes`
    await write(boss, { [`${place}.customField.passNo`]: { id: 'passNo', label: 'Pass No', type: 'text' } })
    const numbered = (...numbers: string[]) => numbers.map((passNo) => ({ customFields: { passNo } }))
    // Three records, of which the first two share "A1". `double` is the id of the second one.
    const [, double] = await store(test, boss.businessId, 'passes', numbered('A1', 'A1', 'A2'))
    const row = { ...(await folderOf(boss, boss.businessId, 'passes')), constraints: 'cons.unique("passNo")' }
    expect(await write(boss, { [place]: row })).toMatchObject(refused(422, 'Several records have A1'))
    // The refused rule is not kept, so the folder never claims a uniqueness that its records
    // break.
    expect((await folderOf(boss, boss.businessId, 'passes')).constraints).toBeUndefined()
    await test.system.db.rows('delete from applications.docs where id = $1', [double])
    expect((await write(boss, { [place]: row })).status).toBe(200)
    // The records are older than the rule, so storing it must have entered their values. The query
    // is not narrowed to a firm: another test that puts such a rule on a folder "passes" would
    // disturb it.
    const keys = await test.system.db.rows("select value from applications.unique_values where doctype_id = 'passes' order by value")
    expect(keys).toEqual([{ value: 'A1' }, { value: 'A2' }])
  })

  it('keeps the profile as a record of partners, and views that can be shown', async () => {
    const boss = await test.signUp('profiles')
    const id = boss.businessId
    // `payrollDays` comes as text and is stored as the number 26. `bxhandle` keeps the value from
    // the sign-up, and keys that a profile does not have are dropped.
    const profile = { name: 'Profiles', state: 'Goa', payrollDays: '26', bxhandle: 'other', panNo: '', unknown: 1, __proto: {} }
    const { body } = await write(boss, { [`resources.profile.${id}.profile`]: profile })
    expect(body.bsettings.resources.profile[id].profile).toMatchObject({ name: 'Profiles', payrollDays: 26, bxhandle: 'profiles' })
    expect(Object.keys(body.bsettings.resources.profile[id].profile)).not.toContain('unknown')
    const view = (brixel: string) => write(boss, { [`resources.filter.${id}.mine`]: { title: 'Mine', doctypeId: 'leaves', brixel } })
    expect(await view('leaveStatus.id ==')).toMatchObject(refused(422, 'condition cannot be used'))
    expect((await view('leaveStatus.id == "created"')).status).toBe(200)
    const { result } = (await boss.post('/folders/list', {})).body
    expect(result.find((row: FolderRow) => row.id === 'leaves')).toMatchObject({ label: 'Leaves', rowCount: result.length })
  })

  it('keeps the site that another administrator has added to the profile meanwhile', async () => {
    const boss = await test.signUp('two-desks')
    const place = `resources.profile.${boss.businessId}.profile`
    const sites = (codes: string[]) => codes.map((locationCode) => ({ locationCode, city: 'Pune' }))
    // `opened` is the list as the administrator's page had loaded it. It goes along as `before`,
    // so that the server can tell his own changes from those of others. Left out, nothing is sent
    // for it.
    const save = async (codes: string[], opened?: string[]) => {
      const before = opened && { attributes: { customFields: { locationItems: sites(opened) } } }
      const { status, body } = await write(boss, { [place]: { locationItems: sites(codes), before } })
      return status === 200 ? body.bsettings.resources.profile[boss.businessId].profile.locationItems : body.message
    }
    await save(['Gate'])
    expect(await save(['Gate', 'Yard'], ['Gate'])).toEqual(sites(['Gate', 'Yard']))
    const both = sites(['Gate', 'Yard', 'Dock'])
    // He opened Gate and sends Gate and Dock, so his change is Dock alone. Yard, stored meanwhile,
    // is kept, which gives Gate, Yard, Dock.
    expect(await save(['Gate', 'Dock'], ['Gate'])).toEqual(both)
    // Emptying a list that others have added to is not merged but refused, and `save` then returns
    // the message.
    expect(await save([], ['Gate'])).toMatch('Somebody else has changed "Locations" meanwhile.')
    // What he sends equals what he opened, so he has changed nothing and all three sites stay.
    expect(await save(['Gate'], ['Gate'])).toEqual(both)
  })

  it('knows who refers to whom after each change of fields', async () => {
    const boss = await test.signUp('references')
    await makeFolder(boss, 'gates')
    const field = { id: 'siteId', label: 'Site', type: 'docpicker', datasource: 'suppliers' }
    await write(boss, { [`folders.folder.${boss.businessId}.gates.customField.siteId`]: field }, 'create')
    const reference = { type: 'docpicker', path: 'attributes.customFields.siteId' }
    // The field names the source "suppliers", and the reference is resolved to the folder behind
    // it, "partners".
    expect((await folderOf(boss, boss.businessId, 'gates')).referencePaths).toEqual([{ ...reference, doctypeId: 'partners' }])
    // The same link seen from the other end: "partners" lists "gates" although only "gates" was
    // edited.
    expect((await folderOf(boss, boss.businessId, 'partners')).referencedBy).toContainEqual({ ...reference, doctypeId: 'gates' })
  })

  it('tells a firm of a hundred changes a day, whoever calls it his partner', async () => {
    const [owner, stranger] = [await test.signUp('loud-firm'), await test.signUp('quiet-firm')]
    await store(test, owner.businessId, 'partners', [{ name: 'Quiet', customFields: { bxhandle: 'quiet-firm', groups: ['customers'] } }])
    const share = (sharedGroups: string[] | null) =>
      write(owner, { [`folders.folder.${owner.businessId}.products.txn`]: { list: { sharedGroups } } })
    // 50 rounds of sharing and taking back are 100 changes, which uses up the day. The next one
    // gets 429.
    for (let change = 0; change < 50; change++) {
      await share(['customers'])
      await share(null)
    }
    expect(await share(['customers'])).toMatchObject(refused(429, 'Please go on tomorrow.'))
    // 100 and not 101: the refused change has told nobody.
    expect((await stranger.post('/notifications/list', {})).body.rowCount).toBe(100)
  })

  it('tells a partner what he gets and loses with his groups, and asks nobody what a colleague has answered', async () => {
    const [owner, partner] = [await test.signUp('regrouping-firm'), await test.signUp('regrouped-firm')]
    const colleague = await joinAs(test, partner.businessId, 'second', ['admin'])
    const news = async (client: TestClient) =>
      (await client.post('/notifications/list', {})).body.result.map(({ type, attributes }: any) => [
        type,
        attributes.folderValue.label,
        attributes.allowUserAction,
      ])
    // Shared before any partner is on record, so the news can only come from the record created
    // next.
    await write(owner, { [`folders.folder.${owner.businessId}.holidays.txn`]: { list: { sharedGroups: ['customers'] } } })
    const [{ id }] = await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'regrouped-firm', groups: ['customers'] })
    expect(await news(colleague)).toEqual([['publishFolder', 'Business Holidays', true]])
    const [{ attributes }] = (await partner.post('/notifications/list', {})).body.result
    await partner.post('/settings/applyTransaction', { txnId: 'subscribeFolder', userInput: attributes })
    // The partner's answer counts for the whole firm, so the colleague is no longer asked.
    expect(await news(colleague)).toEqual([['publishFolder', 'Business Holidays', false]])

    // Switching the folder off and on again counts as losing and getting it, without a change to
    // the groups.
    for (const isOn of [false, true]) await write(owner, { [`folders.folder.${owner.businessId}.holidays.enabled`]: isOn })
    await owner.apply('partners', 'edit', id, { groups: ['suppliers'], city: 'Pune' })
    await owner.apply('partners', 'edit', id, { city: 'Goa' })
    await owner.apply('partners', 'edit', id, { groups: ['customers'] })
    // A second record for the same firm, in a group that gets nothing. Neither creating nor
    // deleting it brings any news.
    const [again] = await owner.apply('partners', 'create', null, { name: 'Same', bxhandle: 'regrouped-firm', groups: ['suppliers'] })
    await owner.apply('partners', 'delete', id)
    await owner.apply('partners', 'delete', again.id)
    const [taken, lost] = [
      ['publishFolder', 'Business Holidays', false],
      ['unPublishFolder', 'Business Holidays', true],
    ]
    // Newest first. From the oldest: shared, switched off, switched on, moved to suppliers, back
    // to customers, record deleted. The edit of the city adds nothing. Offers after the first ask
    // for no answer, since the firm has already taken the folder.
    expect(await news(partner)).toEqual([lost, taken, lost, taken, lost, taken])
  })

  it('shares a folder with a group of partners, for as long as the owner wants', async () => {
    const [owner, partner, stranger] = [
      await test.signUp('owner-firm'),
      await test.signUp('partner-firm'),
      await test.signUp('stranger-firm'),
    ]
    const { businessId: id } = owner
    // "Partner-Firm" finds the firm that signed up as "partner-firm", so capitals do not matter in
    // a handle.
    const [partnerRecord] = await store(test, id, 'partners', [
      { name: 'Partner', customFields: { bxhandle: 'Partner-Firm', groups: ['customers'] } },
      { name: 'Stranger', customFields: { bxhandle: 'stranger-firm', groups: ['vendors'] } },
    ])
    // The constraint is there to be looked for later in what the partner receives.
    await makeFolder(owner, 'jobs', { constraints: 'true' })
    await store(test, id, 'jobs', [{ name: 'Night shift' }])
    const share = (sharedGroups: string[] | null) =>
      write(owner, { [`folders.folder.${id}.jobs.txn`]: { view: { sharedGroups, label: 'x' }, list: { sharedGroups }, nonsense: {} } })
    const news = async (client: TestClient, type: string) => (await client.post('/notifications/list', { filters: { type } })).body.result
    const take = (client: TestClient, userInput: object) =>
      client.post('/settings/applyTransaction', { txnId: 'subscribeFolder', userInput })
    const sharedFolders = async (client: TestClient) => Object.keys((await treeOf(client)).folders.folder[id] ?? {})

    expect((await share(['customers'])).status).toBe(200)
    expect(Object.keys((await folderOf(owner, id, 'jobs')).txn!)).not.toContain('nonsense')
    expect(await news(stranger, 'publishFolder')).toEqual([])
    const [offer] = await news(partner, 'publishFolder')
    expect(offer).toMatchObject({
      templateId: 'folderPubSub',
      attributes: { message: 'owner-firm Ltd has shared "jobs" folder with your business.', read: false, allowUserAction: true },
    })

    expect(await take(stranger, offer.attributes)).toMatchObject(refused(422, 'not shared'))
    expect(await take(partner, { folderValue: { id: 'employees' }, businessId: id })).toMatchObject(refused(422, 'not shared'))
    // An offer alone puts nothing into the partner's tree. The folder appears once it is taken.
    expect(await sharedFolders(partner)).toEqual([])
    const taken = await take(partner, offer.attributes)
    expect(taken.body.bsettings).toMatchObject({
      folders: { folder: { [id]: { jobs: { label: 'jobs', enabled: true } } } },
      resources: { profile: { [id]: { profile: { name: 'owner-firm Ltd' } } } },
    })
    // Taking it twice succeeds, but the owner hears of it once.
    expect((await take(partner, offer.attributes)).status).toBe(200)
    expect(await news(owner, 'subscribeFolder')).toHaveLength(1)

    const [{ bsettings }] = (await partner.post('/shells/business-env-list', { filters: { ownerBusinessId: id } })).body.result
    expect(Object.keys(bsettings.folders.folder[id])).toEqual(['jobs'])
    expect(Object.keys(bsettings.folders.folder[id].jobs.txn).sort()).toEqual(['list', 'view'])
    expect(bsettings.folders.folder[id].jobs).not.toHaveProperty('constraints')
    // A shared folder is addressed by its id, two underscores and the id of the owner's business.
    const listed = () => partner.post('/txn/list', { filters: { doctypeId: `jobs__${id}` } })
    expect((await listed()).body.result).toMatchObject([{ name: 'Night shift' }])

    const versionOf = async (route: string, filters = {}) => {
      // `/shells/list` has the version inside `env`, the other route on the row itself. The
      // default relies on `env` being unpacked first.
      const [{ env, settingsVersion = env?.settingsVersion }] = (await partner.post(route, { filters })).body.result
      return settingsVersion
    }
    const versions = async () => [
      await versionOf('/shells/list'),
      await versionOf('/shells/business-env-list'),
      await versionOf('/shells/business-env-list', { ownerBusinessId: id }),
    ]
    const [version] = await versions()
    expect(await versions()).toEqual([version, version, version])
    const changed = await write(partner, { [`folders.folder.${id}.jobs.enabled`]: false })
    // All three answers must carry the new version, even the one about the owner's business,
    // although the partner made the change.
    expect(await versions()).toEqual(Array(3).fill(changed.body.settingsVersion))
    expect((await folderOf(partner, id, 'jobs')).enabled).toBe(false)
    expect((await write(partner, { [`folders.folder.${id}.jobs.label`]: 'Mine' })).status).toBe(403)
    await write(owner, { [`folders.folder.${id}.jobs`]: { ...(await folderOf(owner, id, 'jobs')), label: 'Night Jobs' } })
    // Label and switch have different owners: the new label comes through, and the partner's own
    // "off" survives it.
    expect(await folderOf(partner, id, 'jobs')).toMatchObject({ label: 'Night Jobs', enabled: false })
    // The partner has changed nothing since, so the owner's edit must have moved the partner's
    // version on.
    expect((await versions())[0]).toBeGreaterThan(changed.body.settingsVersion)

    const regroup = (group: string) =>
      owner.post('/txn/apply', {
        txnId: 'edit',
        id: partnerRecord,
        doctypeId: 'partners',
        userInput: { attributes: { customFields: { groups: [group] } } },
      })
    await regroup('distributors')
    expect(await sharedFolders(partner)).toEqual([])
    await regroup('customers')
    // Back in the group, the partner has the folder again without taking it a second time.
    expect(await sharedFolders(partner)).toEqual(['jobs'])

    // An empty list ends the sharing.
    await share([])
    expect(await sharedFolders(partner)).toEqual([])
    expect(await listed()).toMatchObject(refused(422, 'does not exist'))
    // The message uses the label at the time of the loss, "Night Jobs", not the "jobs" of the
    // first offer.
    expect((await news(partner, 'unPublishFolder'))[0].attributes.message).toContain('unpublished "Night Jobs"')
  })
})
