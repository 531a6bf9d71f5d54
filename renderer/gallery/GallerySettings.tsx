/*
 * Keeps language and theme in React state and in the stored appearance, and hands them down
 * through the settings, texts and theme providers. A change goes through `update`, which stores it
 * and sets the state; the memo then builds a new context value with a fresh translator.
 */
import { type ReactNode, useLayoutEffect, useMemo, useState } from 'react'

import { resolveLanguage } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { readAppearance, writeAppearance } from '../base/appearance.ts'
import { SettingsContext } from '../base/settings.ts'
import { TextsContext } from '../kit/texts.ts'
import { ThemeProvider } from '../kit/ThemeProvider.tsx'

/** The application's settings without a brain: language and theme are kept as the application keeps them. */
export function GallerySettings({ children }: { children: ReactNode }) {
  const [appearance, setAppearance] = useState(readAppearance)
  const value = useMemo(() => {
    const language = resolveLanguage(appearance.language, navigator.language)
    return {
      language,
      theme: appearance.theme,
      t: createTranslator(language),
      // Fields left out keep their stored value: `{ theme: 'dark' }` over a stored `en` writes
      // `en` and `dark`. The language comes from the stored appearance and not from the resolved
      // one, so changing the theme does not fix the language that was worked out from the browser.
      update: ({ language: nextLanguage, theme }: Partial<typeof appearance>): Promise<void> => {
        const next = { language: nextLanguage ?? appearance.language, theme: theme ?? appearance.theme }
        writeAppearance(next)
        setAppearance(next)
        return Promise.resolve()
      },
    }
  }, [appearance])
  // A layout effect runs before the browser paints, so the document never shows new texts under
  // the old `lang`.
  useLayoutEffect(() => {
    document.documentElement.lang = value.language === 'zh' ? 'zh-CN' : 'en'
  }, [value.language])
  return (
    <SettingsContext value={value}>
      <TextsContext value={value}>
        <ThemeProvider theme={appearance.theme}>{children}</ThemeProvider>
      </TextsContext>
    </SettingsContext>
  )
}
