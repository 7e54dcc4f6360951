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
    testTimeout: 20_000,
    hookTimeout: 60_000,
    // As with the journeys: some tests look at the time, and the machine is shared.
    retry: process.env.CI ? 1 : 0,
    projects: [
      project('utc', 'UTC', ['**/*.test.ts']),
      project('kolkata', 'Asia/Kolkata', zoned),
      project('newyork', 'America/New_York', zoned),
    ],
  },
})
