import { RequestError, readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import type { ChartAnswer, ChartRow } from 'core/utils/vyx-reports-core'
import type { EmployeesReport } from 'core/utils/vyx-utility/team-answers'
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { seriesColors } from './colors'
import { type ChartPoint, chartPoints, type ReportType } from './points'
import { type BusinessClock, mapWindow, type RangeCode, type Window, windowOf } from './ranges'
import { type ChartSettings, routeOf } from './settings'

export interface ShownSeries {
  id: number | string
  name: string
  color: string
  isVisible: boolean
}

/** What the chart of a page shows. It follows its settings. */
export interface ChartReport {
  readonly points: ChartPoint[]
  readonly series: ShownSeries[]
  readonly visible: ShownSeries[]
  /** How many series there are. The server names the largest ones. */
  readonly of: number
  /** What the points are of. While another time is asked for, it is still the one before. */
  readonly window: Window | undefined
  readonly range: RangeCode
  /** Where the form is a map: what it shows, and of which time it may be. */
  readonly map: EmployeesReport | undefined
  readonly mapWindow: Window
  readonly isLoading: boolean
  readonly failure: Error | undefined
  load(): Promise<void>
  /** Asks for a part of the map's time. */
  narrow(part: Window): void
  /** Shows or hides a series. When none is left, all come back. */
  toggle(id: ShownSeries['id']): void
}

type Answer = ChartAnswer<ChartRow[] | EmployeesReport>

const retryTime = 20_000

/** `pickedIds` are the people picked below the chart: their series are the ones to show. `hidden` values are not sent. */
export function useChartReport(
  { http }: Services,
  settings: ChartSettings,
  clock: BusinessClock,
  { pickedIds, hidden }: { pickedIds(): (number | string)[]; hidden(): string[] },
): ChartReport {
  const state = shallowReactive({
    answer: undefined as Answer | undefined,
    window: undefined as Window | undefined,
    range: settings.chart.range,
    isLoading: false,
    failure: undefined as Error | undefined,
  })
  const opened = mapWindow(settings.map)
  let part = opened
  let asked = new AbortController()
  let retry: ReturnType<typeof setTimeout> | undefined

  const question = computed(() => JSON.stringify(sentSettings(settings, hidden())))
  const picked = computed(() => JSON.stringify(pickedIds()))
  watch(question, load, { immediate: true })
  watch(picked, () => (settings.chart.selectedLegends = pickedIds()))
  onScopeDispose(stop)

  const series = computed((): ShownSeries[] => {
    const all = state.answer?.series ?? []
    const { selectedLegends = [] } = settings.chart
    const chosen = all.filter(({ id }) => selectedLegends.includes(id))
    const shown = new Set((chosen.length ? chosen : all).map(({ id }) => id))
    return all.map(({ id, name }, index) => ({ id, name, color: seriesColors[index % seriesColors.length]!, isVisible: shown.has(id) }))
  })
  const visible = computed(() => series.value.filter(({ isVisible }) => isVisible))
  const values = computed(() => Object.values(state.answer?.result[0] ?? {})[0] ?? [])
  const points = computed(() => (Array.isArray(values.value) ? chartPoints(values.value, (settings.report.y ?? 'rate') as ReportType) : []))

  return {
    get points() {
      return points.value
    },
    get series() {
      return series.value
    },
    get visible() {
      return visible.value
    },
    get of() {
      return state.answer?.of ?? 0
    },
    get window() {
      return state.window
    },
    get range() {
      return state.range
    },
    get map() {
      return Array.isArray(values.value) ? undefined : values.value
    },
    mapWindow: opened,
    get isLoading() {
      return state.isLoading
    },
    get failure() {
      return state.failure
    },
    load,
    narrow(wanted) {
      part = wanted
      load()
    },
    toggle(id) {
      const shown = series.value.filter((each) => (each.id === id ? !each.isVisible : each.isVisible)).map((each) => each.id)
      settings.chart.selectedLegends = shown.length ? shown : series.value.map((each) => each.id)
    },
  }

  function stop() {
    asked.abort()
    clearTimeout(retry)
  }

  /** The newest question wins. What was shown stays until its answer is there. */
  async function load() {
    stop()
    const { signal } = (asked = new AbortController())
    Object.assign(state, { isLoading: true, failure: undefined })
    const { customRange, range, _start, _end } = settings.chart
    const window = customRange ? { from: Date.parse(_start!), to: Date.parse(_end!) } : windowOf(range, clock)
    const body = sentSettings(settings, hidden())
    Object.assign(body.chart, timesOf(window))
    if (settings.report.form === 'map') body.map = timesOf(part)
    try {
      const answer = await http.post<Answer>(routeOf(settings), body, { signal, timeout: 4 * readTimeout })
      if (!signal.aborted) Object.assign(state, { answer, window, range, isLoading: false })
    } catch (failure) {
      if (signal.aborted) return
      Object.assign(state, { failure, isLoading: false })
      if (failure instanceof RequestError && failure.status === undefined) retry = setTimeout(load, retryTime)
    }
  }
}

const timesOf = ({ from, to }: Window) => ({ _start: new Date(from).toISOString(), _end: new Date(to).toISOString() })

/** Without what only the screen needs to know, and with the ids of picked records. */
function sentSettings(settings: ChartSettings, hidden: string[]): ChartSettings {
  const { legends: _all, selectedLegends: _shown, ...chart } = settings.chart
  for (const path of hidden) delete chart[path]
  return JSON.parse(JSON.stringify({ ...settings, chart }, (_key, value) => (isPickedList(value) ? value.map(({ id }) => id) : value)))
}

const isPickedList = (value: unknown): value is { id: number }[] =>
  Array.isArray(value) && value.every((each) => typeof each === 'object' && each !== null && 'id' in each)
