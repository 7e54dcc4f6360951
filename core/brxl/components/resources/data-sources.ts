/** The named sources from which selects and document pickers take their options. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { ClientConfig, DataSourceDef, DoctypeArgs, FieldSource, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { keptPerSettings, readSettings, templateIdOf } from '../settings'

type DataSources = Record<string, DataSourceDef>

/** What every business has, by the kind of folder whose records are offered. Shared by all, so read only. */
const systemDataSources: DataSources = {
  devices: { doctypeId: 'devices', url: '/devices/list', service: 'vyxDevicesService', rowTemplateUrl: 'partials/devices-row.html' },
  tracking: { url: '/tracking/list', service: 'vyxTrackingService', rowTemplateUrl: 'partials/tracking-row.html' },
  media: { doctypeId: 'media', url: '/media/list', service: 'vyxMediaService', rowTemplateUrl: 'partials/media-row.html' },
}

const kept = keptPerSettings<DataSources>()
const reported = new Set<string>()

/** The system sources with the business's own laid over them. The business's entries are the stored ones: read only. */
export function getDataSources(args: DoctypeArgs): DataSources {
  return kept(args, 'datasources', () =>
    vyxUtility.merge(vyxUtility.clone(systemDataSources), readSettings(args, 'resources', 'datasource')),
  )
}

/** The `source` of a field for its `datasource`: a name, an inline source, or nothing. */
export function makeDataSource(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, datasource: string | FieldSource | null | undefined) {
  if (typeof datasource !== 'string') return datasource
  const stored = vyxUtility.getObjectValueByKey<DataSourceDef>(getDataSources(args), [datasource])
  if (!stored) return missingSource(args, datasource)
  const source: DataSourceDef = vyxUtility.clone(stored)
  if (source.doctypeId) completeFromKind(source, sourceOfKind(vyxDoctypes, args, templateIdOf(args, source.doctypeId)))
  return source as FieldSource
}

/** A source that is always fetched from the server takes only the route, so that no folder service answers for it. */
function completeFromKind(source: Record<string, unknown>, kind: DataSourceDef) {
  const offered = source.forceServerFetch === true ? { url: kind.url } : kind
  for (const [key, value] of Object.entries(offered)) source[key] ??= value
}

/** Kinds without a system source are reached by their own list route. */
function sourceOfKind(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, kind: string): DataSourceDef {
  if (Object.hasOwn(systemDataSources, kind)) return systemDataSources[kind]
  const url = askFolder<ClientConfig>(vyxDoctypes, args, kind, 'clientConfig')?.urls?.list
  if (!url) return {}
  return { url, service: `vyx${kind[0].toUpperCase()}${kind.slice(1)}Service`, rowTemplateUrl: `partials/${kind}-row.html` }
}

/** A deleted source leaves its fields with nothing to offer. */
function missingSource(args: DoctypeArgs, name: string): FieldSource {
  const place = `${args.businessId}/${name}`
  if (!reported.has(place)) vyxUtility.log(`data source ${name} of business ${args.businessId} does not exist`)
  reported.add(place)
  return { data: [] }
}
