import { defineConfig } from 'vite'

/** The server as one bundle for Node; installed packages stay outside of it. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  build: {
    ssr: 'server/main.ts',
    outDir: 'dist/server',
    emptyOutDir: true,
    target: 'node20',
    minify: false,
  },
})
