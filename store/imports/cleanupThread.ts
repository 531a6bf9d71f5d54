/*
 * Opens the worker thread that runs clean-up steps, typed by what that thread exports.
 */
import { Thread } from '#platform/base/thread.ts'

import type { cleanup } from './cleanup.thread.ts'

export type CleanupThread = Thread<typeof cleanup>

export const openCleanupThread = (databaseFile: string): CleanupThread =>
  new Thread(new URL('cleanup.thread.ts', import.meta.url), { data: databaseFile })
