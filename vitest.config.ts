import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

/** Dates and the language must answer the same wherever the machine stands. */
const zoned = ['core/utils/**/*.test.ts', 'expressions/**/*.test.ts']

const project = (name: string, TZ: string, include: string[]) => ({
  extends: true as const,
  test: { name, env: { TZ }, include, exclude: ['node_modules', 'dist', 'e2e'] },
})

export default defineConfig({
  plugins: [vue()],
  resolve: { tsconfigPaths: true },
  test: {
    // Wide enough for a machine that is busy with something else. "npm test" tries twice on CI, and names what needed it.
    testTimeout: 180_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    setupFiles: ['vitest.setup.ts'],
    // Many tests cause faults on purpose; only those that fail show what was printed.
    silent: 'passed-only',
    benchmark: { reporters: ['./scripts/bench-reporter.mjs'] },
    projects: [
      project('utc', 'UTC', ['**/*.test.ts']),
      project('kolkata', 'Asia/Kolkata', zoned),
      project('newyork', 'America/New_York', zoned),
    ],
  },
})
