import type { Row } from 'app/data/vyx-rowset'
import type { TxnDef } from 'core/lib/vyx-doctypes'
import { type ComputedRef, computed, ref, shallowReactive } from 'vue'
import { transactionsForAll } from './folder-menu'
import type { Folder } from './folder-service'

/** "several": records are tapped one by one. "all": the records in view were taken together. */
export type SelectionMode = 'several' | 'all'

export type Selection = ReturnType<typeof createSelection>

/** The selected records of one list, and what may be done with all of them. */
export function createSelection(folder: Folder) {
  const mode = ref<SelectionMode>()
  /** The rights of a record are asked for once, and again when it has changed. */
  const records = shallowReactive(new Map<unknown, { row: Row; rights: ComputedRef<TxnDef[]> }>())
  const permitted = computed(() => transactionsForAll([...records.values()].map(({ rights }) => rights.value)))

  return {
    get mode() {
      return mode.value
    },
    get count() {
      return records.size
    },
    get ids() {
      return [...records.keys()]
    },
    get permittedTxns() {
      return permitted.value
    },
    has: (row: Row) => records.has(row.id),
    /** Starts or ends the selection of single records. */
    toggleSeveral() {
      change(mode.value === 'several' ? undefined : 'several')
    },
    /** Takes the given records, or ends the selection. */
    toggleAll(rows: Row[]) {
      change(mode.value === 'all' ? undefined : 'all')
      if (mode.value) for (const row of rows) add(row)
    },
    /** Takes a record in or out. After "all" one goes on by single records. */
    toggleRow(row: Row) {
      if (!records.delete(row.id)) add(row)
      mode.value = 'several'
    },
    end: () => change(undefined),
  }

  function change(next?: SelectionMode) {
    records.clear()
    mode.value = next
  }

  function add(row: Row) {
    if ((row.id ?? null) === null) return
    const rights = computed(() => folder.permittedTxns(folder.services.vyxRowset.follow(row)))
    records.set(row.id, { row, rights })
  }
}
