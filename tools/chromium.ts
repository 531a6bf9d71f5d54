import { findChromium } from '../platform/shell/chromium/find.ts'
import { aptInstall } from './aptInstall.ts'

/** Ends the tool with a sentence for the person when there is no Chromium and none can be installed. */
export async function ensureChromium(): Promise<void> {
  if (!findChromium()) await aptInstall(['chromium', 'fonts-noto-core', 'fonts-noto-cjk'])
  if (findChromium()) return
  process.stderr.write('Vesk Bot needs Chromium for its window: install Chromium, Google Chrome or Microsoft Edge, then try again.\n')
  process.exit(1)
}
