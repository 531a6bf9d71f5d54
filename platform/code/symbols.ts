import { extname } from 'node:path'

import { Thread } from '../base/thread.ts'
import type { parsing } from './symbols.thread.ts'

export type { CodeSymbol } from './symbols.thread.ts'

const LANGUAGES: Readonly<Record<string, readonly string[]>> = {
  bash: ['sh', 'bash'], 'c-sharp': ['cs'], cpp: ['c', 'h', 'cc', 'cpp', 'cxx', 'hh', 'hpp', 'hxx'], go: ['go'], java: ['java'],
  javascript: ['js', 'cjs', 'mjs', 'jsx'], php: ['php'], python: ['py', 'pyi'], ruby: ['rb'], rust: ['rs'], tsx: ['tsx'], typescript: ['ts', 'cts', 'mts'],
}
const byExtension = new Map<string, string>(Object.entries(LANGUAGES).flatMap(([language, extensions]) => extensions.map((extension) => [`.${extension}`, language] as const)))

/** A pattern for the names of all files whose code can be read. */
export const CODE_FILES = `*.{${Object.values(LANGUAGES).flat().join(',')}}`

/** Nothing for a file that isn't code, or in no language that is known. */
export const languageOf = (file: string): string | undefined => byExtension.get(extname(file).toLowerCase())

/** Reads programs without holding anybody up. Whoever opens it ends it. */
export const openParsing = (): Thread<typeof parsing> => new Thread(new URL('symbols.thread.ts', import.meta.url))
