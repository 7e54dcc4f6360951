import { Capacitor } from '@capacitor/core'
import { Device } from '@capacitor/device'

/** Which phone this is. */
export interface Identity {
  /** "android-9c1f..." */
  id: string
  /** "android" or "ios". */
  platform: string
  platformVersion: string
  model: string
}

export async function readIdentity(): Promise<Identity> {
  const [{ identifier }, { osVersion, model }] = await Promise.all([Device.getId(), Device.getInfo()])
  const platform = Capacitor.getPlatform()
  return { id: `${platform}-${identifier}`.toLowerCase(), platform, platformVersion: osVersion.toLowerCase(), model: model.toLowerCase() }
}
