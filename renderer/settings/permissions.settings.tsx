import { useEffect, useRef, useState } from 'react'

import { useSettings } from '../base/settings.ts'
import { SettingsBack, SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { type AdvancedPage, AdvancedPermissions } from '../permissions/AdvancedPermissions.tsx'
import { Grants } from '../permissions/Grants.tsx'
import { OutsideCommands } from '../permissions/OutsideCommands.tsx'
import { PermissionError } from '../permissions/PermissionError.tsx'
import { PermissionSections } from '../permissions/PermissionSections.tsx'
import { ProgramFolders } from '../permissions/ProgramFolders.tsx'
import { SandboxExceptions } from '../permissions/SandboxExceptions.tsx'
import { sandboxExceptions } from '../permissions/sandboxExceptions.ts'
import { SshHosts } from '../permissions/SshHosts.tsx'
import { type PermissionState, usePermissions } from '../permissions/usePermissions.ts'
import { Accounts } from '../secrets/Accounts.tsx'
import { Secrets } from '../secrets/Secrets.tsx'
import type { SettingsPageProps } from './sections.ts'

/** What every Bot may do, unless it has a setting of its own. */
export function Page({ target }: SettingsPageProps) {
  // Whoever asks for another place begins there, wherever the page was.
  return <Permissions key={target} target={target} />
}

function Permissions({ target }: SettingsPageProps) {
  const { t } = useSettings()
  const state = usePermissions()
  const [page, setPage] = useState<AdvancedPage | undefined>(target === 'direct-runs' ? target : undefined)
  const accounts = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (target === 'passwords') accounts.current?.scrollIntoView({ block: 'start' })
  }, [target])
  return page ? (
    <SettingsPage key={page}>
      <SettingsBack label={t('settings.permissions')} onClick={() => setPage(undefined)} />
      <PermissionError state={state} />
      <Advanced page={page} state={state} />
    </SettingsPage>
  ) : (
    <SettingsPage key="all">
      <PermissionSections state={state} />
      <Secrets />
      <div ref={accounts}><Accounts /></div>
      <Grants />
      <AdvancedPermissions state={state} open={setPage} />
    </SettingsPage>
  )
}

function Advanced({ page, state }: { page: AdvancedPage; state: PermissionState }) {
  const { settings, t } = useSettings()
  switch (page) {
    case 'sandbox': return <SandboxExceptions exceptions={sandboxExceptions(settings, t)} />
    case 'direct-runs': return <OutsideCommands />
    case 'paths': return <ProgramFolders state={state} />
    case 'ssh': return <SshHosts state={state} />
  }
}
