import { type CodeSymbol, languageOf, openParsing } from '#platform/code/symbols.ts'
import { decodeText } from '#platform/files/textFormat.ts'

import { defineService } from '../../brain.ts'
import type { WorkFiles } from '../workplace/workFiles.types.ts'

/** Longer ones are written by programs. */
const MAX_BYTES = 1024 * 1024

/** Finds what programs define, by their text alone. */
export const services = defineService((brain) => {
  const parsing = openParsing()
  brain.onStop(() => parsing[Symbol.asyncDispose]())
  return {
    /** The names in a file; nothing for one that isn't code in a known language. */
    async outline(files: WorkFiles, path: string, signal: AbortSignal): Promise<readonly CodeSymbol[] | undefined> {
      const language = languageOf(path)
      const bytes = language === undefined ? undefined : await files.readBytes({ path, maxBytes: MAX_BYTES })
      const text = bytes && decodeText(bytes)?.text
      return language === undefined || text === undefined ? undefined : parsing.call('outline', { text, language }, signal)
    },
  }
})
