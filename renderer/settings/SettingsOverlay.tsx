import { lazy, Suspense, useEffect, useEffectEvent } from 'react'

import { useNavigation } from '../base/navigation.ts'

const SettingsScreen = lazy(async () => ({ default: (await import('./SettingsScreen.tsx')).SettingsScreen }))

/** Shows the settings when somebody asks for them; a dialog that opens meanwhile takes their place until it closes. */
export function SettingsOverlay() {
  const { settingsOverlay, dialog, openSettings, closeSettings } = useNavigation()
  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== ',' || event.altKey || event.shiftKey || event.metaKey === event.ctrlKey) return
    event.preventDefault()
    if (!settingsOverlay) openSettings('general')
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent): void => pressKey(event)
    document.addEventListener('keydown', listener)
    return () => document.removeEventListener('keydown', listener)
  }, [])
  return (
    settingsOverlay &&
    !dialog && (
      <Suspense>
        <SettingsScreen {...settingsOverlay} onClose={closeSettings} />
      </Suspense>
    )
  )
}
