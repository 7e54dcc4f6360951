import type { Services } from 'app/services'
import { computed, shallowRef } from 'vue'
import type { FolderEntry } from './folder-entries'
import { breadcrumbsOf, readViewStates, type ViewState } from './view-states'

const storedUnder = 'viewStateStack'

/** The steps that lead to where the user stands, containers first, and what is stored of them for the next visit. */
export function createRecordedWay({ localStore, session, vyxShell }: Pick<Services, 'localStore' | 'session' | 'vyxShell'>) {
  const steps = shallowRef<ViewState[]>([])
  const containers = computed(() => steps.value.filter(isContainer))
  const breadcrumbs = computed(() => breadcrumbsOf(steps.value, (step) => entryOf(step)?.type))

  return {
    get steps() {
      return steps.value
    },
    /** They have no page of their own: the home screen shows the last one. */
    get containers() {
      return containers.value
    },
    get breadcrumbs() {
      return breadcrumbs.value
    },
    /** Changes the steps of this visit alone. */
    show,
    store,
    keep(next: ViewState[]) {
      show(next)
      store(next)
    },
    stored: () => readViewStates(localStore.get(storedUnder)),
    entryOf,
    isContainer,
    /** Whether the folder of a step is no longer there for this person. */
    isGone: (step?: ViewState) => step?.folderId !== undefined && !entryOf(step)?.enabled,
  }

  function show(next: ViewState[]) {
    steps.value = next
  }

  function store(way: ViewState[]) {
    localStore.set(storedUnder, way)
  }

  function isContainer(step: ViewState): boolean {
    return entryOf(step)?.type === 'folderContainer'
  }

  function entryOf({ folderId, pageOptions }: ViewState): FolderEntry | undefined {
    return folderId === undefined || !session.isLoggedIn() ? undefined : vyxShell.getFolderById(folderId, pageOptions.targetBusinessId)
  }
}
