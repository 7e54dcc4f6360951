import { join } from 'node:path'
import serveFiles from '@fastify/static'
import type { FastifyInstance, FastifyRequest } from 'fastify'

/** The built app. A browser that opens an unknown address gets the app's page, which finds its way from there. */
export async function appFiles(server: FastifyInstance) {
  await server.register(serveFiles, {
    root: join(process.cwd(), 'dist', 'app'),
    cacheControl: false,
    preCompressed: true,
    setHeaders: (response, path) => {
      response.setHeader('cache-control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  server.setNotFoundHandler((request, reply) =>
    wantsPage(request)
      ? reply.header('cache-control', 'no-cache').sendFile('index.html')
      : reply.code(404).send({ message: 'There is nothing at this address.' }),
  )
}

const wantsPage = ({ method, headers, url }: FastifyRequest) =>
  method === 'GET' && ((headers.accept ?? '').includes('text/html') || linkedPages.test(url))

/** Addresses that messages and store pages link to. */
const linkedPages = /(learn|privacy-policy|internal-login|map-report)(\?|$)/
