import { constants } from 'node:zlib'
import compress from '@fastify/compress'
import cookie from '@fastify/cookie'
import helmet from '@fastify/helmet'
import rateLimit from '@fastify/rate-limit'
import Fastify, { type FastifyError, type FastifyInstance } from 'fastify'
import { Busy, logged, ourFault, Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { deviceRegistration, pushRegistration } from './app-devices'
import { appFiles } from './app-files'
import { appLinks } from './app-links'
import { commonRoutes, openRoutes } from './common'
import { environmentRoutes } from './environment'
import { exportRoutes } from './exports'
import { fileRoutes } from './files'
import { healthRoutes } from './health'
import { readJsonBodies } from './json-body'
import { locationRoutes } from './location'
import { mediaRoutes } from './media'
import { allowPhoneApp, pagePolicy } from './page-policy'
import { printRoutes } from './print'
import { recordRoutes } from './records'
import { reportRoutes } from './reports'
import { returnRoutes } from './returns'
import { schedulingRoutes } from './scheduling'
import { requireSession } from './session-header'
import { settingsRoutes } from './settings'
import { shareRecords } from './shared-answers'
import { signInRoutes } from './sign-in'
import { signUpRoutes } from './sign-up'
import { statisticsRoutes } from './statistics'
import { systemTableRoutes } from './system-tables'
import { txnRoutes } from './txns'
import { uploadRoutes } from './uploads'

/** A file's worth of routes. It reads requests and calls the capability's own module. */
type RouteFamily = (server: FastifyInstance, system: System) => void | Promise<void>

const openFamilies: RouteFamily[] = [
  healthRoutes,
  signInRoutes,
  signUpRoutes,
  deviceRegistration,
  openRoutes,
  fileRoutes,
  appLinks,
  appFiles,
]

/** Their routes find the caller in `request.session`. */
const signedInFamilies: RouteFamily[] = [
  environmentRoutes,
  recordRoutes,
  txnRoutes,
  mediaRoutes,
  locationRoutes,
  printRoutes,
  exportRoutes,
  uploadRoutes,
  schedulingRoutes,
  reportRoutes,
  pushRegistration,
  commonRoutes,
  settingsRoutes,
  systemTableRoutes,
  returnRoutes,
  statisticsRoutes,
]

const kilobyte = 1024
/** Whoever is not signed in has little to say. */
const longestBody = { ofStrangers: 64 * kilobyte, ofMembers: 2048 * kilobyte }
const minute = 60_000

export async function createServer(system: System): Promise<FastifyInstance> {
  const { config } = system
  // Only a proxy on a private address is believed about the client's address and protocol.
  const trustProxy = 'loopback,linklocal,uniquelocal'
  // Ends connections on which nothing moves. A large upload on a slow line goes on.
  const server = Fastify({ bodyLimit: longestBody.ofStrangers, trustProxy, connectionTimeout: 5 * minute })
  server.setErrorHandler((error: FastifyError | Refusal, request, reply) => {
    const { status, message } = answerTo(error)
    if (status >= 500 && !(error instanceof Busy)) console.error(request.method, request.routeOptions.url, logged(error))
    reply.code(status).send({ message })
  })
  // Whoever still waits for an answer has five seconds. Browsers also hold connections that they never used.
  server.addHook('preClose', async () => void setTimeout(() => server.server.closeAllConnections(), 5000).unref())
  readJsonBodies(server)
  shareRecords(server)
  allowPhoneApp(server, config)
  await server.register(helmet, pagePolicy(config))
  // A line of a streamed answer goes out at once.
  await server.register(compress, {
    zlibOptions: { flush: constants.Z_SYNC_FLUSH },
    brotliOptions: { flush: constants.BROTLI_OPERATION_FLUSH },
  })
  await server.register(cookie)
  await server.register(rateLimit, { global: false })
  for (const family of openFamilies) await family(server, system)
  await server.register(async (inside) => {
    requireSession(inside, system)
    inside.addHook('onRoute', (route) => {
      route.bodyLimit ??= longestBody.ofMembers
    })
    for (const family of signedInFamilies) await family(inside, system)
  })
  return server
}

function answerTo(error: FastifyError | Refusal): { status: number; message: string } {
  if (error instanceof Refusal) return { status: error.status, message: error.message }
  const status = error.statusCode ?? 500
  const message = status < 500 ? unreadable().message : ourFault
  return { status, message: badRequests[status] ?? message }
}

const badRequests: Record<number, string> = {
  413: 'This is too much to send at once.',
  429: 'Too many tries. Please wait a moment.',
}
