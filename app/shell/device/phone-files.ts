import { FileViewer } from '@capacitor/file-viewer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import type { Services } from 'app/services'
import { writeInPieces } from './file-pieces'
import type { DeviceFiles } from './files'

/** Lies where the phone tidies up by itself when it needs room. */
const openedFiles = { path: 'opened', directory: Directory.Cache }

/** A phone shows the file in the program that it has for this kind, which reads it from a folder. */
export function createPhoneFiles({ http }: Pick<Services, 'http'>): DeviceFiles {
  return {
    async open(content, name) {
      const file = typeof content === 'string' ? await http.getFile(content, { timeout: downloadTimeout }) : content
      const place = { ...openedFiles, path: `${openedFiles.path}/${fileName(name, file.type)}` }
      await writeInPieces(place, file)
      const { uri } = await Filesystem.getUri(place)
      await FileViewer.openDocumentFromLocalPath({ path: uri })
    },
    async forget() {
      // There is no folder where nothing was opened.
      await Filesystem.rmdir({ ...openedFiles, recursive: true }).catch(() => {})
    },
  }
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
