/*
 * Puts the memories about the user and their upkeep into one dialog. The maintenance status is
 * fetched once here and shared: the memory view gets all of it, `MemoryDreams` just the daily
 * usage.
 */
import type { DialogProps } from '../base/navigation.ts'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { useT } from '../kit/texts.ts'
import { MemoryScopeView } from './MemoryScopeView.tsx'
import { MemoryDreams } from './upkeep/MemoryDreams.tsx'
import { MemorySortIntoPlace } from './upkeep/MemorySortIntoPlace.tsx'
import { useMemoryMaintenance } from './useMemoryMaintenance.ts'

/** What all Bots know of the person. */
export function Dialog({ state, close }: DialogProps<'about-you'>) {
  const t = useT()
  const maintenance = useMemoryMaintenance()
  // Nothing waits for the status, which may be undefined at first. The owner is a fixed pair, as
  // these memories belong to no single Bot.
  return (
    <AppDialog kind="about-you" title={t('appMenu.aboutYou')} mark={{ icon: 'user', tone: 'pink' }} close={close}>
      <SettingsPage>
        <MemoryScopeView owner={{ scope: 'user', ownerId: 'user' }} maintenance={maintenance} />
        <MemoryDreams dailyUsage={maintenance?.dailyUsage} budgetFocus={state.budgetFocus} />
        <MemorySortIntoPlace />
      </SettingsPage>
    </AppDialog>
  )
}
