import type { FastifyHelmetOptions } from '@fastify/helmet'
import type { FastifyInstance } from 'fastify'
import type { Config } from 'server/config'
import { clockHeader, sessionHeader } from './session-header'

/** Scripts come from the server alone, and none is generated. On a plain http address https must not be forced. */
export function pagePolicy({ gpsServerUrl, tileServerUrl, videoEmbedUrl, videoImageUrl }: Config): FastifyHelmetOptions {
  const others = [gpsServerUrl, tileServerUrl].flatMap(sourceOf)
  return {
    contentSecurityPolicy: {
      directives: {
        defaultSrc: ["'self'"],
        scriptSrc: ["'self'"],
        styleSrc: ["'self'", "'unsafe-inline'"],
        imgSrc: ["'self'", 'data:', 'blob:', ...sourceOf(tileServerUrl), ...sourceOf(videoImageUrl)],
        frameSrc: ["'self'", ...sourceOf(videoEmbedUrl)],
        connectSrc: ["'self'", ...others],
        // Large spreadsheets are packed by a worker that the page makes itself.
        workerSrc: ["'self'", 'blob:'],
        upgradeInsecureRequests: null,
      },
    },
    // The firm may have other sites under its address, which know no https.
    strictTransportSecurity: { includeSubDomains: false },
    // Tile servers and players serve only who tells where he comes from.
    referrerPolicy: { policy: 'strict-origin-when-cross-origin' },
  }
}

/** "https://{s}.tiles.example/{z}/{x}/{y}.png" is the source "https://*.tiles.example". */
function sourceOf(url = ''): string[] {
  const origin = /^https?:\/\/[^/?#;,\s]+/.exec(url)?.[0]
  return origin ? [origin.replace(/\{\w+\}/, '*')] : []
}

/** Lets the shells of the phone app call this server, with the session header and without cookies. By the date they know a wrong clock. */
export function allowPhoneApp(server: FastifyInstance, { appOrigins }: Config) {
  server.addHook('onRequest', async ({ method, url, headers: { origin } }, reply) => {
    // The app's files are the same for everybody. What it fetched ahead is found by the script that needs it.
    if (url.startsWith('/assets/')) return
    reply.header('vary', 'Origin')
    if (!origin || !appOrigins.includes(origin)) return
    reply.header('access-control-allow-origin', origin).header('access-control-expose-headers', `${sessionHeader}, date`)
    if (method !== 'OPTIONS') return
    reply.header('access-control-allow-methods', 'GET, POST')
    reply.header('access-control-allow-headers', `content-type, ${sessionHeader}, ${clockHeader}`)
    return reply.header('access-control-max-age', '86400').code(204).send()
  })
}
