import { useEvent } from 'app/data/use-event'
import type { Row } from 'app/data/vyx-rowset'
import { useServices } from 'app/services'
import type { Filter } from 'core/utils/vyx-template'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { chooseColumns, numberLines } from './row-columns'

/** From this width on a record takes one line. In "rem", because larger text needs a wider screen. */
const leastWidth = 62.5
/** Both edges, and a bar for scrolling. */
const edges = 3
const gap = 1.5
const widestHeading = 20
const widestColumn = 16
/** So many rows choose the columns, which then stay while one scrolls. A shorter list chooses anew when it changes. */
const sampled = 50

interface List {
  name: string
  /** Markup of a row. */
  template: string
  filters: Record<string, Filter>
}

/** The columns of a list, by the width of the screen and the rows that it begins with. None where rows are cards. */
export function useColumns(list: () => List) {
  const { vyxRowset, vyxShell } = useServices()
  const sample = shallowRef<Row[]>([])
  const screen = ref(measureScreen())
  const measure = () => (screen.value = measureScreen())
  addEventListener('resize', measure)
  onScopeDispose(() => removeEventListener('resize', measure))

  const takeSample = () => (sample.value = (vyxRowset.arr(list().name) ?? []).slice(0, sampled).filter((row) => row !== null))
  useEvent('vyxRowsetInitialized', ({ name }) => name === list().name && takeSample())
  // What somebody has changed may be wider, such as "approved" after "created".
  useEvent('vyxRowsetUpdated', ({ name, action }) => name === list().name && action === 'update' && takeSample())
  watch(() => list().name, takeSample, { immediate: true })
  watch(
    () => vyxRowset.changes(list().name),
    () => sample.value.length < sampled && takeSample(),
  )

  const numbered = computed(() => numberLines(list().template))
  const layout = computed(() => {
    const { width, rem } = screen.value
    if (width < leastWidth * rem || sample.value.length === 0) return { columns: [], widths: [] }
    const { filters } = list()
    const widthOf = textMeasure()
    const headings = sample.value.map((row) => widthOf(`[ ${row.id} ] - ${filters.vyxHeading!(row)}`) * boldness)
    const heading = Math.min(widestHeading * rem, Math.max(...headings))
    const date = widthOf('00-Mmm-0000')
    const room = { width: width - (edges + gap) * rem - heading - date, widest: widestColumn * rem, gap: gap * rem, widthOf }
    const columns = chooseColumns(numbered.value.lines, sample.value, room, { timezone: vyxShell.getEnv().timezone, filters })
    return { columns, widths: [heading, ...columns.map((column) => column.width), date] }
  })
  /** Rows take their places from here, so that none is drawn again when the columns change. */
  const style = computed(() => {
    const { columns, widths } = layout.value
    const places = columns.flatMap(({ line, isFigure }, position) => [
      [`--at-${line}`, position + 2],
      [`--show-${line}`, 'block'],
      [`--side-${line}`, isFigure ? 'right' : 'left'],
    ])
    const shares = widths.map((width) => `minmax(0, ${Math.ceil(width)}fr)`).join(' ')
    return { '--columns': shares, '--column-gap': `${gap}rem`, ...Object.fromEntries(places) }
  })
  return { template: computed(() => numbered.value.template), columns: computed(() => layout.value.columns), style }
}

const measureScreen = () => ({ width: innerWidth, rem: Number.parseFloat(getComputedStyle(document.documentElement).fontSize) })

/** Bold letters are wider. */
const boldness = 1.1

function textMeasure(): (text: string) => number {
  const context = document.createElement('canvas').getContext('2d')!
  context.font = getComputedStyle(document.body).font
  return (text) => context.measureText(text).width
}
