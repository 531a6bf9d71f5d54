import type { Root } from 'hast'

/** Colours code by its language; nothing for a language that is not known. What knows the languages is loaded on first use. */
export async function highlight(language: string, code: string): Promise<Root | undefined> {
  const lowlight = await (loaded ??= import('./languages.ts')).then((module) => module.lowlight)
  return lowlight.registered(language) ? lowlight.highlight(language, code) : undefined
}

let loaded: Promise<typeof import('./languages.ts')> | undefined
