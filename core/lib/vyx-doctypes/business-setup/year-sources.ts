import { readSettings } from 'core/brxl/components/settings'
import type { DataSourceDef, DoctypeArgs } from '../types'

const yearLists = ['year', 'arrearYear']

/** The lists of years that end before `untilYear`, with the missing ones added. What the business put there stays. */
export function yearSources(args: DoctypeArgs) {
  return (untilYear: number): DataSourceDef[] => {
    const stored = readSettings<DataSourceDef>(args, 'resources', 'datasource')
    return yearLists.flatMap((id) => withYears(stored[id], untilYear) ?? [])
  }
}

/** Nothing where the list is complete, or no longer a list of years. */
function withYears(source: DataSourceDef | undefined, untilYear: number): DataSourceDef | undefined {
  if (!source || source.doctypeId || !Array.isArray(source.data)) return undefined
  const known = source.data.map(({ id }) => Number(id)).filter((year) => year > 0)
  if (known.length === 0) return undefined
  const first = Math.min(...known)
  const missing = Array.from({ length: Math.max(0, untilYear - first + 1) }, (_, index) => first + index).filter(
    (year) => !known.includes(year),
  )
  if (missing.length === 0) return undefined
  return { ...source, data: [...source.data, ...missing.map((year) => ({ id: String(year), label: String(year) }))] }
}
