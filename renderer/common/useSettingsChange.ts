import { useState } from 'react'

import type { SettingsPatch } from '#contract/settings/settings.ts'

import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'

export interface SettingsChange {
  /** The latest change was not stored. */
  failed: boolean
  /** True when it was stored. Otherwise the stored settings are read again, so that what is shown holds. */
  change: (patch: SettingsPatch) => Promise<boolean>
}

/** Changes settings of the whole application. The controls stay usable meanwhile: one that is disabled loses the keyboard's focus. */
export function useSettingsChange(): SettingsChange {
  const { peer } = useRpc()
  const { update } = useSettings()
  const [failed, setFailed] = useState(false)
  const change = async (patch: SettingsPatch): Promise<boolean> => {
    if (!peer) return false
    setFailed(false)
    try {
      await update(patch)
      return true
    } catch {
      setFailed(true)
      return false
    }
  }
  return { failed, change }
}
