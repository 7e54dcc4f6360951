/** Files of records. A record holds the numbers of its files, and those that are not uploaded yet as they are. */
import type { Services } from 'app/services'
import { isPlainObject, isStructured } from 'core/utils/vyx-utility/members'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { UploadOptions } from './send-form'

/** A file that is not uploaded yet. */
export interface PendingMediaFile {
  type: 'fileObj'
  obj: File
}

export const pendingFile = (obj: File): PendingMediaFile => ({ type: 'fileObj', obj })

export const isPending = (value: unknown): value is PendingMediaFile => isPlainObject(value) && value.obj instanceof Blob

/** A file on the server. It keeps one that no record names for seven days. */
export interface Upload {
  id: number
  /** Milliseconds since 1970. */
  uploadedAt: number
}

const longestStay = 6 * 24 * 3600_000

/** Whether a record may still name it. */
export function isStillThere({ uploadedAt }: Partial<Upload>): boolean {
  const age = Date.now() - (uploadedAt ?? 0)
  return age >= 0 && age < longestStay
}

/** What was uploaded once keeps its number, so that a second save sends only the rest. */
const uploads = new WeakMap<File, Upload>()

export function uploadOf(file: File): Upload | undefined {
  const upload = uploads.get(file)
  return upload && isStillThere(upload) ? upload : undefined
}

/** What the server is told about a file, and how the upload goes on. */
interface FileOptions extends UploadOptions {
  location?: unknown
  name?: unknown
}

/** Uploads one file and answers its number. `location` says where a photo was taken. */
export async function uploadFile(
  { http }: Pick<Services, 'http'>,
  { obj }: PendingMediaFile,
  { location = null, name, ...options }: FileOptions = {},
): Promise<number> {
  const known = uploadOf(obj)
  if (known) return known.id
  const form = new FormData()
  form.append('file', obj, obj.name)
  form.append('params', JSON.stringify({ location }))
  if (name) form.append('inputName', String(name))
  const [id] = Object.values(await http.upload<Record<string, number>>('/media/upload', form, options))
  if (id === undefined) throw new Error(`The server did not take "${obj.name}".`)
  uploads.set(obj, { id, uploadedAt: Date.now() })
  return id
}

/**
 * The record with numbers in place of its files, which are uploaded one after another. When one fails, those behind it are not
 * sent, and the given record is as it was.
 */
export async function uploadMedia<Input extends object>(
  services: Pick<Services, 'http' | 'progress'>,
  userInput: Input,
  options: Pick<UploadOptions, 'patience' | 'signal'> = {},
): Promise<Input> {
  const files = filesIn(userInput, isPending)
  const missing = files.filter(({ obj }) => !uploadOf(obj))
  const { progress } = services
  try {
    for (const [position, file] of missing.entries()) {
      progress.show({ message: `Uploading ${position + 1} of ${missing.length} – ` })
      await uploadFile(services, file, {
        ...toldAbout(userInput),
        ...options,
        onProgress: (share) => progress.update({ value: share * 100 }),
      })
    }
  } finally {
    if (missing.length > 0) progress.hide()
  }
  return files.length > 0 ? (replaceFiles(userInput, isPending, ({ obj }) => uploads.get(obj)?.id) as Input) : userInput
}

/** What the server learns with each file of a record. */
export const toldAbout = (userInput: object) => ({ location: locationIn(userInput), name: (userInput as { name?: unknown }).name })

type IsFile<Kind> = (value: unknown) => value is Kind

/** The files of one kind, wherever they lie in a record. */
export function filesIn<Kind>(value: unknown, isFile: IsFile<Kind>): Kind[] {
  if (isFile(value)) return [value]
  return isStructured(value) ? Object.values(value).flatMap((member) => filesIn(member, isFile)) : []
}

/** A copy of the record with something else in their places. From a list they can also go. */
export function replaceFiles<Kind>(value: unknown, isFile: IsFile<Kind>, replacement: (file: Kind) => unknown): unknown {
  if (isFile(value)) return replacement(value)
  if (Array.isArray(value))
    return value.flatMap((member) => (isFile(member) ? (replacement(member) ?? []) : [replaceFiles(member, isFile, replacement)]))
  if (!isPlainObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, replaceFiles(member, isFile, replacement)]))
}

/** The last position among the record's values, as photos carry it. */
function locationIn(record: object): unknown {
  const values = Object.values(valuesOf(record))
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
