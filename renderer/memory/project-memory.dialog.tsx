/*
 * Shows the memories of one project in a dialog, leaving the list and its editing to
 * MemoryScopeView.
 */
import type { DialogProps } from '../base/navigation.ts'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { useT } from '../kit/texts.ts'
import { MemoryScopeView } from './MemoryScopeView.tsx'
import styles from './memory.module.css'

/** What is remembered of the folder that a conversation works in. */
export function Dialog({ state: { projectId, name }, close }: DialogProps<'project-memory'>) {
  // Either part of the state may be missing. Without a name the title is the generic one; without
  // a projectId there is no owner to ask for, so a short guide takes the place of the list.
  const t = useT()
  return (
    <AppDialog kind="project-memory" title={name ? t('projectMemory.title', { name }) : t('projectMemory.titleGeneric')} mark={{ icon: 'briefcase', tone: 'orange' }} close={close}>
      <SettingsPage>
        <p className={styles['note']}>{t('projectMemory.lead')}</p>
        {projectId ? <MemoryScopeView owner={{ scope: 'project', ownerId: projectId }} /> : <SettingsEmpty icon="star" title={t('projectMemory.empty')} body={t('projectMemory.emptyGuide')} />}
      </SettingsPage>
    </AppDialog>
  )
}
