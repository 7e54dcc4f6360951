/**
 * Every question is asked twice, and in between two colleagues exchange what only the administrator sees of them. Whose answer changes
 * can read it letter by letter. The administrator's own answer has to change, else the question asks nothing.
 */
import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import { openTestServer, type TestClient } from 'server/http/testing'
import { beforeAll, expect, it } from 'vitest'
import { configure, joinAs, store } from './testing'

const secrets = [50, 71].map((first) => ({
  ...{ bankAcNo: `${first}022`, esiPercentage: first, birthDate: `19${first}-05-04`, family: [{ name: `${first} Rao` }] },
  gender: first === 50 ? 'M' : 'F',
  /** What people are is no secret, and a list as well. */
  designation: [1],
}))

const person: FieldDef = { type: 'docpicker', label: 'Person', datasource: 'people' }
const family: FieldDef = { id: 'family', type: 'recordset', label: 'Family', recordDef: [{ id: 'name', type: 'text', label: 'Name' }] }
const step = (id: string, permissions: string, more = {}) => ({ id, system: true, permissions, ...more })
const open = { sharedGroups: ['customers'] }
const pick = (id: string, doctypeId: string) => ({ type: 'docpicker', path: `attributes.customFields.${id}`, doctypeId }) as const
const folders: Record<string, FolderRow> = {
  /** Open to everybody, also to customers. */
  visits: {
    customField: {
      guardId: person,
      earlierId: { type: 'docpicker', label: 'Earlier', datasource: 'visits' },
      stops: { type: 'recordset', label: 'Stops', recordDef: [{ ...person, id: 'metId' }] },
    },
    txn: { list: step('list', 'true', open), view: step('view', 'true', open) },
    referencePaths: [
      pick('guardId', 'employees'),
      pick('earlierId', 'visits'),
      { ...pick('stops[{rowIndex}].metId', 'employees'), type: 'recordset', rsPath: 'attributes.customFields.stops' },
    ],
  },
  /** Everybody finds his own. */
  wages: {
    customField: { birthDate: { type: 'date', label: 'Birth Date' } },
    txn: { list: step('list', 'false'), view: step('view', 'createdBy == env.employee.id or env.employee.groups contains "admin"') },
  },
}

const begins = 'bankAcNo beginsWith "50"'
const ofPerson = (path: string) => [
  ...[`${path}.bankAcNo ibeginsWith "50"`, `${path}.bankAcNo contains "50"`, `${path}.bankAcNo icontains "50"`],
  ...[`${path}.bankAcNo endsWith "50022"`, `${path}.bankAcNo == "50022"`, `${path}.bankAcNo != "50022"`],
  ...[`"50022 or 5" contains ${path}.bankAcNo`, `${path}.bankAcNo containedIn ["50022"]`, `"x" + ${path}.bankAcNo == "x50022"`],
  ...[`number(${path}.bankAcNo) / 2 < 30000`, `ceil(number(${path}.bankAcNo)) == 50022`, `floor(${path}.esiPercentage) == 50`],
  ...[`${path}.esiPercentage < 60`, `${path}.esiPercentage containedIn [50]`, `${path}.birthDate < date("1960-01-01")`],
  ...[`getYear(${path}.birthDate) == "1950"`, `some(${path}.family, [x], x.name beginsWith "50")`],
]

/** In a loop names are looked up in another way, and its variable hides what has the same name. */
const loops = (each: string) => [
  `some(stops, [${each}], ${each}.metId[0].${begins})`,
  `every(earlierId[0].stops, [${each}], ${each}.metId[0].${begins})`,
  `every(guardId[0].designation, [${each}], ${begins})`,
  `some(guardId[0].designation, [${each}], some(env.employee.groups, [g], ${begins}))`,
  `some(createdBy[0].family, [${each}], some(env.employee.groups, [g], ${each}.name beginsWith "50"))`,
  `some(stops, [${each}], some(${each}.metId[0].family, [g], if(g.name beginsWith "50", true, false)))`,
]

const hiding = ['x', 'guardId', 'createdBy', 'stops'].flatMap(loops)

const conditions = [
  ...['guardId[0]', 'createdBy[0]', 'stops[0].metId[0]', 'earlierId[0].guardId[0]', 'earlierId[0].stops[0].metId[0]'],
  'createdBy[0].createdBy[0]',
].map((path) => `${path}.${begins}`)
const withoutPosition = ['createdBy.x', 'earlierId[0].createdBy.x', 'createdBy.x.createdBy.y'].map((path) => `${path}.${begins}`)

/** People of other firms name the folder with its owner. */
type Question = [url: string, folder: string, asked: (doctypeId: string) => object]

const list = (folder: string, filters: object): Question => ['/txn/list', folder, (doctypeId) => ({ filters: { doctypeId, ...filters } })]

function report(
  folder: string,
  { cols = [], distinctOn, ...more }: { cols?: object[]; distinctOn?: string[]; [key: string]: unknown },
): Question {
  const projections = { cols: [{ header: 'Id', expr: 'id' }, ...cols], distinctOn }
  return ['/reports/view', folder, (dataSource) => ({ config: { reportType: 'list', dataSource, projections, ...more } })]
}

const shown = (folder: string, expr: string) => report(folder, { cols: [{ header: 'It', expr }] })

const byColumn = (folder: string, expr: string): Question[] => [
  report(folder, { cols: [{ header: 'It', expr }], orderBy: [{ header: 'It' }] }),
  report(folder, { cols: [{ header: 'It', expr, agg: true, op: 'max' }] }),
  report(folder, { cols: [{ header: 'It', expr: 'id', agg: true, op: 'min', groupBy: [expr] }] }),
  report(folder, { distinctOn: [expr] }),
]

/** The database knows no day after the year 294276, and the whole search fails at one record. */
const tooLate = 'birthDate + interval("292320 years") < today'

/** Planners may list all people, and so look for them by choices. Guards and customers know the names of those whom somebody picked. */
const named = 'createdBy[0].name == "50 Rao" and createdBy[0].txnDate + interval("299000 years") < today'
const ofListed = [
  ...[list('visits', { brixel: named }), report('visits', { filters: named }), shown('visits', named)],
  ...['guardId[0]', 'createdBy.x', 'stops[0].metId[0]'].map((path) => list('visits', { brixel: `${path}.gender.id == "M"` })),
]

const questions: Question[] = [
  ...[...conditions, ...withoutPosition, ...hiding, ...ofPerson('createdBy.x')].map((brixel) => list('visits', { brixel })),
  ...[...conditions, ...loops('stops'), ...ofPerson('guardId[0]')].map((filters) => report('visits', { filters })),
  ...['createdBy[0]', 'createdBy.x', 'guardId', 'stops.metId', 'earlierId.guardId'].map((path) => shown('visits', `${path}.${begins}`)),
  ...['guardId', 'guardId.family', 'g'].map((each) => shown('visits', `some(env.employee.groups, [${each}], createdBy[0].${begins})`)),
  ...['guardId.bankAcNo', 'guardId.family.name', 'stops.metId.bankAcNo', 'earlierId.guardId.bankAcNo'].flatMap((expr) =>
    byColumn('visits', expr),
  ),
  ...['bankAcNo', 'family.name'].flatMap((expr) => byColumn('employees', expr)),
  ...[{ brixel: begins }, { bankAcNo: '50' }, { orderBy: 'bankAcNo' }, { orderBy: 'birthDate', orderDir: 'desc' }].map((filters) =>
    list('employees', filters),
  ),
  list('employees', { template: 'grid', groupBy: 'attributes.customFields.bankAcNo' }),
  ...[tooLate, 'birthDate < date("1960-01-01")'].flatMap((text) => [list('wages', { brixel: text }), report('wages', { filters: text })]),
  ...ofListed,
  ...[tooLate, `if(name == "Asha", ${tooLate}, true)`].map((text) => shown('wages', `some(env.employee.groups, [g], ${text})`)),
]

/** Whose answer changes, for each question. */
let learning: string[][]

beforeAll(async () => {
  const test = await openTestServer()
  const boss = await test.signUp('owner')
  const firm = boss.businessId
  await configure(test, firm, { datasource: { people: { doctypeId: 'employees' }, visits: { doctypeId: 'visits' } }, folders })
  const edits = { [`folders.folder.${firm}.employees.customField.family`]: family }
  await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  const guard = await joinAs(test, firm, 'guard', ['guards'])
  const askers: Record<string, TestClient> = {
    administrator: boss,
    guard,
    planner: await joinAs(test, firm, 'planner', ['team']),
    customer: await test.signUp('customer'),
    stranger: await test.signUp('stranger'),
  }
  await boss.apply('partners', 'create', null, { name: 'Customer', bxhandle: 'customer', groups: ['customers'] })
  // Who has the same account as the first of the two has it in common with the second afterwards.
  const [alike, ...people] = await store(test, firm, 'employees', [{ customFields: secrets[0] }, { name: 'Asha' }, { name: 'Ravi' }])
  await test.system.db.rows('update applications.docs set created_by = id where id = any($1)', [people])
  const [unseen] = await store(test, firm, 'employees', [{}])
  const [wage] = await store(test, firm, 'wages', [{ name: 'Asha' }, { createdBy: guard.employeeId, customFields: secrets[0] }])
  for (const id of [alike, ...people]) {
    const customFields = { guardId: [id], stops: [{ metId: [id] }] }
    const [earlierId] = await store(test, firm, 'visits', [{ createdBy: id, customFields }])
    await store(test, firm, 'visits', [{ createdBy: id, customFields: { ...customFields, earlierId: [earlierId] } }])
  }

  const keep = async (id: number, customFields: object) =>
    test.system.db.rows('update applications.docs set attributes = $2 where id = $1', [id, JSON.stringify({ customFields })])
  const answers: Record<string, string[]>[] = []
  for (const [first, second] of [secrets, secrets.toReversed()]) {
    await keep(people[0], first)
    await keep(people[1], second)
    await keep(wage, first)
    await test.system.db.rows('update applications.docs set name = $2 where id = $1', [unseen, first.family[0].name])
    const given: Record<string, string[]> = {}
    for (const [who, client] of Object.entries(askers)) {
      const place = ['customer', 'stranger'].includes(who) ? `__${firm}` : ''
      given[who] = []
      for (const question of questions) given[who].push(await answerOf(client, question, place))
    }
    answers.push(given)
  }
  learning = questions.map((_question, at) => Object.keys(askers).filter((who) => answers[0][who][at] !== answers[1][who][at]))
  await test.close()
})

/** Which records it has, in their order, or the rows of a report. */
async function answerOf(client: TestClient, [url, folder, asked]: Question, place: string): Promise<string> {
  const { status, body } = await client.post(url, asked(folder + place))
  return JSON.stringify([status, body.result?.map((row: { id?: number }) => row.id ?? row) ?? body])
}

it.each(questions.map(([url, folder, asked], at) => [url, JSON.stringify(asked(folder)).slice(0, 200), at] as const))(
  '%s %s tells nobody what he does not see',
  (_url, _asked, at) => {
    expect(learning[at]).toEqual(ofListed.includes(questions[at]) ? ['administrator', 'planner'] : ['administrator'])
  },
)
