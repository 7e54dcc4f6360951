import { expect, test } from 'vitest'
import { readDeepLink } from './deep-links'

const report = { addressbookIds: [4], start: '2027-01-01' }

test.each([
  ['/learn', '', 'partials/static-learn-more.html', { label: 'Learn More' }],
  ['/app/privacy-policy', '', 'partials/static-privacy-policy.html', { label: 'Privacy Policy' }],
  ['/internal-login', '', 'partials/login.html', { isInternalLogin: true }],
  ['/map-report', encodeURIComponent(JSON.stringify(report)), 'partials/team-route-report.html', report],
  ['/map-report', '%7B%22a', undefined, undefined],
  ['/map-report', '%E0%A4%A', undefined, undefined],
  ['/learn-more', '', undefined, undefined],
  ['/', '', undefined, undefined],
])('%s %s', (path, payload, address, options) => {
  const link = readDeepLink(path, payload)
  expect([link?.address, link?.options]).toEqual([address, options])
})
