import { realpathSync } from 'node:fs'

import { isInside } from '#platform/base/isInside.ts'

/**
 * The single file that this program runs from, where it is installed as one. The variables alone don't tell: a terminal or
 * an editor that is such a file itself hands its own to whatever is started there.
 */
export function runningImage({ APPIMAGE: image, APPDIR: mount }: NodeJS.ProcessEnv, appDir: string): string | undefined {
  if (!image || !mount) return undefined
  try {
    return isInside(realpathSync(mount), realpathSync(appDir)) ? image : undefined
  } catch {
    return undefined
  }
}
