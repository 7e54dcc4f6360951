import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

/** The app: served by the server in production, by Vite with a proxy while developing. */
export default defineConfig({
  root: 'app',
  plugins: [vue()],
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
    '^/(health|config.json|media/|js/)': { target },
    '^/': { target, bypass },
  }
}
