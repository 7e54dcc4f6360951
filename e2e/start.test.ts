import { expect, test } from './system'

test('a rule is computed, refused with a reason, and its tree opens over the page', async ({ page }) => {
  const problems: string[] = []
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
  page.on('pageerror', (error) => problems.push(error.message))
  await page.goto('/')
  const rule = page.getByTestId('rule').locator('textarea')
  await page.getByTestId('record').locator('textarea').fill('{"lines": [{"qty": 2, "rate": 150}, {"qty": 1, "rate": 700}], "price": 5}')
  await rule.fill('reduce(lines, [sum, l], sum + l.qty * l.rate, 0)')
  await expect(page.getByTestId('value')).toHaveText('1000')
  await expect(page.getByTestId('server')).toHaveText('The server is ready.')
  await rule.fill('price + tax(price)')
  await expect(page.getByTestId('problem')).toBeVisible()
  await rule.fill('amount > 100 && x')
  await expect(page.getByTestId('problem')).toContainText('line 1, column 14')
  await rule.fill('amount > 100')
  await page.getByText('Show the tree').click()
  await expect(page.getByTestId('tree')).toContainText('amount')
  await page.getByRole('button', { name: 'Back' }).last().click()
  await expect(rule).toHaveValue('amount > 100')
  expect(problems.filter((problem) => !problem.includes('404'))).toEqual([])
})
