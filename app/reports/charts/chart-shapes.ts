/** The lines, areas and bars of a chart, for a plot of a given size. */
import { type ScaleLinear, scaleLinear } from 'd3-scale'
import { area, line, type SeriesPoint, stack, stackOffsetDiverging } from 'd3-shape'
import type { ShownSeries } from './chart-report'
import type { ChartPoint } from './points'

export interface Plot {
  width: number
  height: number
  points: ChartPoint[]
  series: ShownSeries[]
  type: 'line' | 'area' | 'column'
  /** Values stand upon each other. Lines never do: nobody could read them. */
  isStacked: boolean
}

/** A value in the plot: a bar, or the dot of a line. */
export interface Mark {
  series: ShownSeries
  point: ChartPoint
  value: number
  part: number
  x: number
  y: number
  width: number
  height: number
}

interface Shapes {
  y: ScaleLinear<number, number>
  /** The middle of each part of the time. */
  centers: number[]
  marks: Mark[]
  paths: { series: ShownSeries; line: string; area?: string }[]
}

/** Between the lower and the upper end of each value. */
type Layer = { series: ShownSeries; ends: [number, number][] }

export function chartShapes(plot: Plot): Shapes {
  const { width, height, points, type } = plot
  const layers = layersOf(plot)
  const ends = layers.flatMap((layer) => layer.ends.flat())
  const y = scaleLinear([Math.min(0, ...ends), Math.max(0, ...ends) || 1], [height, 0]).nice(5)
  const band = width / Math.max(1, points.length)
  const centers = points.map((_, part) => (part + 0.5) * band)
  const marks = layers.flatMap((layer, position) => marksOf(plot, layer, { y, band, position }))
  return { y, centers, marks: type === 'column' ? marks.filter(({ value }) => value !== 0) : marks, paths: pathsOf() }

  function pathsOf(): Shapes['paths'] {
    if (type === 'column') return []
    const outline = line<[number, number]>(
      (_, part) => centers[part]!,
      ([, top]) => y(top),
    )
    const filled = area<[number, number]>(
      (_, part) => centers[part]!,
      ([bottom]) => y(bottom),
      ([, top]) => y(top),
    )
    return layers.map(({ series, ends }) => ({ series, line: outline(ends) ?? '', ...(type === 'area' && { area: filled(ends) ?? '' }) }))
  }
}

function layersOf({ points, series, type, isStacked }: Plot): Layer[] {
  if (!isStacked || type === 'line') {
    return series.map((each) => ({ series: each, ends: points.map(({ values }) => [0, values[each.id] ?? 0]) }))
  }
  const stacked = stack<ChartPoint, ShownSeries>()
    .keys(series)
    .value(({ values }, { id }) => values[id] ?? 0)
    .offset(stackOffsetDiverging)(points)
  return stacked.map((layer) => ({ series: layer.key, ends: layer.map(([from, to]: SeriesPoint<ChartPoint>) => [from, to]) }))
}

function marksOf(
  { points, series, type, isStacked }: Plot,
  layer: Layer,
  { y, band, position }: { y: Shapes['y']; band: number; position: number },
): Mark[] {
  const isBar = type === 'column'
  const room = band * 0.8
  const width = isBar ? room / (isStacked ? 1 : series.length) : 0
  const offset = isBar ? band * 0.1 + (isStacked ? 0 : position * width) : band / 2
  return layer.ends.map(([from, to], part) => {
    const value = points[part]!.values[layer.series.id] ?? 0
    const [top, bottom] = isBar ? [Math.min(y(from), y(to)), Math.max(y(from), y(to))] : [y(to), y(to)]
    return { series: layer.series, point: points[part]!, value, part, x: part * band + offset, y: top, width, height: bottom - top }
  })
}

/** The value that somebody points at. */
export function markAt({ marks, centers }: Shapes, x: number, y: number): Mark | undefined {
  const away = (one: number, other: number) => Math.abs(one - other)
  const part = centers.reduce((nearest, center, index) => (away(center, x) < away(centers[nearest]!, x) ? index : nearest), 0)
  const distance = (mark: Mark) => {
    const [left, up] = [Math.max(mark.x - x, 0, x - mark.x - mark.width), Math.max(mark.y - y, 0, y - mark.y - mark.height)]
    return left + up
  }
  return marks
    .filter((mark) => mark.part === part)
    .reduce<Mark | undefined>((nearest, mark) => (!nearest || distance(mark) < distance(nearest) ? mark : nearest), undefined)
}
