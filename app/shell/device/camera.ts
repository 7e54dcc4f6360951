import type { PendingMediaFile } from 'app/data/media-files'
import type { Services } from 'app/services'

export interface Camera {
  isThere(): Promise<boolean>
  /** Rejects with `cancelled` true when the person goes back, else with a sentence. */
  takePicture(options?: PictureOptions): Promise<PendingMediaFile>
}

interface PictureOptions {
  facing?: 'front' | 'rear'
  /** In pixels. */
  longestSide?: number
  /** Percent. */
  quality?: number
}

/** With what "partials/camera.html" is opened. */
export interface CameraPageOptions extends Required<PictureOptions> {
  taken(picture: PendingMediaFile): void
  failed(failure: Error): void
}

export class PictureCancelled extends Error {
  readonly cancelled = true
}

const usual: Required<PictureOptions> = { facing: 'rear', longestSide: 1024, quality: 50 }

const cameraPage = 'partials/camera.html'

/** In a browser the camera is a page of the app, so that Back closes it like any other. */
export function createCamera(services: Pick<Services, 'navigator'>): Camera {
  return {
    async isThere() {
      const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? []
      return devices.some(({ kind }) => kind === 'videoinput')
    },
    takePicture: (options) =>
      new Promise((taken, failed) => {
        const { navigator } = services
        // When the page's code cannot be loaded, the navigator has said so.
        const opened = () => navigator.find(cameraPage) === undefined && failed(new PictureCancelled())
        navigator.push(cameraPage, { ...usual, ...options, animation: 'none', taken, failed }).then(opened)
      }),
  }
}
