/** Products from a spreadsheet, against the same products in one batch. */
import { setTimeout as wait } from 'node:timers/promises'
import { findSession } from 'server/accounts/sessions'
import { workbookOf } from 'server/documents'
import { openTestServer } from 'server/http/testing'
import { bench, describe } from 'vitest'
import { startUpload, uploadResult } from '.'

const test = await openTestServer()
const boss = await test.signUp('uploads')
const session = (await findSession(test.system, boss.session))!
/** The most that one batch takes. */
const count = 2000
let made = 0
const products = () => Array.from({ length: count }, () => ({ name: 'Boots', code: `00${++made}`, productType: 'inventory', price: 1200 }))

async function upload() {
  const rows = [['Name', 'Product Code', 'Type Of Product', 'Sell Price'], ...products().map((product) => Object.values(product))]
  await startUpload(test.system, session, 'products', {
    name: 'products.xlsx',
    content: await workbookOf([{ name: 'Products', rows }], session),
  })
  for (;;) {
    const lines = (await uploadResult(test.system, session, `${boss.businessId}exl`)) as { id?: number; EOF?: boolean }[]
    if (lines.at(-1)?.EOF) return lines.filter(({ id }) => id).length === count || Promise.reject(new Error('Some were refused.'))
    await wait(1000)
  }
}

async function postBatch() {
  const batch = products().map(({ name, ...customFields }) => ({
    doctypeId: 'products',
    txnId: 'create',
    userInput: { name, attributes: { customFields } },
  }))
  const { status, body } = await boss.post('/txn/apply', batch)
  if (status !== 200 || body.includes(null)) throw new Error('The batch was refused.')
}

const once = { iterations: 1, warmupIterations: 0, time: 0, warmupTime: 0 }

describe(`${count} products`, () => {
  bench('from a spreadsheet', async () => void (await upload()), once)
  bench('in one batch', postBatch, once)
})
