import type { PageOptions } from './navigator'
import { fullPagePath } from './pages'

/** An address from a message or a store page that opens a certain page. */
export interface DeepLink {
  /** Such as "partials/static-privacy-policy.html". */
  address: string
  options: PageOptions
  /** Who may see the page: everybody, only people who are signed in, or only those who are not. */
  audience: 'all' | 'signedIn' | 'signedOut'
}

type Target = Omit<DeepLink, 'options'> & { options?: (payload: string) => PageOptions }

const targets: [pathEnd: string, target: Target][] = [
  ['learn', { address: 'static-learn-more.html', audience: 'all', options: () => ({ label: 'Learn More' }) }],
  ['privacy-policy', { address: 'static-privacy-policy.html', audience: 'all', options: () => ({ label: 'Privacy Policy' }) }],
  ['internal-login', { address: 'login.html', audience: 'signedOut', options: () => ({ isInternalLogin: true }) }],
  ['map-report', { address: 'team-route-report.html', audience: 'signedIn', options: readPayload }],
]

/** What a link means; nothing for an unknown path, a damaged payload or a page that this build does not have. */
export function readDeepLink(path: string, payload: string): DeepLink | undefined {
  const target = targets.find(([pathEnd]) => path.endsWith(pathEnd))?.[1]
  if (!target) return undefined
  try {
    return { ...target, address: fullPagePath(target.address), options: target.options?.(payload) ?? {} }
  } catch {
    return undefined
  }
}

/** What an address of the app means that a phone was asked to open. */
export function readAddress(url: string): DeepLink | undefined {
  const { pathname, search } = new URL(url)
  return readLocation(pathname, search)
}

/** The link by which the browser came here. The address becomes that of the app, so that a reload does not follow it again. */
export function takeBrowserLink(): DeepLink | undefined {
  const { pathname, search } = location
  if (pathname !== '/' || search) history.replaceState(history.state, '', '/')
  return readLocation(pathname, search)
}

const readLocation = (path: string, search: string) => readDeepLink(path, search.replace(/^\?payload=/, ''))

function readPayload(text: string): PageOptions {
  const payload = JSON.parse(decodeURIComponent(text))
  if (typeof payload !== 'object' || payload === null) throw new Error('A payload is a record.')
  return { label: 'User Tracking Report', ...payload }
}
