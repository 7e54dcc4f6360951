import { openSettings } from './folders'
import { makeFirm, onTop, readMessage, signIn } from './people'
import { expect, startSystem, test } from './system'

test('the help opens its questions and answers, and nothing in such a document runs', async ({ page, system }) => {
  await page.goto('/')
  await signIn(page, await makeFirm(system))
  await openSettings(page, 'Help')
  const faq = onTop(page).getByRole('button', { name: 'FAQ' })

  await page.route('**/docs/**', (route) => route.abort(), { times: 1 })
  await faq.click()
  expect(await readMessage(page)).toBe('No network connection')
  await faq.click()
  await expect(onTop(page).getByRole('heading', { name: 'I have forgotten my password.' })).toBeVisible()
  await onTop(page).getByRole('button', { name: 'Back' }).click()

  const body = '<h2>Ours</h2><script>document.title = "taken"</script><img src="x" onerror="document.title = \'taken\'">'
  await page.route('**/docs/**', (route) => route.fulfill({ contentType: 'text/html', body }))
  await faq.click()
  await expect(onTop(page).getByRole('heading', { name: 'Ours' })).toBeVisible()
  expect(await page.title()).not.toBe('taken')
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await expect(onTop(page).getByRole('button', { name: 'Change Password' })).toBeVisible()
})

test('one tap plays a video in the player of this installation', async ({ page }) => {
  const system = await startSystem({ VIDEO_EMBED_URL: 'https://player.example', VIDEO_IMAGE_URL: 'https://pictures.example' })
  try {
    const sections = [
      { title: 'Rosters', text: 'In two languages.', videos: { en: 'https://videos.example/abc', hi: 'https://videos.example/def' } },
      { title: 'Pay', text: 'In one.', videos: { en: 'https://videos.example/ghi' } },
    ]
    await page.route('**/learn-more.json', (route) => route.fulfill({ json: { pdn: sections } }))
    await page.route('https://pictures.example/**', (route) => route.fulfill({ path: 'app/public/img/bx-process-model.jpg' }))
    await page.route('https://player.example/**', (route) => route.fulfill({ contentType: 'text/html', body: 'It plays.' }))
    await page.route('**/learn-more.json', (route) => route.abort(), { times: 1 })
    await page.goto(`${system.url}/learn`)
    await expect(onTop(page)).toContainText('No network connection')
    await onTop(page).getByRole('button', { name: 'Try again' }).click()
    await expect(onTop(page).getByRole('button', { name: /^Play / })).toHaveCount(3)
    await expect(onTop(page).locator('button img:visible')).toHaveCount(3)
    await onTop(page).getByRole('button', { name: 'Play Rosters, Hindi' }).click()
    await expect(page.frameLocator('iframe').getByText('It plays.')).toBeVisible()
    await expect(page.locator('iframe')).toHaveAttribute('src', /^https:\/\/player\.example\/embed\/def\?autoplay=1/)
    await onTop(page).getByRole('button', { name: 'Back' }).click()
    await expect(onTop(page).getByRole('button', { name: 'Sign In' })).toBeVisible()
  } finally {
    await system.stop()
  }
})

test('visitors read, close and print the information pages', async ({ page }) => {
  await page.goto('/')
  const pages = [
    ['ERP', 'Brixholm ERP', 'AVAILABILITY', 1],
    ['Field Automation', 'Brixholm Field Automation', 'GPS tracking', 1],
    ['About', 'About Brixholm', 'BRIXHOLM ERP MODEL', 0],
    ['Contact', 'Contact Us', 'Telephone', 0],
    ['Terms', 'Terms of Use', '20. Changes of these terms', 0],
    ['Privacy', 'Privacy Policy', 'EMAILS', 0],
    ['Current Openings', 'Current Openings', 'Interview exercise', 1],
  ] as const
  for (const [link, title, text, prints] of pages) {
    await onTop(page)
      .getByRole('button', { name: new RegExp(`^${link}`) })
      .click()
    await expect(onTop(page).getByRole('heading', { level: 1, name: title })).toBeVisible()
    await expect(onTop(page)).toContainText(text)
    await expect(onTop(page).getByRole('button', { name: 'Print' })).toHaveCount(prints)
    await onTop(page).getByRole('button', { name: 'Back' }).click()
  }
  await onTop(page).getByRole('button', { name: 'Terms', exact: true }).click()
  await onTop(page).getByRole('link', { name: 'Privacy' }).click()
  await expect(onTop(page).getByRole('heading', { name: '10. Privacy' })).toBeInViewport()
  await onTop(page).getByRole('button', { name: 'Back' }).click()
  await onTop(page).getByRole('button', { name: /^ERP/ }).click()
  await page.emulateMedia({ media: 'print' })
  await expect(page.locator('ion-header:visible')).toHaveCount(0)
  await expect(onTop(page).getByText('laptops and desktops')).toBeVisible()
})
