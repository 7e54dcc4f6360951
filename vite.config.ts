import { readdirSync } from 'node:fs'
import { basename } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'

/** The app: served by the server in production, by Vite with a proxy while developing. */
export default defineConfig({
  root: 'app',
  plugins: [vue(), oneNameOnePage(), firstPagesAtOnce()],
  resolve: { tsconfigPaths: true },
  build: {
    outDir: '../dist/app',
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
    // The phone framework does not say that its components can be left out, and the first page needs only a few.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /@ionic\/core\/components/, sideEffects: false }] } },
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

/** The browser fetches the first two pages together with the script that opens them, not one after another. */
function firstPagesAtOnce(): Plugin {
  const isFirst = (module: string | null) => /shell\/pages\/(start|login)\.vue$/.test(module ?? '')
  const link = (rel: string) => (file: string) => ({
    tag: 'link',
    attrs: { rel, crossorigin: true, href: `/${file}` },
    injectTo: 'head' as const,
  })
  return {
    name: 'first-pages-at-once',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const parts = Object.values(bundle).filter((part) => part.type === 'chunk')
        const pages = parts.filter(({ facadeModuleId }) => isFirst(facadeModuleId))
        const needed = new Set(pages.flatMap(({ fileName, imports }) => [fileName, ...imports]))
        return parts
          .filter(({ fileName, isEntry }) => needed.has(fileName) && !isEntry)
          .flatMap(({ fileName, viteMetadata }) => [
            link('modulepreload')(fileName),
            ...[...(viteMetadata?.importedCss ?? [])].map(link('stylesheet')),
          ])
      },
    },
  }
}
