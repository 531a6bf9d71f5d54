/*
 * Shows the proxy rows as a section of the settings and, when `focus` is set, scrolls that section
 * to the top.
 */
import { useEffect, useRef } from 'react'

import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import styles from './NetworkProxy.module.css'
import { ProxyRows } from './ProxyRows.tsx'

/** The proxy among the settings. */
export function NetworkProxy({ focus = false }: { focus?: boolean }) {
  const t = useT()
  const root = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!focus) return
    // Waits for the next frame; the cleanup drops the scroll if the section goes or `focus`
    // changes before then.
    const frame = requestAnimationFrame(() => root.current?.scrollIntoView({ block: 'start' }))
    return () => cancelAnimationFrame(frame)
  }, [focus])
  return (
    <div ref={root} className={styles['proxy']}>
      <SettingsSection title={t('network.title')}>
        <ProxyRows />
      </SettingsSection>
    </div>
  )
}
