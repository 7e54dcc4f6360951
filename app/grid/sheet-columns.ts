import type { Folder } from 'app/data/folder-service'
import type { ListView } from 'app/folders/list-view'
import { computed, shallowRef } from 'vue'
import { chosenColumns, gridColumns } from './grid-columns'
import type { GridColumn } from './types'

interface ColumnsOptions {
  folder: Folder
  view: ListView
  /** Called with the columns of every build. */
  configure(columns: GridColumn[]): void
}

/** The columns of an open sheet, which the user may put in another order. */
export function createSheetColumns({ folder, view, configure }: ColumnsOptions) {
  const all = shallowRef<GridColumn[]>([])
  const cellColumns = computed(() => all.value.flatMap((column) => column.children ?? column))

  return {
    get all() {
      return all.value
    },
    get withCells() {
      return cellColumns.value
    },
    build,
    order,
  }

  function build() {
    const built = gridColumns(folder, view.values)
    configure(built)
    all.value = built
  }

  /** The first drag makes a column list of the view. Hidden columns move to its front. */
  function order(ids: string[]) {
    const chosen = chosenColumns(view.values.gridCols)
    const shown = all.value.filter(({ field }) => field)
    const listed =
      chosen.length > 0 ? chosen : shown.map(({ id, label, frozen }) => ({ id, label, visible: true, cellFreeze: frozen === 'left' }))
    const placeOf = ({ id }: { id: string }) => ids.indexOf(all.value.find((column) => column.id === id)?.children?.[0]?.id ?? id)
    view.values.gridCols = [...listed].sort((one, other) => placeOf(one) - placeOf(other))
    view.keepValues()
    all.value = [...all.value].sort((one, other) => placeOf(one) - placeOf(other))
  }
}
