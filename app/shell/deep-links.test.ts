import { expect, test } from 'vitest'
import { readDeepLink } from './deep-links'

const report = { addressbookIds: [4], start: '2027-01-01' }
const payload = encodeURIComponent(JSON.stringify(report))

test.each([
  ['/learn', '', 'partials/static-learn-more.html', { label: 'Learn More' }],
  ['/app/privacy-policy', '', 'partials/static-privacy-policy.html', { label: 'Privacy Policy' }],
  ['/internal-login', '', 'partials/login.html', { isInternalLogin: true }],
  ['/map-report', payload, 'partials/team-route-report.html', { label: 'User Tracking Report', ...report }],
  ['/map-report', '%7B%22a', undefined, undefined],
  ['/map-report', '%E0%A4%A', undefined, undefined],
  ['/learn-more', '', undefined, undefined],
  ['/', '', undefined, undefined],
])('%s %s', (path, query, address, options) => {
  const link = readDeepLink(path, query)
  expect([link?.address, link?.options]).toEqual([address, options])
})
