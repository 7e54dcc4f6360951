import { type FilterValues, filterConditions } from 'app/data/filter-values'
import type { Folder, ListTab } from 'app/data/folder-service'
import { searchPath, writeSearch } from 'app/data/namesakes'
import { withPickedIds } from 'app/data/picked-ids'
import { getPreviewTemplate, isReadable } from 'app/lists/row-preview'
import { filtersOf, type SavedFilterEntry } from 'core/brxl/components/resources/saved-filters'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { reactive, ref, shallowRef, toRaw } from 'vue'
import { namePicked, narrowings } from './narrowing'
import { dropUnusable } from './usable-view'

/** With what a folder's list is opened. */
export interface ListOptions {
  doctypeId?: string
  id?: string
  label?: string
  /** Name of the saved view that is shown. */
  queryName?: string
  /** Values to start from. Those of a view named "Default" stand for the folder's default view. */
  filterParams?: FilterValues
  /** False: the values are complete, so nothing of the default view joins them. */
  clearFilters?: boolean
  targetBusinessId?: number
  /** The link through which the folder was opened. */
  origDoctypeId?: string
  /** What the layout shows in place of the folder's records. */
  heading?: string
  /** Gets the row that is tapped, in place of opening it: somebody picks a record. */
  rowClickHandler?(row: Record<string, unknown>): unknown
}

/** What one open list shows: its filter values, and the names under which the store holds its rows. */
export type ListView = ReturnType<typeof createListView>

/** The filter page and saved views write into `values`; `apply` fetches what they ask for. */
export function createListView(
  folder: Folder,
  options: ListOptions,
  keep: (options: ListOptions) => void,
  /** A layout with such rows of its own asks for them whenever `applied` goes up. */
  fetchesItself: (values: FilterValues) => boolean = () => false,
) {
  const { tabs } = folder.kind
  const names = new Map<string | undefined, string>()
  const values = reactive(startValues(folder, options)) as FilterValues
  const search = searchField(folder)
  const queryName = ref(options.queryName)
  const heading = ref(options.heading)
  const applied = ref(0)
  const conditions = () => filterConditions(editorFields(folder), toRaw(values))
  const isLink = options.filterParams && options.queryName === undefined && options.clearFilters !== false
  const ofLink: FilterValues = isLink ? conditions() : options.origDoctypeId ? { brixel: values.brixel } : {}
  const tab = shallowRef(chosenTab())

  namePicked(folder, values)

  const view = {
    /** Each tab has its rows under a name of its own. */
    get name() {
      return takeName(tab.value)
    },
    tabs,
    get tab() {
      return tab.value
    },
    /** What was searched on one tab says nothing about the other. */
    openTab({ type }: ListTab) {
      for (const key of Object.keys(values)) delete values[key]
      Object.assign(values, startValues(folder, { filterParams: { type } }))
      queryName.value = undefined
      apply()
    },
    values,
    search,
    /** What the list leaves out. The link to the folder says its part itself, and so does a search box. */
    narrowings: (hasSearchBox: boolean) => entered().filter(({ path }) => !hasSearchBox || !search || path !== pathOf(search)),
    /** Takes back one of them, or everything that somebody entered. */
    widen(path?: string) {
      for (const each of path ? [path] : entered().map((part) => part.path)) vyxUtility.deleteObjectByPath(values, each)
      applyFilter()
    },
    get queryName() {
      return queryName.value
    },
    /** For the page and its breadcrumb, when a layout shows something else than the folder's label says. */
    get heading() {
      return heading.value
    },
    set heading(text) {
      heading.value = text
      keep({ heading: text })
    },
    /** The search box: one condition beside the others. */
    get searched() {
      return search && (vyxUtility.getObjectValueByKey<string | number>(values, pathOf(search)) ?? null)
    },
    set searched(value) {
      if (search) writeSearch(folder.ref.doctypeId, search, values, value)
    },
    /** Whether the view brings its own markup of a row. That of a grid view was never meant to be read. */
    get hasOwnRows() {
      const { template, previewTemplate } = values
      return template === 'list' && Boolean(previewTemplate) && isReadable(previewTemplate!)
    },
    get rowTemplate() {
      return view.hasOwnRows ? values.previewTemplate! : getPreviewTemplate(folder)
    },
    /** Whether somebody has narrowed the list. What a link to the folder asks for does not count. */
    get isNarrowed() {
      return Object.entries(conditions()).some(([key, value]) => !isScope(key) && !vyxUtility.isEqual(value, ofLink[key]))
    },
    /** The values as a saved view needs them. */
    plainValues: () => view.ofLayout.reduce(vyxUtility.deleteObjectByPath, plainValues()),
    /** Paths of values that only the layout uses, such as the month of a roster. */
    ofLayout: [] as string[],
    get applied() {
      return applied.value
    },
    apply,
    keepValues,
    /** Shows other values under the folder's own name. */
    applyFilter,
    close: () => names.forEach((name) => folder.giveListName(name)),
  }
  return view

  function pathOf(field: FieldDef) {
    return searchPath(folder.ref.doctypeId, field, values)
  }

  function entered() {
    void applied.value
    const ruleName = queryName.value ?? (values.title as string | undefined)
    return narrowings(folder, values, conditions(), ofLink, ruleName).filter(({ path }) => !isScope(path))
  }

  function applyFilter() {
    queryName.value = undefined
    apply()
  }

  function apply() {
    tab.value = chosenTab()
    if (tab.value) values.type = tab.value.type
    if (!fetchesItself(values)) folder.rowset(toRaw(values), takeName(tab.value))
    applied.value++
    keepValues()
  }

  /** So that a reload finds the list as it is. */
  function keepValues() {
    keep({ queryName: queryName.value, filterParams: plainValues(), clearFilters: false })
  }

  function plainValues(): FilterValues {
    return withPickedIds(editorFields(folder), toRaw(values))
  }

  function chosenTab(): ListTab | undefined {
    return tabs?.find(({ type }) => type === conditions().type) ?? tabs?.[0]
  }

  function takeName(chosen?: ListTab): string {
    const name = names.get(chosen?.type) ?? folder.takeListName(chosen?.type)
    names.set(chosen?.type, name)
    return name
  }

  function isScope(key: string): boolean {
    return scopeKeys.includes(key) || (key === 'type' && tabs !== undefined)
  }
}

const scopeKeys = ['doctypeId', 'targetBusinessId', 'queryName', 'title', 'orderBy', 'orderDir']

const editorFields = (folder: Folder) => folder.ask<FieldDef[]>('filterEditorFields', { selTxn: 'filter' }) ?? folder.filters()

function startValues(folder: Folder, { filterParams, clearFilters }: ListOptions): FilterValues {
  const usual = defaultView(folder)
  const isOwn = filterParams !== undefined && filterParams.queryName !== 'Default'
  const values = vyxUtility.clone(isOwn ? filterParams : (usual ?? {}))
  if (isOwn && clearFilters !== false && !values.template && usual?.template) {
    for (const key of ['template', 'gridCols', 'previewTemplate']) values[key] = vyxUtility.clone(usual[key]) ?? values[key]
  }
  values.template ??= 'list'
  dropUnusable(editorFields(folder), values)
  return values
}

function defaultView(folder: Folder): FilterValues | undefined {
  return viewsOf(folder).find(({ filterParams }) => filterParams.default === true)?.filterParams
}

/** What colleagues have saved for a folder of any kind. */
export const viewsOf = ({ doctypes, ref }: Folder): SavedFilterEntry[] =>
  filtersOf(ref.doctypeId, doctypes.getBsettings('resources', 'filter'))

/** Most folders are searched by number. */
const searchKeys: Record<string, string> = {
  employees: 'employeeName',
  recruitment: 'applicantName',
  partners: 'name',
  customers: 'name',
  products: 'name',
  media: 'name',
}

/** By which a folder's records are found. */
export function searchField(folder: Folder): FieldDef | undefined {
  const fields = folder.filters()
  const key = folder.kind.searchField ?? searchKeys[folder.ref.doctypeId] ?? 'id'
  return fields.find(({ id }) => id === key) ?? fields[0]
}
