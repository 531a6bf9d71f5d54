import { mergeTranslations } from './dictionary.ts'
import { section as media } from './sections/media.ts'
import { section as teams } from './sections/teams.ts'

/** Sections by themselves, for code that looks a text up in one area only. */
export const mediaZh = mergeTranslations([media], 'zh')
export const teamsZh = mergeTranslations([teams], 'zh')
export const teamsEn = mergeTranslations([teams], 'en')
