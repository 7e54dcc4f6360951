import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { TxnDef } from 'core/lib/vyx-doctypes'
import { onScopeDispose, ref, shallowRef, triggerRef } from 'vue'
import { transactionsForAll } from './folder-menu'

/** "several": records are tapped one by one. "all": the records in view were taken together. */
type SelectionMode = 'several' | 'all'

/** The selected records of one list, and what may be done with all of them. */
export function createSelection(folder: Folder) {
  const mode = ref<SelectionMode>()
  /** What the user may do with each record. It is asked for once, and again when the record has changed. */
  const rights = shallowRef(new Map<unknown, TxnDef[]>())
  /** What he may do with all of them; one more record only narrows it. */
  let common: TxnDef[] | undefined

  const stop = folder.services.events.on('vyxRowsetUpdated', ({ action, data }) => {
    if (action !== 'update' || !data || !rights.value.has(data.id)) return
    rights.value.set(data.id, folder.permittedTxns(data))
    common = undefined
    triggerRef(rights)
  })
  onScopeDispose(stop, true)

  return {
    get mode() {
      return mode.value
    },
    get count() {
      return rights.value.size
    },
    get ids() {
      return [...rights.value.keys()]
    },
    get permittedTxns() {
      const { value } = rights
      common ??= transactionsForAll([...value.values()])
      return common
    },
    has: (row: Row) => rights.value.has(row.id),
    /** Starts or ends the selection of single records. */
    toggleSeveral: () => change(mode.value === 'several' ? undefined : 'several'),
    /** Takes the given records, or ends the selection. */
    toggleAll: (rows: Row[]) => (mode.value === 'all' ? change() : change('all', rows)),
    /** Takes a record in or out. After "all" one goes on by single records. */
    toggleRow(row: Row) {
      if (rights.value.delete(row.id)) common = undefined
      else add(row)
      mode.value = 'several'
      triggerRef(rights)
    },
    end: () => change(),
  }

  function change(next?: SelectionMode, rows: Row[] = []) {
    common = undefined
    rights.value = new Map()
    mode.value = next
    for (const row of rows) add(row)
  }

  function add(row: Row) {
    if ((row.id ?? null) === null) return
    const txns = folder.permittedTxns(row)
    common = common && rights.value.size > 0 ? transactionsForAll([common, txns]) : undefined
    rights.value.set(row.id, txns)
  }
}
