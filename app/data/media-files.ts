/** Files of records. A record holds the numbers of its files, and those that are not uploaded yet as they are. */
import type { Services } from 'app/services'
import { isPlainObject, isStructured } from 'core/utils/vyx-utility/members'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'

/** A file that is not uploaded yet. */
export interface PendingMediaFile {
  type: 'fileObj'
  obj: File
}

export const pendingFile = (obj: File): PendingMediaFile => ({ type: 'fileObj', obj })

export const isPending = (value: unknown): value is PendingMediaFile => isPlainObject(value) && value.obj instanceof Blob

/** What was uploaded once keeps its number as long as the page lives, so that a second save sends only the rest. */
const uploaded = new WeakMap<File, number>()

/** Uploads one file and answers its number. `location` says where a photo was taken. */
export async function uploadFile(
  { http }: Pick<Services, 'http'>,
  { obj }: PendingMediaFile,
  { location = null, name, onProgress }: { location?: unknown; name?: unknown; onProgress?: (share: number) => void } = {},
): Promise<number> {
  const known = uploaded.get(obj)
  if (known !== undefined) return known
  const form = new FormData()
  form.append('file', obj, obj.name)
  form.append('params', JSON.stringify({ location }))
  if (name) form.append('inputName', String(name))
  const [id] = Object.values(await http.upload<Record<string, number>>('/media/upload', form, { onProgress }))
  if (id === undefined) throw new Error(`The server did not take "${obj.name}".`)
  uploaded.set(obj, id)
  return id
}

/**
 * The record with numbers in place of its files, which are uploaded one after another. When one fails, those behind it are not
 * sent, and the given record is as it was.
 */
export async function uploadMedia<Input extends object>(services: Pick<Services, 'http' | 'progress'>, userInput: Input): Promise<Input> {
  const files = getFilesList(userInput)
  const missing = files.filter(({ obj }) => !uploaded.has(obj))
  const about = { location: locationIn(userInput), name: (userInput as { name?: unknown }).name }
  const { progress } = services
  try {
    for (const [position, file] of missing.entries()) {
      progress.show({ message: `Uploading ${position + 1} of ${missing.length} – ` })
      await uploadFile(services, file, { ...about, onProgress: (share) => progress.update({ value: share * 100 }) })
    }
  } finally {
    if (missing.length > 0) progress.hide()
  }
  return files.length > 0 ? (withNumbers(userInput) as Input) : userInput
}

/** The files of a record that are not uploaded yet, wherever they lie in it. */
export function getFilesList(value: unknown): PendingMediaFile[] {
  if (isPending(value)) return [value]
  return isStructured(value) ? Object.values(value).flatMap(getFilesList) : []
}

function withNumbers(value: unknown): unknown {
  if (isPending(value)) return uploaded.get(value.obj)
  if (Array.isArray(value)) return value.map(withNumbers)
  return isPlainObject(value) ? Object.fromEntries(Object.entries(value).map(([key, member]) => [key, withNumbers(member)])) : value
}

/** The last position among the record's values, as photos carry it. */
function locationIn(record: object): unknown {
  const values = Object.values(getObjectValueByKey<object>(record, 'attributes.customFields') ?? {})
  const isPosition = (value: unknown) =>
    isPlainObject(value) && ['latitude', 'longitude', 'time'].every((key) => (value[key] ?? null) !== null)
  return values.findLast(isPosition) ?? null
}

/** A stored file as records and the folder Media name it. */
export interface StoredMedia {
  id: number | string
  name?: string | null
  /** The MIME type. */
  type?: string | null
}

/** The files at `path` of a record, in their order. Names come with the record, for lines with their whole list. */
export function filesAt(record: object, path: string, value: unknown): (PendingMediaFile | StoredMedia)[] {
  const [, list, column] = /^(.*)\[\d+\]\.([^.]+)$/.exec(path) ?? []
  const preview = getObjectValueByKey<unknown>(record, `attributes.preview.${list ?? path}`) ?? []
  const lines = Object.values(preview).flatMap((line) => (isPlainObject(line) ? (line[column!] ?? []) : []))
  const known = (list === undefined ? preview : lines) as StoredMedia[]
  const ids = [value ?? []].flat() as (PendingMediaFile | StoredMedia | number | string)[]
  return ids.map((each) => (typeof each === 'object' ? each : (known.find(({ id }) => String(id) === String(each)) ?? { id: each })))
}

/** With what "partials/show-image.html" opens a file. */
export function viewerOptions({ id, name, type }: StoredMedia) {
  return { params: { id, name: name ?? `${id}` }, animation: 'fade', type: kindOf(type) }
}

const kinds = { pdf: /pdf/, image: /jpe?g|png|webp|gif/ }

const kindOf = (type?: string | null) => Object.entries(kinds).find(([, pattern]) => pattern.test(type ?? ''))?.[0]
