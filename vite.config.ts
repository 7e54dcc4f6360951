import { readdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress } from 'node:zlib'
import vue from '@vitejs/plugin-vue'
import { Marked } from 'marked'
import { defineConfig, type Plugin } from 'vite'

/** The app: served by the server in production, by Vite with a proxy while developing. */
export default defineConfig({
  root: 'app',
  plugins: [vue(), guides(), oneNameOnePage(), codeAhead(), compressed()],
  resolve: { tsconfigPaths: true },
  build: {
    outDir: '../dist/app',
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
    // The phone framework does not say that its components can be left out, and the first page needs only a few.
    rolldownOptions: {
      treeshake: { moduleSideEffects: [{ test: /@ionic\/core\/components/, sideEffects: false }] },
      // The two pages of the first script are asked for like all others.
      checks: { ineffectiveDynamicImport: false },
    },
  },
  server: { port: Number(process.env.PORT ?? 3000), proxy: apiProxy() },
})

/** Everything that is no file of the app goes to the server, which listens on API_PORT while developing. */
function apiProxy() {
  const target = `http://localhost:${process.env.API_PORT ?? 3001}`
  const bypass = (request: { method?: string; url?: string }) => (request.method === 'POST' ? undefined : request.url)
  return {
    '^/(health|config.json|media/|files/|js/)': { target },
    '^/': { target, bypass },
  }
}

/** A page of `docs/` as markup. Its own title is left to the page that shows it. */
function guides(): Plugin {
  const marked = new Marked({
    renderer: {
      heading({ tokens, depth, text }) {
        const id = text.toLowerCase().replaceAll(' ', '-')
        return depth === 1 ? '' : `<h${depth} id="${id}">${this.parser.parseInline(tokens)}</h${depth}>`
      },
    },
  })
  return {
    name: 'guides',
    enforce: 'pre',
    transform: {
      filter: { id: /\.md$/ },
      handler: async (text) => ({ code: `export default ${JSON.stringify(await marked.parse(text))}`, map: null, moduleType: 'js' }),
    },
  }
}

/** Pages are addressed by their file's name alone, whatever folder it lies in. */
function oneNameOnePage(): Plugin {
  return {
    name: 'one-name-one-page',
    buildStart() {
      const pages = readdirSync('app', { recursive: true, encoding: 'utf8' }).filter((file) =>
        /(^|[\\/])(dev-)?pages[\\/][^\\/]+\.vue$/.test(file),
      )
      const twice = pages.find((file, index) => pages.findIndex((other) => basename(other) === basename(file)) < index)
      if (twice) this.error(`There is another page named ${basename(twice)}.`)
    },
  }
}

/**
 * Writes into the page which files the app fetches ahead: those of all pages and dialogs, and parts of the framework. What a
 * page imports only when it needs it, such as a grid or a map, waits for that.
 */
function codeAhead(): Plugin {
  return {
    name: 'code-ahead',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {}, chunk: first }) {
        const names = new Set<string>()
        const add = (fileName: string) => {
          const part = bundle[fileName]
          if (part?.type !== 'chunk' || part.fileName === first?.fileName || names.has(fileName)) return
          names.add(fileName)
          for (const styles of part.viteMetadata?.importedCss ?? []) names.add(styles)
          part.imports.forEach(add)
        }
        for (const part of Object.values(bundle))
          if (part.type === 'chunk' && /\/(pages|dialogs)\/[^/]+\.vue$|@ionic\/core/.test(part.facadeModuleId ?? '')) add(part.fileName)
        const children = JSON.stringify([...names].map((name) => `/${name}`))
        return [{ tag: 'script', attrs: { type: 'application/json', id: 'code-ahead' }, children, injectTo: 'body' }]
      },
    },
  }
}

/** Lays a compressed copy beside each file. The server sends it as it is, smaller than what it could make in passing. */
function compressed(): Plugin {
  const compress = promisify(brotliCompress)
  return {
    name: 'compressed',
    async writeBundle({ dir = '' }, bundle) {
      const texts = Object.keys(bundle).filter((name) => /\.(js|css|html|svg)$/.test(name))
      await Promise.all(texts.map(async (name) => writeFile(join(dir, `${name}.br`), await compress(await readFile(join(dir, name))))))
    },
  }
}
