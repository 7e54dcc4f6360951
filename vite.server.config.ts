import { defineConfig } from 'vite'

/** The server as one bundle for Node, and the program of its threads. Installed packages stay outside. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  build: {
    ssr: true,
    rolldownOptions: { input: { main: 'server/main.ts', thread: 'server/threads/thread.ts' } },
    outDir: 'dist/server',
    emptyOutDir: true,
    target: 'node20',
    minify: false,
  },
})
