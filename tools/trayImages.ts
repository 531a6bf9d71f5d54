import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { chromium } from 'playwright-core'

import { findChromium } from '../platform/shell/chromium/find.ts'
import { root } from './run.ts'

// Draws the icons of the system tray from the logo. Run it again when that has changed, and commit what it has drawn.

const folder = join(root, 'builtin', 'tray')
const SIZE = 32

/** Panels want one colour, which stands out from theirs; the eyes show the panel itself. Windows has coloured icons. */
const inks = { 'tray-dark-32': '#f4f4f6', 'tray-light-32': '#2b2b31', 'tray-color-32': undefined, trayTemplate: '#000' }

const logo = readFileSync(join(root, 'renderer', 'icon.svg'), 'utf8')
const [face, eyes] = logo.match(/<path[^>]+>/g) ?? []
if (!face || !eyes) throw new Error('The logo is a face and its eyes')

const inOneColour = (ink: string): string => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
  <mask id="eyes"><rect width="100" height="100" fill="#fff" />${eyes.replace(/stroke="#\w+"/, 'stroke="#000"')}</mask>
  <g mask="url(#eyes)">${face.replace(/fill="#\w+"/, `fill="${ink}"`)}</g>
</svg>`

mkdirSync(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } })
  for (const [name, ink] of Object.entries(inks)) {
    await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${ink ? inOneColour(ink) : logo}`)
    await page.screenshot({ path: join(folder, `${name}.png`), omitBackground: true })
  }
} finally {
  await browser.close()
}
