import { createHash } from 'node:crypto'
import { deliveredFolder, type FolderRow } from 'core/lib/vyx-doctypes'
import { migrations } from 'server/db/migrate'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { completeFolders } from './complete-folders'
import { foldersOf } from './tree'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer({}, testEngines[0])
})
afterAll(() => test.close())

async function runMigration(subject: string) {
  const { sql } = migrations().find(({ name }) => name.endsWith(`-${subject}`))!
  for (const statement of sql.split(/;\n/).filter((text) => text.trim())) await test.system.db.rows(statement)
}

it('a firm gets the new form of what it has left as it came, and keeps its own', async () => {
  const { businessId } = await test.signUp('old-papers')
  const { db, settings } = test.system
  const folders = async () => foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>
  const { invoices, quotations, orders } = await folders()
  const { expr: _expr, ...billingState } = invoices.customField!.cBillingState!
  const customField = {
    ...invoices.customField,
    cBillingState: { ...billingState, label: 'State' },
    netPayable: { ...invoices.customField!.netPayable, format: '%d' },
  }
  await configure(test, businessId, {
    folders: {
      invoices: { ...invoices, customField },
      quotations: { ...quotations, printPreviewTemplate: 'As it came' },
      orders: { ...orders, printPreviewTemplate: 'Our own' },
    },
  })

  await runMigration('papers')
  const formerLayouts = ['quotations', 'orders'].map((id) => [
    id,
    'printPreviewTemplate',
    createHash('md5').update('As it came').digest('hex'),
  ])
  await db.rows(
    `update directory.businesses set attributes = jsonb_set(attributes, '{textsToRenew}', attributes -> 'textsToRenew' || $1::jsonb) where id = $2`,
    [JSON.stringify(formerLayouts), businessId],
  )
  await completeFolders(db)

  const renewed = await folders()
  expect(renewed.quotations.printPreviewTemplate).toBe(deliveredFolder('quotations')!.printPreviewTemplate)
  expect(renewed.orders.printPreviewTemplate).toBe('Our own')
  expect(renewed.invoices.customField).toEqual({
    ...invoices.customField,
    cBillingState: { ...invoices.customField!.cBillingState, label: 'State' },
  })
})

it('quotations of a firm from before take the rate of its policy, and those that are stored keep their price', async () => {
  const boss = await test.signUp('old-offers')
  const { db, settings } = test.system
  const { quotations } = foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  const { quotationItemsWithSSG: list } = quotations.customField!
  const rate = 'if(env.employerEsiRate != null, env.employerEsiRate, 4.75)'
  const expr = list!.expr!.replace(` qItem.esiRate = ${rate};`, '').replace('qItem.esiSalary * qItem.esiRate', 'qItem.esiSalary * 4.75')
  const former = { ...quotations, customField: { ...quotations.customField, quotationItemsWithSSG: { ...list, expr } } }
  await configure(test, boss.businessId, { folders: { quotations: former } })

  const [{ id: group }] = await boss.apply('salarystructuregroups', 'create', null, { basicSalary: 10_000, bonusPolicy: 'na' })
  const offer = { quotationType: 'withSSG', quotationItemsWithSSG: [{ salarystructureGroupId: [group], qty: 1 }] }
  const [{ id }] = await boss.apply('quotations', 'create', null, offer)
  const lineOf = async () => (await boss.list('quotations'))[0].attributes.customFields.quotationItemsWithSSG[0]
  expect((await lineOf()).esiCharges).toBe(570)
  const [policy] = await boss.list('businesspolicy', { name: 'esiEmployerPercentage' })
  await boss.apply('businesspolicy', 'edit', policy.id, { definition: '3.25' })

  await runMigration('esi-in-quotations')
  await completeFolders(db)
  expect(await lineOf()).toMatchObject({ esiCharges: 570 })
  await boss.apply('quotations', 'edit', id, { quotationNo: 'Q-7' })
  expect(await lineOf()).toMatchObject({ esiRate: 3.25, esiCharges: 390 })
  await boss.apply('businesspolicy', 'edit', policy.id, { definition: '3' })
  await boss.apply('quotations', 'edit', id, { quotationNo: 'Q-8' })
  expect(await lineOf()).toMatchObject({ esiRate: 3, esiCharges: 360 })
})

it('a firm from before refuses lines without a product, and knows the quarter of each invoice', async () => {
  const boss = await test.signUp('old-stores')
  const { db, settings } = test.system
  const folders = async () => foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  const { purchase, invoices } = await folders()
  const { items } = purchase.customField!
  const { expr: _expr, ...quarter } = invoices.customField!.quarter!
  const [{ validExpr: _rule, validFailMsg: _message, ...product }, ...columns] = items!.recordDef!
  const recordDef = [{ ...product, label: 'Article' }, ...columns]
  await configure(test, boss.businessId, {
    folders: {
      purchase: { ...purchase, customField: { ...purchase.customField, items: { ...items, recordDef } } },
      invoices: { ...invoices, customField: { ...invoices.customField, quarter } },
    },
  })
  const order = () => boss.apply('purchase', 'create', null, { purchaseType: 'purchaseOrder', items: [{ productQty: 10 }] })
  expect(await order()).toHaveLength(1)
  await boss.apply('invoices', 'create', null, { month: '11', year: '2026' })
  const quarterOf = async () => (await boss.list('invoices'))[0].attributes.customFields.quarter
  expect(await quarterOf()).toBeUndefined()

  await runMigration('quarters-and-stock-lines')
  await completeFolders(db)
  expect(await quarterOf()).toMatchObject({ id: '4' })
  expect(await order()).toBe('422 Choose a product.')
  const [first] = (await folders()).purchase.customField!.items!.recordDef!
  expect(first).toEqual({ ...items!.recordDef![0], label: 'Article' })
})

it('a firm from before reads one reason for a line of stock without a product', async () => {
  const boss = await test.signUp('old-issues')
  const { db, settings } = test.system
  const folders = async () => foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  const { inventoryAdjustments: delivered } = await folders()
  const { items } = delivered.customField!
  const recordDef = items!.recordDef!.map((column) => {
    return column.id === 'productQty'
      ? { ...column, validExpr: column.validExpr!.replace(' and lengthList(item.productId) > 0', '') }
      : column
  })
  const former = { ...delivered, customField: { ...delivered.customField, items: { ...items, recordDef } } }
  await configure(test, boss.businessId, { folders: { inventoryAdjustments: former } })
  const issue = () => boss.apply('inventoryAdjustments', 'create', null, { adjustmentType: 'issue', items: [{ productQty: 10 }] })
  expect(await issue()).toBe('422 Choose a product.\nQuantity exceeded than Stock In Hand')

  await runMigration('stock-lines-without-product')
  await completeFolders(db)
  expect(await issue()).toBe('422 Choose a product.')
  expect((await folders()).inventoryAdjustments).toEqual(delivered)
})

it.each([
  ['invoices', 'invoiceNo', 'numbers-in-lists'],
  ['payslips', 'payslipStatus', 'status-of-payslips'],
])('the list of %s of a firm shows their %s from now on', async (id, line, subject) => {
  const { businessId } = await test.signUp(`old-${id}`)
  const { db, settings } = test.system
  const folder = async () => (foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>)[id]
  const delivered = (await folder()).rowTemplate!
  const former = delivered.split('\n').filter((each) => !each.includes(line))
  await configure(test, businessId, { folders: { [id]: { ...(await folder()), rowTemplate: former.join('\n') } } })
  await runMigration(subject)
  await completeFolders(db)
  expect((await folder()).rowTemplate).toBe(delivered)
})

it('invoices and business documents of a firm from before follow the customer and the calendar', async () => {
  const { businessId } = await test.signUp('old-customers')
  const { db, settings } = test.system
  const folders = async () => foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>
  const { invoices, businessdocs } = await folders()
  const { cgstIn, cBillingState } = invoices.customField!
  const [siteRule] = cBillingState!.expr!.match(/map\(invoiceItems.*$/)!
  const formerSiteRule =
    'map(invoiceItems, [invItem], invItem.locationCode = ' +
    'if(id == null and invItem.locationCode.id == null and lengthList(sites) == 1, copy(sites[0]), invItem.locationCode))'
  const customField = {
    ...invoices.customField,
    cgstIn: { ...cgstIn, dataExpr: cgstIn!.dataExpr!.replace(/ and \(.*?\)(?=,)/, '') },
    cBillingState: { ...cBillingState, expr: cBillingState!.expr!.replace(siteRule!, formerSiteRule) },
  }
  const printPreviewTemplate = businessdocs.printPreviewTemplate!.replace(/ext\.formatDate\((\S+), "dd MMM yyyy"\)/g, '$1')
  await configure(test, businessId, {
    folders: { invoices: { ...invoices, customField }, businessdocs: { ...businessdocs, printPreviewTemplate } },
  })
  expect((await folders()).invoices).not.toEqual(invoices)
  await runMigration('billed-customers')
  await completeFolders(db)
  expect(await folders()).toMatchObject({ invoices, businessdocs })
})

it('photo attendance shows names from now on, and the fields and steps of a firm stay in their order', async () => {
  const { businessId } = await test.signUp('old-photos')
  const { db, settings } = test.system
  const folder = async () => (foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>).AV
  const { customField, txn, ...row } = await folder()
  const { employeeId, ...fields } = customField!
  const former = { ...employeeId, textFields: { name: true }, primaryFilterId: 'name' }
  const own = {
    zone: { id: 'zone', label: 'Zone', type: 'text' },
    employeeId: former,
    ...fields,
    area: { id: 'area', label: 'Area', type: 'text' },
  }
  const steps = { check: { id: 'check', label: 'Check' }, ...txn }
  await configure(test, businessId, { folders: { AV: { ...row, customField: own, txn: steps } } })
  await runMigration('names-in-photo-attendance')
  const renewed = await folder()
  expect(renewed.customField!.employeeId).toEqual({ ...former, textFields: { employeeName: true }, primaryFilterId: 'employeeName' })
  expect(Object.keys(renewed.customField!)).toEqual(Object.keys(own))
  expect(Object.keys(renewed.txn!)).toEqual(Object.keys(steps))
})

const team = 'env.employee.groups contains "team"'
const staff = `${team} or env.employee.groups contains "guards"`

it('guards go on showing themselves by photos where a firm lets its whole team do it', async () => {
  const { businessId } = await test.signUp('photos-of-all')
  const { db, settings } = test.system
  const folder = async () => (foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>).AV
  const { txn, ...row } = await folder()
  const withRule = (permissions: string) => ({ ...row, txn: { ...txn, create: { ...txn!.create, permissions } } })
  await configure(test, businessId, { folders: { AV: withRule('envGroups contains "team"') } })
  await runMigration('photos-of-guards')
  const renewed = await folder()
  expect(renewed).toEqual(withRule('(envGroups contains "team" or envGroups contains "guards")'))
  expect(Object.keys(renewed.txn!)).toEqual(Object.keys(txn!))
})

it('folders that were opened to guards are closed again, also where a business was started with them', async () => {
  const boss = await test.signUp('opened')
  const { db, settings } = test.system
  const folders = async (id: number) => foldersOf(await settings.treeOf(db, id), id) as Record<string, FolderRow>
  const { employees, blank, ...others } = await folders(boss.businessId)
  // What partners get, who edits and longer rules are the firm's own.
  const { list, edit, view } = employees.txn!
  const own = {
    list: { ...list, sharedPermissions: staff },
    edit: { ...edit, permissions: staff },
    view: { ...view, permissions: `(${staff})` },
  }
  const closed = { ...others, blank, employees: { ...employees, txn: { ...employees.txn, ...own } }, visits: { ...blank, id: 'visits' } }
  const opened = Object.entries(closed).map(([id, row]): [string, FolderRow] => {
    const steps = Object.entries(row.txn ?? {}).map(([step, rules]) => {
      return [step, ['view', 'list'].includes(step) && rules.permissions === team ? { ...rules, permissions: staff } : rules]
    })
    return [id, { ...row, txn: Object.fromEntries(steps) }]
  })
  await configure(test, boss.businessId, { folders: Object.fromEntries(opened) })
  const [account] = await boss.apply('addressbook', 'createAccount', null, { name: 'Green Mill', mobile: '9000055555' })
  const [source] = await boss.list('addressbook', { type: 'accounts', name: 'opened Ltd' })
  const [started] = await boss.apply('addressbook', 'applyBusinessSettings', null, { srcAccount: [source.id], targetAccount: [account.id] })

  await runMigration('folders-of-the-team')
  for (const id of [boss.businessId, started.businessId]) {
    const found = await folders(id)
    expect(found).toEqual(closed)
    expect(Object.keys(found.employees.txn!)).toEqual(Object.keys(employees.txn!))
  }
})

it('guards find what a firm has opened to them itself', async () => {
  const { businessId } = await test.signUp('open-products')
  const { db, settings } = test.system
  const folder = async () => (foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>).products
  const { txn, ...row } = await folder()
  const own = { ...row, txn: { ...txn, list: { ...txn!.list, permissions: staff } } }
  await configure(test, businessId, { folders: { products: own } })
  await runMigration('folders-of-the-team')
  expect(await folder()).toEqual(own)
})

it('guards go on reading the names of their groups, and nothing else', async () => {
  const { businessId } = await test.signUp('groups-of-guards')
  const { db, settings } = test.system
  const folders = async () => foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>
  const folder = async () => (await folders()).groups
  const before = await folders()
  const { txn, ...row } = await folder()
  const former = { ...txn, view: { ...txn!.view, permissions: team }, list: { ...txn!.list, permissions: team } }
  await configure(test, businessId, { folders: { groups: { ...row, txn: former } } })
  await runMigration('groups-of-guards')
  await completeFolders(db)
  expect((await folder()).txn).toEqual(txn)
  expect(await folders()).toEqual(before)
  expect(txn!.list.permissions).toBe(staff)
})

it('what customers pay is for administrators, also in a firm from before and where quotations are shared', async () => {
  const boss = await test.signUp('open-offers')
  const guard = await joinAs(test, boss.businessId, 'Ravi', ['team', 'guards'])
  const { db, settings } = test.system
  const { quotations } = foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  await boss.apply('quotations', 'create', null, { quotationNo: 'Q-1' })
  expect([await guard.list('quotations'), (await boss.list('quotations')).length]).toEqual([[], 1])

  const view = { id: 'view', sharedGroups: ['customers'], sharedPermissions: 'env.partner.id == customerId[0].id' }
  await configure(test, boss.businessId, { folders: { quotations: { ...quotations, txn: { ...quotations.txn, view } } } })
  expect(await guard.list('quotations')).toHaveLength(1)
  await runMigration('who-views-quotations')
  await completeFolders(db)
  expect(await guard.list('quotations')).toEqual([])
  const renewed = foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  expect(renewed.quotations.txn!.view).toEqual({ ...quotations.txn!.view, ...view })
})

it('a copy of quotations from before is for administrators as well, unless the firm has opened it itself', async () => {
  const boss = await test.signUp('copied-offers')
  const guard = await joinAs(test, boss.businessId, 'Ravi', ['team', 'guards'])
  const { db, settings } = test.system
  const { quotations } = foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  const { view, ...txn } = quotations.txn!
  const opened = { ...txn, view: { ...view, permissions: null } }
  await configure(test, boss.businessId, {
    folders: { offers: { ...quotations, id: 'offers', txn }, prices: { ...quotations, id: 'prices', txn: opened } },
  })
  for (const id of ['offers', 'prices']) await boss.apply(id, 'create', null, { quotationNo: 'Q-1' })
  const found = async () => [(await guard.list('offers')).length, (await guard.list('prices')).length]
  expect(await found()).toEqual([1, 1])
  await runMigration('copies-of-quotations')
  await completeFolders(db)
  expect(await found()).toEqual([0, 1])
  expect(await boss.list('offers')).toHaveLength(1)
})

it.each([
  ['by a rule', 'env.employee.groups contains "admin" or env.employee.groups contains "sales"'],
  ['since the rule was cleared', null],
])('clerks who make quotations %s go on finding them', async (_how, permissions) => {
  const boss = await test.signUp(permissions ? 'clerks' : 'everybody')
  const clerk = await joinAs(test, boss.businessId, 'Mina', ['sales'])
  const { db, settings } = test.system
  const { quotations } = foldersOf(await settings.treeOf(db, boss.businessId), boss.businessId) as Record<string, FolderRow>
  const { view: _, ...txn } = quotations.txn!
  await configure(test, boss.businessId, {
    folders: { quotations: { ...quotations, txn: { ...txn, edit: { ...txn.edit, permissions } } } },
  })
  const [{ id }] = await boss.apply('quotations', 'create', null, { quotationNo: 'Q-1' })
  await runMigration('who-views-quotations')
  await completeFolders(db)
  expect(await clerk.list('quotations')).toMatchObject([{ id }])
  expect(await clerk.apply('quotations', 'edit', id, { quotationNo: 'Q-2' })).toMatchObject([{ id }])
})

it('what decides the own pay is locked in firms from before, and a default that one has taken out stays out', async () => {
  const { businessId } = await test.signUp('own-pay')
  const { db, settings } = test.system
  const folder = async () => (foldersOf(await settings.treeOf(db, businessId), businessId) as Record<string, FolderRow>).employees
  const { customField = {}, ...employees } = await folder()
  const employeeType = { ...customField.employeeType, defaults: null, readonlyExpr: null }
  await configure(test, businessId, { folders: { employees: { ...employees, customField: { ...customField, employeeType } } } })
  await runMigration('pay-of-oneself')
  await completeFolders(db)
  expect((await folder()).customField!.employeeType).toEqual({ ...customField.employeeType, defaults: null })
})
