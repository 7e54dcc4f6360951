/** A folder of a business that has just been made, for tests: everything is real but the network. */
import { createServices } from 'app/services'
import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import type { BusinessSettings } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { answering } from './answering'

interface Given {
  /** Further entries of the settings, by path. */
  settings?: Record<string, unknown>
  /** What the server answers, by route. */
  answers?: Record<string, unknown>
  groups?: string[]
}

export async function startApp({ settings = {}, answers = {}, groups = ['admin', 'team'] }: Given = {}) {
  const args = newBusinessArgs()
  const bsettings = vyxUtility.clone(args.bsettings) as BusinessSettings
  for (const [path, value] of Object.entries(settings)) vyxUtility.setObjectValueByKey(bsettings, path, value)
  const one = (row: unknown) => ({ result: [row], rowCount: 1 })
  const http = answering({
    '/shells/list': one({ id: 5, env: { ...args.env, groups, businessId } }),
    '/shells/business-env-list': one({ id: businessId, bsettings }),
    '/txn/list': { result: [], rowCount: 0 },
    ...answers,
  })
  const services = createServices({ http })
  await services.vyxShell.loadEnvironment()
  http.asked.length = 0
  return { services, asked: http.asked }
}

export const settingsOf = (type: 'filter', id: string) => `resources.${type}.${businessId}.${id}`

/** Lets started requests come in. */
export const settled = () => new Promise((resolve) => setTimeout(resolve, 5))
