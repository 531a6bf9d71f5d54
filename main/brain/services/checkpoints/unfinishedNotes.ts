import { join } from 'node:path'

/** Tells the next start which files a killed one left half written in people's folders. */
export const unfinishedNotes = (dataDir: string): string => join(dataDir, 'unfinished')
