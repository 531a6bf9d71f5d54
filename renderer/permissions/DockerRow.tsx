/*
 * Lets the person choose which Docker runtime commands may use. A choice other than disabled is
 * first held as pending and shown with a warning; only the button in that warning saves it.
 * Disabling is saved at once. What is stored comes in through the permission state, so the row
 * itself keeps nothing but the unconfirmed choice.
 */
import { useState } from 'react'

import type { PermissionsSettings } from '#contract/permissions/settings.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { Button } from '../kit/Button.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { useT } from '../kit/texts.ts'
import type { PermissionState } from './usePermissions.ts'

type Runtime = NonNullable<PermissionsSettings['dockerRuntime']>

/**
 * The const assertion keeps the value as the literal 'desktop', which is what lets it stand as a
 * Runtime in each list.
 */
const desktop = { value: 'desktop', label: 'Docker Desktop' } as const

/** What each system has, and what there is to know about it. */
const runtimesOf = (platform: ReturnType<typeof hostPlatform>): { note: TextKey; runtimes: readonly { value: Runtime; label: string }[] } => {
  // Whatever is neither Windows nor Linux gets the macOS choices.
  if (platform === 'win32') return { note: 'docker.windows', runtimes: [desktop] }
  if (platform === 'linux') return { note: 'docker.linux', runtimes: [desktop, { value: 'engine', label: 'Docker Engine' }] }
  return { note: 'docker.mac', runtimes: [{ value: 'orbstack', label: 'OrbStack' }, desktop] }
}

/** Which Docker commands may ask for. To open one takes a second look, to close it takes none. */
export function DockerRow({ state: { data, connected, save } }: { state: PermissionState }) {
  const t = useT()
  // While this is set it wins over the stored value in the control, so the control can show a
  // runtime that is not enabled yet.
  const [pending, setPending] = useState<Runtime>()
  const { note, runtimes } = runtimesOf(hostPlatform())
  const choose = (runtime: Runtime): void => {
    // Choosing disabled also drops a pending runtime, and with it the warning. The control then
    // shows the stored value again until the save has changed it.
    setPending(runtime === 'disabled' ? undefined : runtime)
    if (runtime === 'disabled') void save({ dockerRuntime: runtime })
  }
  const enable = async (): Promise<void> => {
    // When the save did not succeed, the choice and its warning stay, so it can be tried again or
    // cancelled.
    if (await save({ dockerRuntime: pending })) setPending(undefined)
  }
  return (
    <>
      <SettingsRow
        label={t('docker.title')}
        note={t('permissions.short.docker')}
        info={[t('docker.risk'), t(note), t('docker.lifecycle')].map((text) => <p key={text}>{text}</p>)}
      >
        <SegmentedControl
          label={t('docker.title')}
          options={[{ value: 'disabled', label: t('docker.disabled') }, ...runtimes]}
          value={pending ?? data?.dockerRuntime ?? 'disabled'}
          disabled={!connected || !data}
          onValueChange={choose}
        />
      </SettingsRow>
      {pending && (
        <SettingsLine
          tone="warn"
          role="alert"
          action={(
            <>
              <Button variant="ghost" disabled={!connected} onClick={() => setPending(undefined)}>{t('common.cancel')}</Button>
              <Button variant="secondary" disabled={!connected} onClick={() => void enable()}>{t('docker.enable')}</Button>
            </>
          )}
        >
          {t('docker.confirm')}
        </SettingsLine>
      )}
    </>
  )
}
