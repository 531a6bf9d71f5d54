/*
 * Switches between active and archived memories, with the counts taken from the loaded page and
 * the choice passed to `show`.
 */
import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useT } from '../kit/texts.ts'
import type { MemoryScopeState } from './useMemoryScope.ts'

/** The way to the archive and back, once there is something in it. */
export function MemoryStates({ data, state, show, disabled }: MemoryScopeState) {
  const t = useT()
  const { activeCount = 0, archivedCount = 0 } = data ?? {}
  // Also true before a page is loaded. Whoever is still in the archive gets a button back;
  // otherwise nothing is drawn.
  if (archivedCount === 0) {
    return state === 'archived' && <Button variant="ghost" disabled={disabled} onClick={() => show('active')}>{t('memorySettings.active')}</Button>
  }
  // For 'all' neither option matches, so no value is given.
  return (
    <SegmentedControl
      label={t('memorySettings.archiveView')}
      options={[
        { value: 'active', label: t('memorySettings.activeCount', { count: activeCount }) },
        { value: 'archived', label: t('memorySettings.archivedCount', { count: archivedCount }) },
      ]}
      value={state === 'all' ? undefined : state}
      disabled={disabled}
      onValueChange={show}
    />
  )
}
