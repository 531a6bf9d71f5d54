import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'

import { findChromium } from './platform/shell/chromium/find.ts'

const processFolders = '{platform,contract,store,main,bridges,tools}'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'processes',
          include: [`${processFolders}/**/*.test.ts`],
          testTimeout: 20_000,
        },
      },
      {
        plugins: [react()],
        // A package that Vite finds only while tests run is prepared anew and comes twice into their pages, React above all.
        optimizeDeps: {
          noDiscovery: true,
          include: [
            'axe-core', 'lucide', 'react', 'react/jsx-dev-runtime', 'react/jsx-runtime', 'react-dom', 'react-dom/client',
            'vitest-browser-react', 'zod',
          ],
        },
        test: {
          name: 'pages',
          include: ['renderer/**/*.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        test: {
          name: 'program',
          include: ['test/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
