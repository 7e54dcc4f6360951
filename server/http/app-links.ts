import type { FastifyInstance } from 'fastify'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { appId } from '../../capacitor.config.json'
import { links } from '../../phone/native.json'

/** Phones ask here whether links to this server may open in the phone app instead of a browser. */
export function appLinks(server: FastifyInstance, { config: { androidAppCert, iosAppId } }: System) {
  server.get('/.well-known/assetlinks.json', async () => {
    if (!androidAppCert) throw nothingHere()
    const target = { namespace: 'android_app', package_name: appId, sha256_cert_fingerprints: [androidAppCert] }
    return [{ relation: ['delegate_permission/common.handle_all_urls'], target }]
  })

  server.get('/.well-known/apple-app-site-association', async () => {
    if (!iosAppId) throw nothingHere()
    return { applinks: { details: [{ appIDs: [iosAppId], components: links.map((link) => ({ '/': link })) }] } }
  })
}

const nothingHere = () => new Refusal(404, 'There is nothing at this address.')
