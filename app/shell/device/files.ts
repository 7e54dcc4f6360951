import type { Services } from 'app/services'
import { writeInPieces } from './write-in-pieces'

export interface DeviceFiles {
  /** Saves or opens what lies at an address, or what the app has made. */
  open(content: string | Blob, name: string): Promise<void>
}

export function createFiles(services: Pick<Services, 'http'>, isPhoneApp: boolean): DeviceFiles {
  return { open: isPhoneApp ? (content, name) => openOnPhone(services, content, name) : save }
}

/** A browser saves the file where the person wants it. */
async function save(content: string | Blob, name: string) {
  const address = typeof content === 'string' ? content : URL.createObjectURL(content)
  const link = Object.assign(document.createElement('a'), { href: address, download: name })
  document.body.append(link)
  link.click()
  link.remove()
  // The download has begun by then.
  if (typeof content !== 'string') setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

/** A phone shows the file in the program that it has for this kind. Until then it lies where the phone tidies up by itself. */
async function openOnPhone({ http }: Pick<Services, 'http'>, content: string | Blob, name: string) {
  const file = typeof content === 'string' ? await http.getFile(content, { timeout: downloadTimeout }) : content
  const [{ Directory, Filesystem }, { FileViewer }] = await Promise.all([import('@capacitor/filesystem'), import('@capacitor/file-viewer')])
  const place = { path: fileName(name, file.type), directory: Directory.Cache }
  await writeInPieces(place, file)
  const { uri } = await Filesystem.getUri(place)
  await FileViewer.openDocumentFromLocalPath({ path: uri })
}

/** A long report on a slow line. */
const downloadTimeout = 300_000

/** Phones choose the program by the name's ending. Other signs would be written differently in a path and in an address. */
function fileName(name: string, type: string): string {
  const plain = name.replace(/[^\w.-]+/g, '_')
  return /\.\w{2,5}$/.test(plain) ? plain : `${plain}.${endings[type] ?? type.split('/')[1]}`
}

const endings: Record<string, string> = {
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/octet-stream': 'bin',
}
