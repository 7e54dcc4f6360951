import { makeFirm, onTop, signIn, tile } from './people'
import { expect, test } from './system'

test('a long list stays true while records come and go', async ({ page, system }) => {
  const firm = await makeFirm(system)
  const count = 6000
  const txn = (index: number) => ({
    txnId: 'create',
    id: null,
    doctypeId: 'holidays',
    userInput: { name: `Day ${index}`, type: 'holidays' },
  })
  for (let from = 0; from < count; from += 2000)
    await firm.ask(
      '/txn/apply',
      Array.from({ length: 2000 }, (_, index) => txn(from + index)),
    )
  let pages = 0
  page.on('request', (request) => {
    // An opened record is looked up by its number.
    if (request.url().endsWith('/txn/list') && !request.postDataJSON().filters.id) pages++
  })

  await page.goto('/')
  await signIn(page, firm)
  await tile(page, 'Business').click()
  await tile(page, 'Business Holidays').click()
  const row = (name: string) => onTop(page).getByText(name).first()
  const scrollTo = (end: 'top' | 'bottom') =>
    onTop(page).evaluate((top, end) => {
      const scroller = [...top.querySelectorAll<HTMLElement>('*')].sort((one, other) => other.scrollHeight - one.scrollHeight)
      const list = scroller.find((each) => each.scrollHeight > each.clientHeight && getComputedStyle(each).overflowY !== 'visible')!
      list.scrollTop = end === 'top' ? 0 : list.scrollHeight
    }, end)
  await expect(row('Day 5999')).toBeVisible()
  await scrollTo('bottom')
  await expect(row('Day 0')).toBeVisible()
  await scrollTo('top')
  await expect(row('Day 5999')).toBeVisible()

  const before = pages
  await row('Day 5999').click()
  await onTop(page).getByLabel('Name', { exact: true }).fill('Republic Day')
  await onTop(page).getByRole('button', { name: 'Save' }).click()
  await expect(row('Republic Day')).toBeVisible()
  expect(pages).toBe(before)
})
