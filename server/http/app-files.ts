import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import serveFiles from '@fastify/static'
import type { FastifyInstance, FastifyRequest } from 'fastify'

/** The built app. A browser that opens an unknown address gets the app's page, which finds its way from there. */
export async function appFiles(server: FastifyInstance) {
  const root = join(process.cwd(), 'dist', 'app')
  server.get('/js/fileCache.json', () => marksOf(join(root, 'js')))
  await server.register(serveFiles, {
    root,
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

/** The files of which phones keep a copy, by name, each with a mark that changes with its content. */
async function marksOf(folder: string): Promise<Record<string, string>> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => !name.endsWith('.br'))
  const markOf = async (name: string) =>
    createHash('sha256')
      .update(await readFile(join(folder, name)))
      .digest('hex')
  return Object.fromEntries(await Promise.all(names.map(async (name) => [name, await markOf(name)])))
}

const wantsPage = ({ method, headers, url }: FastifyRequest) =>
  method === 'GET' && ((headers.accept ?? '').includes('text/html') || linkedPages.test(url))

/** Addresses that messages and store pages link to. */
const linkedPages = /(learn|privacy-policy|internal-login|map-report)(\?|$)/
