/*
 * Takes pictures of the pages named on the command line, with a new browser page for each chosen
 * look, and prints the path of every picture it saves. One gallery server and one browser serve
 * the whole run, and the gallery's own list decides which names it knows. Without a page to show
 * it only prints the usage.
 */
import { mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'

import { type Browser, chromium, type Page } from 'playwright-core'

import { findChromium } from '../platform/shell/chromium/find.ts'
import { ensureChromium } from './chromium.ts'
import { galleryAddress, serveGallery } from './gallery.ts'

const usage = `Takes pictures of pages: light and dark, Chinese and English, at 1280 x 800 and 960 x 640.

  screenshots PAGE...      the name of a gallery page, or any address
    --click SELECTOR       clicked before the picture; may be given several times, in order
    --only WORD            takes those pictures only whose name holds the word, such as dark-zh or 960
    --to FOLDER            where the pictures go
`

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    click: { type: 'string', multiple: true, default: [] },
    only: { type: 'string', default: '' },
    to: { type: 'string', default: join(tmpdir(), 'screenshots') },
  },
})

/**
 * Two themes, two languages and two sizes make eight looks. `--only` matches part of the name, so
 * `dark-zh` leaves dark-zh-1280 and dark-zh-960.
 */
const looks = ['light', 'dark'].flatMap((theme) =>
  ['zh', 'en'].flatMap((language) =>
    [{ width: 1280, height: 800 }, { width: 960, height: 640 }].map((viewport) => ({
      name: `${theme}-${language}-${viewport.width}`,
      appearance: { language, theme },
      viewport,
    })),
  ),
)

if (positionals.length === 0) process.stdout.write(usage)
else await takePictures()

async function takePictures(): Promise<void> {
  await ensureChromium()
  mkdirSync(values.to, { recursive: true })
  const server = await serveGallery()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const pages = await galleryPages(browser, galleryAddress(server))
    for (const name of positionals) {
      // What parses as a URL is opened as it is; a bare word does not parse and must be a gallery
      // page. An unknown name makes the exit code 1, but the names after it still get their
      // pictures.
      if (!URL.canParse(name) && !pages.includes(name)) {
        process.stderr.write(`The gallery has no page "${name}", but ${pages.join(', ')}.\n`)
        process.exitCode = 1
        continue
      }
      const address = URL.canParse(name) ? name : `${galleryAddress(server)}?page=${name}`
      for (const look of looks.filter((candidate) => candidate.name.includes(values.only))) {
        const page = await browser.newPage({ viewport: look.viewport })
        page.on('pageerror', (error) => process.stderr.write(`${error.message}\n`))
        // Encoded twice: the inner call makes the text to be stored, the outer one a string
        // literal for the script's source. It has to be added before `goto`, as it runs ahead of
        // the page's own scripts.
        const appearance = JSON.stringify(JSON.stringify(look.appearance))
        await page.addInitScript({ content: `localStorage.setItem('veskbot.appearance', ${appearance})` })
        await page.goto(address)
        for (const selector of values.click) await page.click(selector)
        await settled(page)
        const file = join(values.to, `${name.replaceAll(/\W+/g, '-')}-${look.name}.png`)
        await page.screenshot({ path: file })
        process.stdout.write(`${file}\n`)
        await page.close()
      }
    }
  } finally {
    await browser.close()
    await server.close()
  }
}

/** The names that the gallery's first page lists. */
async function galleryPages(browser: Browser, address: string): Promise<string[]> {
  const page = await browser.newPage()
  await page.goto(address)
  // `allTextContents` does not wait for links to appear, so without this the list could come back
  // empty.
  await page.waitForSelector('main a')
  const names = await page.locator('main a').allTextContents()
  await page.close()
  return names
}

/** Waits for what moves to arrive; what moves for ever or only later is not waited for. */
async function settled(page: Page): Promise<void> {
  // An endless animation never finishes, and one without progress is still in its delay or already
  // over. `finished` rejects when an animation is cancelled, which `allSettled` tolerates.
  await page.evaluate(`Promise.allSettled(
    document.getAnimations()
      .filter((animation) => animation.effect.getComputedTiming().iterations !== Infinity)
      .filter((animation) => animation.effect.getComputedTiming().progress !== null)
      .map((animation) => animation.finished),
  ).then(() => {})`)
}
