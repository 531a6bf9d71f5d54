import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'

import { findChromium } from './platform/shell/chromium/find.ts'

/** These limits end only what hangs: on a busy machine a test takes many times as long as by itself. */
const limits = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } }

const processFolders = '{platform,contract,builtin,store,main,bridges,tools}'

// One kind of tests after the other, since the last two start whole browsers.
export default defineConfig({
  test: {
    // This limit counts for all projects and is read only here.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: 'processes',
          sequence: { groupOrder: 0 },
          // Files share a process and what it has loaded, which halves the time: none may leave anything behind.
          isolate: false,
          include: [`${processFolders}/**/*.test.ts`],
          ...limits,
        },
      },
      {
        plugins: [react()],
        // A package that Vite finds only while tests run is prepared anew and comes twice into their pages, React above all.
        optimizeDeps: {
          noDiscovery: true,
          include: [
            'axe-core', 'lowlight', 'lucide', 'mdast-util-from-markdown', 'mdast-util-gfm', 'micromark-extension-gfm', 'react',
            'react/jsx-dev-runtime', 'react/jsx-runtime', 'react-dom', 'react-dom/client', 'vitest-browser-react', 'zod',
          ],
        },
        test: {
          name: 'pages',
          sequence: { groupOrder: 1 },
          include: ['renderer/**/*.test.{ts,tsx}'],
          ...limits,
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
          globalSetup: 'tools/built.ts',
          sequence: { groupOrder: 2 },
          include: ['test/**/*.test.ts'],
          ...limits,
        },
      },
    ],
  },
})
