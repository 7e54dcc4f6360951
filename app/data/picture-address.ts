import type { Services } from 'app/services'

type Needed = Pick<Services, 'config' | 'device' | 'http'>

/** From where a stored file is shown, or its small picture: of a PDF the first page, of other files a card with their kind. */
export async function pictureAddress(services: Needed, id: number | string, size: 'whole' | 'thumbnail' = 'whole'): Promise<string> {
  const { config, device } = services
  const address = `${config.webServerBaseUrl}/media/${size === 'thumbnail' ? 'thumbnail/' : ''}${id}`
  return device.info.isPhoneApp ? localAddress(services, address) : address
}

/** The pictures that were shown last, by their address on the server. */
const fetched = new Map<string, Promise<string>>()
const mostFetched = 200

/** A phone's page is not of the server's origin, so its pictures are fetched with the session. */
function localAddress({ http }: Needed, address: string): Promise<string> {
  const picture = fetched.get(address) ?? http.getFile(address).then((content) => URL.createObjectURL(content))
  fetched.delete(address)
  fetched.set(address, picture)
  picture.catch(() => fetched.delete(address))
  if (fetched.size > mostFetched) forgetOldest()
  return picture
}

/** Stored markup names pictures by their address on the server: on a phone they come in the same way. */
export function showPicturesOf(root: Document | ShadowRoot, services: Needed) {
  const onFailure = async ({ target }: Event) => {
    const picture = target as HTMLImageElement
    if (picture.localName !== 'img' || !picture.src.startsWith(`${services.config.webServerBaseUrl}/`)) return
    picture.src = await localAddress(services, picture.src).catch(() => '')
  }
  // Such events do not bubble.
  if (services.device.info.isPhoneApp) root.addEventListener('error', onFailure, true)
}

function forgetOldest() {
  const [address, picture] = fetched.entries().next().value!
  fetched.delete(address)
  picture.then(URL.revokeObjectURL, () => {})
}
