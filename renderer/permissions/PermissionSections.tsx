/*
 * Lays out the permission rows in three sections: work on this computer, the network, and sharing.
 * One state object is handed to the error line and to the rows, so they show and change the same
 * data. The error line stands outside the check for data, so a first reading that fails can still
 * be shown and retried.
 */
import { hostPlatform } from '../base/hostPlatform.ts'
import { isolationReasonText } from '../common/isolationReasonText.ts'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import { localCategories, sharingCategories } from './categories.ts'
import { CategoryRow } from './CategoryRow.tsx'
import { NetworkRows } from './NetworkRows.tsx'
import { PermissionError } from './PermissionError.tsx'
import type { PermissionState } from './usePermissions.ts'

/** All that is decided beforehand, for everybody or for one Bot. */
export function PermissionSections({ state }: { state: PermissionState }) {
  const t = useT()
  const { data } = state
  const isolation = data?.isolation
  // Goes to the row for running commands alone. Windows gets no note; elsewhere it says that
  // isolation is on, or else gives the reason why not, if there is a text for it.
  const commandNote =
    hostPlatform() === 'win32' ? undefined : isolation?.available ? t('permissions.isolationOn') : isolationReasonText(isolation?.reason, t) || undefined
  return (
    <>
      <PermissionError state={state} />
      {data && (
        <>
          <SettingsSection title={t('permissions.operations')}>
            {localCategories.map((category) => (
              <CategoryRow key={category} category={category} state={state} note={category === 'run_command' ? commandNote : undefined} />
            ))}
          </SettingsSection>
          <SettingsSection title={t('permissions.network')}>
            <CategoryRow category="web" state={state} />
            <NetworkRows state={state} />
          </SettingsSection>
          <SettingsSection title={t('permissions.sharing')}>
            {sharingCategories.map((category) => <CategoryRow key={category} category={category} state={state} />)}
          </SettingsSection>
        </>
      )}
    </>
  )
}
