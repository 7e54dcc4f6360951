import type { Locator, Page } from '@playwright/test'
import { press, rows } from './folders'
import { expectHome, onTop, signIn, tile } from './people'
import { expect, held, hold, test } from './phone-shell'
import { makeRoster } from './rosters'

for (const [way, phoneHeld] of Object.entries(held)) {
  const { size, insets } = phoneHeld

  /** Everything here can be seen and tapped beside the notch and the phone's own bars. */
  const expectClear = (controls: Locator) =>
    expect(async () => {
      const boxes = await controls.evaluateAll((elements) =>
        elements
          .filter((element) => element.checkVisibility({ visibilityProperty: true }))
          .map((element) => ({
            name: element.textContent || element.getAttribute('aria-label'),
            ...element.getBoundingClientRect().toJSON(),
          })),
      )
      expect(boxes).not.toEqual([])
      const isCovered = ({ left, right, top, bottom }: DOMRect) =>
        left < insets.left || top < insets.top || right > size.width - insets.right || bottom > size.height - insets.bottom
      expect(boxes.filter(isCovered)).toEqual([])
    }).toPass({ timeout: 60_000 })
  const buttons = (page: Page, place: string) => onTop(page).locator(place).locator(':is(button, select, input):not(.for-readers-only *)')

  test(`held ${way}, the phone's notch and bars cover no header, form, question, menu or sheet`, async ({ phone, system }) => {
    const firm = await makeRoster(system)
    const page = await phone.start()
    await hold(page, phoneHeld)
    await signIn(page, firm)
    await expectHome(page)

    await press(page, 'Settings')
    await expectClear(page.getByRole('menuitem'))
    await page.keyboard.press('Escape')

    await tile(page, 'Partners').click()
    await tile(page, 'Partners').click()
    await expectClear(buttons(page, 'ion-header'))
    await rows(page).first().click()
    await expectClear(buttons(page, '.save-bar'))
    await onTop(page).getByLabel('Name', { exact: true }).pressSequentially('x')
    await press(page, 'Back')
    await expectClear(page.getByRole('alertdialog'))
    await page.getByRole('button', { name: 'Discard' }).click()

    await press(page, 'Home')
    await tile(page, 'Attendance').click()
    await tile(page, 'Allocation').click()
    await expectClear(onTop(page).locator('.grid-layout .footer'))
    await expectClear(buttons(page, 'ion-header'))
  })
}
