import { RequestError } from 'app/data/http'
import { createServices, type Services } from 'app/services'
import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import type { BusinessSettings } from 'core/lib/vyx-doctypes'
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpenPage } from '.'

/** Pages that exist here, and whether they are steps of the way. */
const pageFiles: Record<string, boolean> = {
  'partials/folders.html': false,
  'partials/tracking-list.html': true,
  'partials/settings.html': true,
  'partials/tracking-details.html': true,
  'partials/note.html': false,
}
// Vitest lifts this call above the imports, when `pageFiles` has no value yet. That works because
// the functions read it only when they are called.
vi.mock('../pages', () => ({
  // Asks for the key, not the value: "partials/note.html" maps to false and still exists, it just
  // never records itself.
  hasPage: (address: string) => address in pageFiles,
  loadPage: async () => ({}),
  fullPagePath: (name: string) => `partials/${name}`,
}))

/**
 * Serves both as the id of the other business and as the id of the folder that leads into it.
 */
const partner = 77
const { bsettings, env } = newBusinessArgs()
/**
 * Adds a folder 77 that holds the other business's `partners` list. The spreads copy the levels
 * above it, so `bsettings` stays as it was for `ofPartner` below.
 */
const shared = { ...bsettings!, folders: { ...bsettings!.folders, folder: { ...bsettings!.folders!.folder, [partner]: { partners: {} } } } }

let services: Services
/**
 * Bottom page first. `setPages` puts a new array here, so read the variable again after a move
 * instead of holding on to the array.
 */
let shown: OpenPage[]
/** Businesses whose settings the server does not give. */
let lost: number[]

/** Stands for the element on the screen: it makes the page on top, which may record itself. */
function createStack() {
  // Pages that have been on top before. One that is uncovered again must not record itself a
  // second time.
  const made = new Set<OpenPage>()
  const makeTop = () => {
    const top = shown.at(-1)!
    // Recording happens while the move is still running, so what `record` queues can only run
    // after it.
    if (!made.has(top) && pageFiles[top.address]) services.navigator.record(top)
    made.add(top)
    return Promise.resolve(true)
  }
  return {
    push: (_view: unknown, props: { page: OpenPage }) => {
      shown.push(props.page)
      return makeTop()
    },
    setPages: (views: { componentProps: { page: OpenPage } }[]) => {
      shown = views.map(({ componentProps }) => componentProps.page)
      return makeTop()
    },
    // Taking pages away can bring up one that has not been on top yet, so this too ends in
    // `makeTop`.
    removeIndex: (start: number, count: number) => {
      shown.splice(start, count)
      return makeTop()
    },
  }
}

/**
 * Signs in and opens the app. `kept` is the content of the local store; it is returned so that a
 * test can change it and hand it to the next start.
 */
async function start(settings: BusinessSettings = shared, kept = new Map<string, string>()) {
  // A request for settings without an owner falls back to the own business through the default
  // value. With owner 77 it gets `ofPartner`.
  const replies: Record<string, (filters: { ownerBusinessId?: number }) => unknown[]> = {
    '/shells/list': () => [{ id: 1, env: { ...env, businessId } }],
    '/shells/business-env-list': ({ ownerBusinessId: id = businessId }) => [{ id, bsettings: id === businessId ? settings : ofPartner }],
    '/shells/partner-env-list': () => [{ id: 3, groups: ['team'] }],
  }
  const post = async (route: string, body: { filters: { ownerBusinessId?: number } }) => {
    // A request without an owner gives undefined here, which is never in `lost`, so the own
    // settings still arrive.
    if (lost.includes(body.filters.ownerBusinessId!)) throw new RequestError('No network connection')
    const result = replies[route]!(body.filters)
    return { result, rowCount: result.length }
  }
  // Objects are stored as JSON text, which lets tests compare or edit the stored way as a string.
  const localStore = {
    get: (key: string) => kept.get(key),
    set: (key: string, value: unknown) => void kept.set(key, typeof value === 'object' ? JSON.stringify(value) : String(value)),
    remove: (key: string) => void kept.delete(key),
    removeAll: () => kept.clear(),
  }
  shown = []
  services = createServices({
    http: { get: vi.fn(), getFile: vi.fn(), post: post as never, postStreamed: vi.fn(), upload: vi.fn() },
    localStore,
  })
  services.session.createSession({ employeeId: 5, businessId })
  services.navigator.attach(createStack() as never)
  await Promise.all([services.vyxShell.loadEnvironment(), services.vyxDoctypeService.load()])
  // Comes last: the home screen is chosen by the session and by the business in the loaded
  // environment, and the pages need the attached element.
  await services.navigator.restore()
  return kept
}

/**
 * The own settings, filed under the other business: what lies at `[type][businessId]` moves to
 * `[type][77]`. `start` reads this constant although it stands above it, which works as tests run
 * after the whole module.
 */
const ofPartner = Object.fromEntries(
  Object.entries(bsettings!).map(([application, types]) => [
    application,
    Object.fromEntries(Object.entries(types).map(([type, byBusiness]) => [type, { [partner]: byBusiness[businessId] }])),
  ]),
)
const addresses = () => shown.map(({ address }) => address.slice('partials/'.length, -'.html'.length))
/**
 * Folders are named by their id. Pages have none and show their file name.
 */
const crumbs = () => services.navigator.breadcrumbs.map(({ folderId, path }) => folderId ?? path)
const steps = () => services.navigator.viewStates.map(({ folderId, path }) => folderId ?? path)

// `start` leaves `lost` alone, so that a test can set it between two starts. It therefore has to
// be emptied here.
beforeEach(() => {
  lost = []
})

/** Walks as a user would: containers and folders by id, pages by file name. */
async function walk(...way: string[]) {
  for (const step of way) {
    if (step.endsWith('.html')) await services.navigator.openPage(`partials/${step}`, { label: step })
    else await services.navigator.openFolder(step)
  }
}

test('leads into containers, folders and pages, and back by the same steps', async () => {
  await start()
  const { navigator } = services
  expect(addresses()).toEqual(['folders'])
  expect(navigator.canGoBack()).toBe(false)
  await walk('erp', 'partnersContainer', 'customers', 'tracking-details.html')
  expect(crumbs()).toEqual(['erp', 'partnersContainer', 'customers', 'tracking-details.html'])
  expect(addresses()).toEqual(['folders', 'tracking-list', 'tracking-details'])
  expect(shown[1]!.options).toEqual({
    doctypeId: 'partners',
    origDoctypeId: 'customers',
    label: 'Customers',
    filterParams: { brixel: 'groups contains "customers"' },
  })
  // Two containers on the home screen plus position 2 of the top page make 4. Two steps back close
  // the pages, the next two take the containers off the way.
  const depths: number[] = []
  while (navigator.canGoBack()) {
    depths.push(navigator.depth)
    await navigator.back()
  }
  expect(depths).toEqual([4, 3, 2, 1])
  expect(steps()).toEqual([])
  expect(navigator.tiles.map(({ id }) => id)).toEqual(['erp', 'fieldAutomation'])
})

test('a page that is no step closes without touching the way', async () => {
  await start()
  await walk('erp', 'invoices')
  // The same object, not just an equal one: `goTo` finds the page of a breadcrumb by identity.
  expect(services.navigator.current).toBe(services.navigator.breadcrumbs[1])
  await services.navigator.push('partials/note.html')
  expect(services.navigator.current).toBeUndefined()
  expect(steps()).toEqual(['erp', 'invoices'])
  await services.navigator.back()
  expect(steps()).toEqual(['erp', 'invoices'])
  expect(addresses()).toEqual(['folders', 'tracking-list'])
})

test('a folder that is opened again leaves its earlier place', async () => {
  await start()
  await walk('erp', 'invoices', 'settings.html', 'invoices')
  // Nobody waits for the removal of the earlier list, which `addStep` puts in line. This push
  // queues behind it, so the list is gone when the checks run.
  await services.navigator.push('partials/note.html')
  expect(steps()).toEqual(['erp', 'settings.html', 'invoices'])
  expect(addresses()).toEqual(['folders', 'settings', 'tracking-list', 'note'])
})

test('a reload opens the same pages', async () => {
  const kept = await start()
  await walk('erp', 'partnersContainer', 'customers', 'settings.html')
  const stored = kept.get('viewStateStack')
  await start(shared, kept)
  expect(crumbs()).toEqual(['erp', 'partnersContainer', 'customers', 'settings.html'])
  expect(addresses()).toEqual(['folders', 'tracking-list', 'settings'])
  expect(shown.at(-1)!.options.label).toBe('settings.html')
  expect(kept.get('viewStateStack')).toBe(stored)
  // The first step back closes the settings, the second the list. The home screen then shows the
  // container that was restored with them.
  await services.navigator.back()
  await services.navigator.back()
  expect(services.navigator.tiles.map(({ id }) => id)).toContain('customers')
})

test('a reload ends at home when a folder of the way is gone', async () => {
  const kept = await start()
  await walk('erp', 'invoices')
  // Only the last step becomes unknown, yet the whole way is given up: one lost folder sends
  // `restore` to `home`, which empties the way.
  kept.set('viewStateStack', kept.get('viewStateStack')!.replaceAll('invoices', 'formerFolder'))
  await start(shared, kept)
  expect(addresses()).toEqual(['folders'])
  expect(kept.get('viewStateStack')).toBe('[]')
})

test('folders of another business are other places than the own ones', async () => {
  const kept = await start()
  const { navigator } = services
  await walk('erp', 'partnersContainer', 'partners')
  await navigator.openFolder(partner, { targetBusinessId: partner })
  // The own `partners` list is missing here because a container opens on the home screen. That
  // closes the list, and its step goes with it.
  expect(steps()).toEqual(['erp', 'partnersContainer', partner])
  expect(addresses()).toEqual(['folders'])
  expect(navigator.tiles).toMatchObject([{ id: 'partners', targetBusinessId: partner }])
  await navigator.openFolder('partners', { targetBusinessId: partner })
  expect(shown.at(-1)!.options).toMatchObject({ doctypeId: 'partners', targetBusinessId: partner })

  await start(shared, kept)
  expect(shown.at(-1)!.options).toMatchObject({ doctypeId: 'partners', targetBusinessId: partner })
})

test('a business that does not answer keeps nobody from the rest', async () => {
  const kept = await start()
  await walk('erp')
  await services.navigator.openFolder(partner, { targetBusinessId: partner })
  lost = [partner]
  await start(shared, kept)
  expect(services.dialogs.open?.message).toBe('No network connection')
  expect(steps()).toEqual(['erp'])
  services.dialogs.open?.answer()
  // The settings are asked for before the move begins. When they fail, `openFolder` returns early
  // and the way stays untouched.
  await services.navigator.openFolder('partners', { targetBusinessId: partner })
  expect(steps()).toEqual(['erp'])
})

test('a breadcrumb leads to its container, or to a fresh instance of its page', async () => {
  await start()
  const { navigator } = services
  await walk('erp', 'partnersContainer', 'customers', 'settings.html', 'tracking-details.html')
  const list = shown[1]
  // Breadcrumb 2 belongs to the page at position 1. A new page with the same options takes its
  // place and its step, while the steps of the two pages above are dropped.
  await navigator.goTo(navigator.breadcrumbs[2]!)
  expect(steps()).toEqual(['erp', 'partnersContainer', 'customers'])
  expect(addresses()).toEqual(['folders', 'tracking-list'])
  expect(shown[1]).not.toBe(list)
  expect(shown[1]!.options).toEqual(list!.options)
  // No open page carries the step of a container, so this goes to the home screen and cuts the way
  // after index 0.
  await navigator.goTo(navigator.breadcrumbs[0]!)
  expect(steps()).toEqual(['erp'])
  expect(addresses()).toEqual(['folders'])
})

test('a single module opens by itself, and nothing lies before it', async () => {
  const { bsettings: oneModule } = newBusinessArgs(env, { erp: true, fieldAutomation: false })
  await start(oneModule)
  const { navigator } = services
  // The module counts as a step but not as a way back: 1 container + position 0 - 1 = 0. With the
  // invoices open it is 1 + 1 - 1 = 1.
  expect(steps()).toEqual(['erp'])
  expect(navigator.canGoBack()).toBe(false)
  await walk('invoices')
  expect(navigator.canGoBack()).toBe(true)
  await navigator.home()
  expect(steps()).toEqual(['erp'])
})

test('a page that a link opens before any module is left for the single module', async () => {
  const { bsettings: oneModule } = newBusinessArgs(env, { erp: true, fieldAutomation: false })
  await start(oneModule, new Map([['viewStateStack', '[{"path":"settings.html"}]']]))
  const { navigator } = services
  expect(addresses()).toEqual(['folders', 'settings'])
  // The way begins with a page, not with the module, so nothing is subtracted and the depth is 0 +
  // 1 = 1. Going back empties the way, and only then does the module open by itself.
  expect(navigator.canGoBack()).toBe(true)
  await navigator.back()
  expect(steps()).toEqual(['erp'])
  expect(navigator.canGoBack()).toBe(false)
})

test('going back to a page that is open', async () => {
  await start()
  const { navigator } = services
  await walk('settings.html', 'invoices', 'tracking-details.html')
  const settings = shown[1]
  await navigator.push('partials/note.html')
  expect(navigator.find('partials/settings.html')).toBe(1)
  // With `keep`, everything above position 1 is cut and the page object itself remains. Without
  // it, a new page is put there, with just the options of this call.
  await navigator.backTo('partials/settings.html', { keep: true })
  expect(shown).toEqual([expect.anything(), settings])
  await walk('invoices')
  await navigator.backTo('partials/settings.html', { fresh: true })
  expect(addresses()).toEqual(['folders', 'settings'])
  expect(shown[1]!.options).toEqual({ fresh: true })
  expect(steps()).toEqual(['settings.html'])
})

test('a page that replaces a step takes it over', async () => {
  const kept = await start()
  await walk('settings.html')
  // The note would not record itself, but `show` hands it the step of the page at its position.
  // Closing it therefore removes that step.
  await services.navigator.replace('partials/note.html')
  expect(steps()).toEqual(['settings.html'])
  await services.navigator.back()
  expect(kept.get('viewStateStack')).toBe('[]')
})

test('a link opens its page above the way that was left', async () => {
  const kept = await start()
  await walk('erp', 'settings.html')
  // The stored way already ends in the same file, so the link takes the place of that last step
  // instead of adding another. `fromDeepLink` is taken out before the options reach the page.
  await services.navigator.openPage('partials/settings.html', { tab: 2, fromDeepLink: true })
  expect(addresses()).toEqual(['folders', 'settings'])
  expect(shown.at(-1)!.options).toEqual({ tab: 2 })
  await services.navigator.back()
  expect(JSON.parse(kept.get('viewStateStack')!)).toMatchObject([{ folderId: 'erp' }])
})

test('what cannot be opened is told, and the user stays or comes home', async () => {
  await start()
  const { dialogs, navigator } = services
  await walk('erp')
  await navigator.push('partials/modules.html')
  expect(dialogs.notice).toBe('This page is not available yet.')
  expect(steps()).toEqual(['erp'])
  // Unlike an unknown address, which is refused before any move, an unknown folder is noticed
  // within the move and leads home, which empties the way.
  await navigator.openFolder('formerFolder')
  expect(dialogs.notice).toBe('This folder is no longer available.')
  expect(steps()).toEqual([])
})

test('the "More" list holds the neighbours, and a container of it opens on the home screen', async () => {
  await start()
  await walk('erp', 'invoices')
  const more = services.vyxShell.getAvailablePageLinks('invoices').map(({ id }) => id)
  expect(more).toContain('partnersContainer')
  expect(more).not.toContain('invoices')
  await walk('partnersContainer')
  expect(steps()).toEqual(['erp', 'partnersContainer'])
  expect(addresses()).toEqual(['folders'])
})

test('moves that are asked at once follow one another', async () => {
  await start()
  const { navigator } = services
  // The pop closes the settings, as it was asked last. Run out of line, it could find only the
  // home screen.
  await Promise.all([navigator.push('partials/note.html'), navigator.push('partials/settings.html'), navigator.pop()])
  expect(addresses()).toEqual(['folders', 'note'])
})

test('the tiles follow the settings', async () => {
  await start()
  const { navigator, vyxShell } = services
  expect(navigator.tiles.map(({ id }) => id)).toEqual(['erp', 'fieldAutomation'])
  const { bsettings: oneModule } = newBusinessArgs(env, { erp: false, fieldAutomation: true })
  // No move follows: the tiles are computed from the settings, and with an empty way they are the
  // root entries.
  await vyxShell.updateBusinessEnvData({ id: businessId, bsettings: oneModule! })
  expect(navigator.tiles.map(({ id }) => id)).toEqual(['fieldAutomation'])
})

test('a page with unsaved work is asked before anything closes it, and covering it asks nothing', async () => {
  await start()
  const { navigator } = services
  const asked: string[] = []
  const guard = (page: OpenPage, answer: () => boolean) => {
    page.mayLeave = async () => {
      asked.push(page.address)
      return answer()
    }
  }
  await walk('erp', 'invoices', 'settings.html')
  let mayGo = false
  // Passed as a function, so the guard gives the new answer once `mayGo` changes below.
  guard(shown[1]!, () => mayGo)
  guard(shown[2]!, () => true)
  await navigator.push('partials/note.html')
  expect(asked).toEqual([])

  const before = [addresses(), steps(), navigator.tiles]
  // The breadcrumbs are looked up when a move runs, not when this table is built.
  const moves: Record<string, () => Promise<void>> = {
    home: () => navigator.home(),
    'a breadcrumb': () => navigator.goTo(navigator.breadcrumbs[1]!),
    'the breadcrumb of a container': () => navigator.goTo(navigator.breadcrumbs[0]!),
    'the same folder again': () => navigator.openFolder('invoices'),
    'another container': () => navigator.openFolder('partnersContainer'),
    'the list again': () => navigator.backTo('partials/tracking-list.html', { fresh: true }),
    'a link': () => navigator.openPage('partials/settings.html', { fromDeepLink: true }),
    'a fresh start': () => navigator.reset('partials/note.html'),
  }
  for (const [name, move] of Object.entries(moves)) {
    await move()
    expect([addresses(), steps(), navigator.tiles], name).toEqual(before)
  }
  // The list is asked once for each of the eight moves, whether it would be replaced, closed or
  // left for home.
  expect(asked.filter((address) => address.includes('list'))).toHaveLength(Object.keys(moves).length)
  // A refusal rejects with `PageStays`, which `move` swallows, so the user sees no alert.
  expect(services.dialogs.open).toBeUndefined()

  asked.length = 0
  mayGo = true
  await navigator.goTo(navigator.breadcrumbs[1]!)
  // The page on top is asked first.
  expect(asked).toEqual(['partials/settings.html', 'partials/tracking-list.html'])
  expect(addresses()).toEqual(['folders', 'tracking-list'])

  asked.length = 0
  // The breadcrumb made a fresh list, and the guard stayed with the old object.
  guard(shown[1]!, () => true)
  await walk('settings.html', 'invoices')
  // Asked once, though the earlier list is removed by a later turn: `addStep` drops it without
  // asking again.
  expect(asked).toEqual(['partials/tracking-list.html'])
  expect(addresses()).toEqual(['folders', 'settings', 'tracking-list'])
})

test('an answer that arrives late moves its own page only', async () => {
  await start()
  const { navigator } = services
  await walk('erp', 'invoices')
  await navigator.push('partials/note.html')
  const gone = shown.at(-1)!
  await navigator.back()
  await navigator.close(gone)
  // The request is noted on the closed page itself, and `showNext` looks only at the page on top,
  // so nothing opens.
  await navigator.replacePage(gone, 'partials/tracking-details.html')
  expect(addresses()).toEqual(['folders', 'tracking-list'])

  await navigator.push('partials/note.html')
  const covered = shown.at(-1)!
  await walk('settings.html')
  // The request waits in `next` of the covered note until the settings above it are closed.
  await navigator.replacePage(covered, 'partials/tracking-details.html')
  expect(addresses()).toEqual(['folders', 'tracking-list', 'note', 'settings'])
  await navigator.back()
  expect(addresses()).toEqual(['folders', 'tracking-list', 'tracking-details'])

  const list = shown[1]!
  // Removes a page from the middle along with its step. The details page above it came through
  // `replacePage` and has no step of its own.
  await navigator.close(list)
  expect(addresses()).toEqual(['folders', 'tracking-details'])
  expect(steps()).toEqual(['erp'])
})

test('what a page keeps adds to what it kept before, also after a reload', async () => {
  const kept = await start()
  await walk('erp', 'invoices')
  services.navigator.keep(shown.at(-1)!, { filter: 'a', order: 'name' })
  // Merged key by key: `filter` is overwritten while `order` survives. The merged options are also
  // written to the step, from which the reload takes them.
  services.navigator.keep(shown.at(-1)!, { filter: 'b' })
  await start(shared, kept)
  expect(shown.at(-1)!.options).toMatchObject({ filter: 'b', order: 'name' })
})
