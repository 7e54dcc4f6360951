import { defineConfig } from '@playwright/test'
import settings from '../../playwright.config'

/** Takes the README's pictures: `npm run pictures`. */
export default defineConfig({
  ...settings,
  testDir: '.',
  testMatch: 'pictures.ts',
  outputDir: '../../test-results',
  projects: undefined,
})
