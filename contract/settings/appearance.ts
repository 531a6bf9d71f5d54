import * as z from 'zod'

export const LanguageSettingSchema = z.enum(['system', 'zh', 'en'])
export const ThemeSettingSchema = z.enum(['system', 'light', 'dark'])

export const ChatFontSizeSchema = z.enum(['small', 'medium', 'large'])
export type ChatFontSize = z.infer<typeof ChatFontSizeSchema>
