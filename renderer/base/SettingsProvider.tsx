/*
 * Supplies settings, language, theme and translator to the tree. The appearance is kept apart from
 * the settings, so it exists before they arrive and can run ahead of them. Reads, change events
 * and answers to update all end in apply, which takes over the settings and, when no choice is
 * waiting, the appearance and its saved copy. Two counters guard this: one discards reads
 * overtaken by a write, the other protects the latest choice.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'

import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'
import { resolveLanguage } from '#contract/text/language.ts'

import { TextsContext } from '../kit/texts.ts'
import { readAppearance, writeAppearance } from './appearance.ts'
import { createProxyTranslator } from './proxyTranslator.ts'
import { useRpc, useRpcEvent } from './rpc.ts'
import { SettingsContext } from './settings.ts'
import { useStartupDisplay } from './startup/display.ts'
import { useNetworkConfig } from './useNetworkConfig.ts'

const RETRY_MS = 5_000

export function SettingsProvider({ systemLocale, children }: { systemLocale: string; children: ReactNode }) {
  const { peer } = useRpc()
  const shown = useStartupDisplay()?.snapshot?.language
  const network = useNetworkConfig()
  const [settings, setSettings] = useState<Settings>()
  // A language from the startup snapshot goes before the saved one, while the theme comes from
  // storage.
  const [appearance, setAppearance] = useState(() => ({ ...readAppearance(), ...(shown && { language: shown }) }))
  /** Counts writes: a read that began before the latest one would bring back old values. */
  const writes = useRef(0)
  /** Choices of an appearance that wait for their answer. Until then the latest one stays, whatever comes of earlier ones. */
  const choices = useRef(0)

  const apply = useCallback((next: Settings): void => {
    setSettings(next)
    if (choices.current > 0) return
    const { language, theme } = next
    setAppearance({ language, theme })
    writeAppearance({ language, theme })
  }, [])

  const read = useCallback(
    async (isCurrent: () => boolean): Promise<void> => {
      // Remembered before the call and compared after it: if update raised the counter from 0 to 1
      // meanwhile, this answer is dropped.
      const started = writes.current
      const next = await peer?.call('settings.get')
      if (next && isCurrent() && started === writes.current) apply(next)
    },
    [peer, apply],
  )

  useEffect(() => {
    // Belongs to one run of the effect. After a change of peer, a late answer is not applied and a
    // late failure starts no new timer.
    let current = true
    let timer: number | undefined
    const begin = (): void => {
      read(() => current).catch(() => {
        if (!current) return
        // eslint-disable-next-line no-console
        console.warn('{"module":"startup","event":"settings_unavailable"}')
        // Without settings there is no screen to show, and nobody who could ask again.
        timer = window.setTimeout(begin, RETRY_MS)
      })
    }
    begin()
    return () => {
      current = false
      clearTimeout(timer)
    }
  }, [read])
  useRpcEvent('settings.changed', apply)

  const update = useCallback(
    async (patch: SettingsPatch): Promise<void> => {
      if (!peer) return
      // Counted before the call goes out, so that reads already under way are outdated from this
      // moment.
      writes.current += 1
      const { language, theme } = patch
      // Zero for a patch without language or theme, which then leaves the counter as it is.
      const choice = language || theme ? 1 : 0
      if (choice) setAppearance((now) => ({ language: language ?? now.language, theme: theme ?? now.theme }))
      choices.current += choice
      try {
        // The counter has to fall before apply runs. Otherwise apply would find this very choice
        // still waiting and skip the appearance.
        const next = await peer.call('settings.set', patch).finally(() => (choices.current -= choice))
        apply(next)
      } catch (error) {
        // Reading again undoes the appearance shown ahead, unless another choice still waits. A
        // failure of this read is swallowed, as the caller gets the first error.
        read(() => true).catch(() => {})
        throw error
      }
    },
    [peer, apply, read],
  )

  const language = resolveLanguage(appearance.language, systemLocale)
  const address = network?.address
  const t = useMemo(() => createProxyTranslator(language, address), [language, address])
  useEffect(() => {
    document.documentElement.lang = language === 'zh' ? 'zh-CN' : 'en'
  }, [language])
  const reading = settings?.chatFontSize
  useEffect(() => {
    if (reading) document.documentElement.dataset['reading'] = reading
  }, [reading])

  // Has an identity of its own, so components that use only texts don't render again when other
  // settings change.
  const texts = useMemo(() => ({ language, t }), [language, t])
  const value = useMemo(
    () => ({ ...texts, settings, network, update, theme: appearance.theme }),
    [texts, settings, network, update, appearance.theme],
  )
  return (
    <SettingsContext value={value}>
      <TextsContext value={texts}>{children}</TextsContext>
    </SettingsContext>
  )
}
