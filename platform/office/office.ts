import { Thread } from '../base/thread.ts'
import type { office } from './office.thread.ts'

export type { OfficeVersions } from './office.thread.ts'

/** Reads what is written in Office documents without holding anybody up. Whoever opens it ends it. */
export const openOffice = (): Thread<typeof office> => new Thread(new URL('office.thread.ts', import.meta.url), { limits: { maxOldGenerationSizeMb: 1024 } })
