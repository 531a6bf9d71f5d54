import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { Grants } from '../permissions/Grants.tsx'
import { PermissionSections } from '../permissions/PermissionSections.tsx'
import { usePermissions } from '../permissions/usePermissions.ts'
import { Accounts } from '../secrets/Accounts.tsx'
import { Secrets } from '../secrets/Secrets.tsx'

/** What every Bot may do, unless it has a setting of its own. */
export function Page() {
  const state = usePermissions()
  return (
    <SettingsPage>
      <PermissionSections state={state} />
      <Secrets />
      <Accounts />
      <Grants />
    </SettingsPage>
  )
}
