import type { FastifyInstance } from 'fastify'
import { textsIn, wholeList } from 'server/body'
import { forgetUpload } from 'server/imports'
import { commonLists } from 'server/records/common-lists'
import { unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { perMinute } from './rate'

/** Small answers that every visitor may have. */
export function openRoutes(server: FastifyInstance, { config }: System) {
  server.post('/common/getMinSupportedAppVersion', async () => ({ minSupportedAppVersion: config.minAppVersion }))

  // A console may say much at once.
  server.post('/client-errors', { ...perMinute(20), bodyLimit: 2 * 1024 * 1024 }, async ({ body }) => {
    console.warn('A client reports:', textOf(body).slice(0, 2048))
    return {}
  })

  server.get('/config.json', async () => ({
    homeBusinessId: config.homeBusinessId,
    minSupportedAppVersion: config.minAppVersion,
    gpsServerBaseUrl: config.gpsServerUrl,
    tileServerUrl: config.tileServerUrl,
    tileAttribution: config.tileAttribution,
    hasPlaceSearch: config.placeSearchUrl !== undefined,
    androidStoreUrl: config.androidStoreUrl,
    iosStoreUrl: config.iosStoreUrl,
    productionDomain: config.productionDomain,
    videoEmbedUrl: config.videoEmbedUrl,
    videoImageUrl: config.videoImageUrl,
  }))
}

function textOf(body: unknown): string {
  try {
    return JSON.stringify(body) ?? ''
  } catch {
    // It has thousands of levels.
    throw unreadable()
  }
}

/** Small answers for people who are signed in. */
export function commonRoutes(server: FastifyInstance, system: System) {
  const { progress } = system

  server.post('/common/getProgressMessage', async ({ body, session }) => {
    const percent = await progress.read(session, textsIn(body, 'reqId').reqId)
    return percent === undefined ? { status: 'none' } : { status: 'progress', message: String(percent) }
  })

  server.post('/common/deleteProgressMessage', async ({ body, session }) => {
    const { reqId } = textsIn(body, 'reqId')
    progress.end(session, reqId)
    await forgetUpload(system, session, reqId)
    return {}
  })

  for (const [path, rows] of Object.entries(commonLists)) server.post(path, async () => wholeList(rows))

  server.post('/settings/save-propertysheet-data', async () => ({}))
}
