/*
 * Builds a list of possible paths and gives the first that exists, without starting it. The result
 * may be undefined, so the caller has to deal with a computer that has none.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

const installed: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: [
    'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
    'C:\\Program Files (x86)\\Google\\Chrome\\Application\\chrome.exe',
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
}

/** The Chromium to run: the one named by `VESKBOT_CHROMIUM`, else the first on PATH or in its usual place. */
export function findChromium(env: NodeJS.ProcessEnv = process.env): string | undefined {
  const chosen = env['VESKBOT_CHROMIUM']
  // Taken as it is, without a look at the disk.
  if (chosen) return chosen
  const onPath = (env['PATH'] ?? '').split(delimiter).filter(Boolean)
  // The name counts before the folder: with `/a` and `/b` on PATH, `chromium` is tried in both
  // before `chromium-browser` is tried in `/a`.
  const candidates = [
    ...names.flatMap((name) => onPath.map((folder) => join(folder, name))),
    ...(installed[process.platform] ?? []),
  ]
  return candidates.find((file) => existsSync(file))
}
