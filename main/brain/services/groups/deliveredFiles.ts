/*
 * Checks wanted files against a folder on disk and gives one pass or fail item per path, in the
 * order asked for. A file that can't be read becomes a failed item and doesn't reject the whole
 * check.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'

import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'

/** Whether the files are there that a coordinator asked for. */
export function checkFiles(folder: string, files: readonly string[]): Promise<DeliveryItem[]> {
  return Promise.all(files.map(async (path, index): Promise<DeliveryItem> => {
    const reason = await faultOf(folder, path)
    return { id: `file-${index + 1}`, check: 'exists', deliverable: path, text: null, status: reason ? 'fail' : 'pass', reason, missing: [] }
  }))
}

async function faultOf(folder: string, path: string): Promise<DeliveryItem['reason']> {
  // Both sides are resolved before they are compared, so a path that ends up outside the folder
  // counts as missing.
  const [root, file] = await Promise.all([realTarget(folder), realTarget(join(folder, path))])
  const found = isInside(root, file) ? await stat(file).catch(() => undefined) : undefined
  // A directory is missing_file as well, and a file of 0 bytes fails as empty_file.
  return found?.isFile() ? (found.size === 0 ? 'empty_file' : null) : 'missing_file'
}
