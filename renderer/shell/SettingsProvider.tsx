/*
 * Holds the settings for everything below it, and reads and writes them through the current peer.
 * The first read, the `settings.changed` event and the answer to an update all end in `apply`,
 * which also writes language and theme to the stored appearance. That appearance serves until the
 * settings arrive, so there is a language and a theme from the first render on.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'

import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'
import { resolveLanguage } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { readAppearance, writeAppearance } from './appearance.ts'
import { useRpc, useRpcEvent } from './rpc.ts'
import { SettingsContext } from './settings.ts'

export function SettingsProvider({ systemLocale, children }: { systemLocale: string; children: ReactNode }) {
  const { peer } = useRpc()
  const [settings, setSettings] = useState<Settings>()
  const [appearance, setAppearance] = useState(readAppearance)
  /** Counts writes: a read that began before the latest one would bring back old values. */
  const writes = useRef(0)

  const apply = useCallback((next: Settings): void => {
    setSettings(next)
    const { language, theme } = next
    setAppearance({ language, theme })
    writeAppearance({ language, theme })
  }, [])

  const read = useCallback(
    async (isCurrent: () => boolean): Promise<void> => {
      // A read that starts at 2 writes and returns after an update has made it 3 is dropped.
      const started = writes.current
      const next = await peer?.call('settings.get')
      if (next && isCurrent() && started === writes.current) apply(next)
    },
    [peer, apply],
  )

  useEffect(() => {
    let current = true
    read(() => current).catch(() => {
      // eslint-disable-next-line no-console
      if (current) console.warn('{"module":"startup","event":"settings_unavailable"}')
    })
    // After a change of peer or unmounting, a late answer to the old read is ignored.
    return () => {
      current = false
    }
  }, [read])
  useRpcEvent('settings.changed', apply)

  const update = useCallback(
    async (patch: SettingsPatch): Promise<void> => {
      if (!peer) return
      writes.current += 1
      const { language, theme } = patch
      // Shows the choice at once; `settings` itself waits for the brain's answer.
      if (language || theme) setAppearance((now) => ({ language: language ?? now.language, theme: theme ?? now.theme }))
      try {
        apply(await peer.call('settings.set', patch))
      } catch (error) {
        // The appearance may now show what was never saved, so the saved values are read again.
        // The caller still gets the first error.
        read(() => true).catch(() => {})
        throw error
      }
    },
    [peer, apply, read],
  )

  const language = resolveLanguage(appearance.language, systemLocale)
  const t = useMemo(() => createTranslator(language), [language])
  useEffect(() => {
    document.documentElement.lang = language === 'zh' ? 'zh-CN' : 'en'
  }, [language])

  const value = useMemo(
    () => ({ update, language, theme: appearance.theme, t, ...(settings && { settings }) }),
    [settings, update, language, appearance.theme, t],
  )
  return <SettingsContext value={value}>{children}</SettingsContext>
}
