import { shallowReactive } from 'vue'

export interface HelpEntry {
  id: unknown
  /** The id of its header; a header has none. */
  parent?: unknown
  text: string
  /** What a chosen entry does. */
  run?(): void
}

/** A list of headers, of which one at a time shows its entries. Each screen has its own; its grid fills it. */
export interface HelpMenu {
  /** Each header followed by its entries. */
  readonly menuList: HelpEntry[]
  /** Replaces the content. An entry whose header has not come before it is dropped. */
  add(entries: HelpEntry[]): void
  delete(entry: HelpEntry): void
  clear(): void
  isEmpty(): boolean
  resetMenu(): void
  isVisible(entry: HelpEntry): boolean
  isExpanded(entry: HelpEntry): boolean
  /** Opens or closes a header. An entry does its work and answers true, after which the list closes. */
  handleMenuClick(entry: HelpEntry): boolean
}

export function createHelpMenu(): HelpMenu {
  const menuList = shallowReactive<HelpEntry[]>([])
  const state = shallowReactive<{ expanded?: HelpEntry }>({})
  const isExpanded = (entry: HelpEntry) => state.expanded?.id === entry.id && isHeader(entry)
  const resetMenu = () => {
    state.expanded = undefined
  }

  return {
    menuList,
    add(entries) {
      if (!Array.isArray(entries)) return
      menuList.splice(0, menuList.length, ...underTheirHeaders(entries))
      resetMenu()
    },
    delete({ id }) {
      const position = menuList.findIndex((entry) => entry.id === id)
      if (position >= 0) menuList.splice(position, 1)
    },
    clear: () => void menuList.splice(0),
    isEmpty: () => menuList.length === 0,
    resetMenu,
    isVisible: (entry) => isHeader(entry) || (state.expanded !== undefined && entry.parent === state.expanded.id),
    isExpanded,
    handleMenuClick(entry) {
      if (!isHeader(entry)) {
        entry.run?.()
        return true
      }
      state.expanded = isExpanded(entry) ? undefined : entry
      return false
    },
  }
}

const isHeader = ({ parent }: HelpEntry) => parent === undefined || parent === null

function underTheirHeaders(entries: HelpEntry[]): HelpEntry[] {
  const groups: HelpEntry[][] = []
  for (const entry of entries) {
    if (isHeader(entry)) groups.push([entry])
    else for (const group of groups) if (group[0]!.id === entry.parent) group.push(entry)
  }
  return groups.flat()
}
