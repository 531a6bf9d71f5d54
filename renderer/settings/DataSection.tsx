/*
 * Shows where the data lies and how much room it takes, and offers to open the folder, clear the
 * startup display and clean up old runs. Opening and clearing share one task, while CleanUp has
 * its own. A finished clean-up raises a counter that StorageUse gets as its revision.
 */
import { useEffect, useState } from 'react'

import type { AppInfo } from '#contract/app/methods.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useStartupDisplay } from '../base/startup/display.ts'
import { SetupError, useTask } from '../common/useTask.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { CleanUp } from './CleanUp.tsx'
import styles from './DataSection.module.css'
import { StorageUse } from './StorageUse.tsx'

/** What the program keeps on this computer. */
export function DataSection() {
  const t = useT()
  const { peer } = useRpc()
  const startupDisplay = useStartupDisplay()
  const info = useAppInfo()
  const task = useTask()
  const [cleared, setCleared] = useState(false)
  const [cleanUps, setCleanUps] = useState(0)

  // Whatever the reason for the failure, the person sees one fixed text.
  const openFolder = (): Promise<void> =>
    task.run(() =>
      requirePeer(peer).call('app.openDataDir').catch(() => {
        throw new SetupError('settings.openDataDirError')
      }),
    )
  const clearDisplay = (): Promise<void> =>
    task.run(async () => {
      // Takes away the success line of an earlier try, so that it cannot stand beside a new error.
      setCleared(false)
      try {
        // A missing startup display counts as a failure here, since clearing it is all that was
        // asked; the catch gives it the same text as a failed clear.
        if (!startupDisplay) throw new Error('startup_cache_unavailable')
        await startupDisplay.clear()
      } catch {
        throw new SetupError('startup.clearFailed')
      }
      setCleared(true)
    })
  return (
    <SettingsSection title={t('settings.data')}>
      <SettingsRow
        label={t('settings.dataLocation')}
        note={
          <>
            {t('settings.dataLocationNote')}
            {info && <code dir="ltr" className={styles['path']}>{info.dataDir}</code>}
          </>
        }
      >
        <Button variant="secondary" disabled={!peer || task.busy} onClick={() => void openFolder()}>
          {t(`settings.openDataDir.${info?.platform ?? 'linux'}`)}
        </Button>
      </SettingsRow>
      <StorageUse revision={cleanUps} />
      <SettingsRow label={t('startup.clear')} note={t('startup.clearNote')}>
        <Button variant="secondary" disabled={task.busy} onClick={() => void clearDisplay()}>{t('startup.clearAction')}</Button>
      </SettingsRow>
      {task.error && <SettingsLine tone="danger" role="alert">{task.error}</SettingsLine>}
      {cleared && <SettingsLine tone="ok" role="status">{t('startup.cleared')}</SettingsLine>}
      <CleanUp onDone={() => setCleanUps((now) => now + 1)} />
    </SettingsSection>
  )
}

/**
 * Stays undefined when the call fails; the path is then left out and the folder button uses the
 * Linux wording.
 */
function useAppInfo(): AppInfo | undefined {
  const { peer } = useRpc()
  const [info, setInfo] = useState<AppInfo>()
  useEffect(() => {
    // Keeps an answer that comes after unmounting, or from an earlier peer, out of the state.
    let current = true
    peer?.call('app.getInfo').then((answer) => current && setInfo(answer), () => {})
    return () => {
      current = false
    }
  }, [peer])
  return info
}
