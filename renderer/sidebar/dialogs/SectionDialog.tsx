/*
 * Holds one form for two tasks: with a `section` it renames that one, without it makes a new one.
 * Saving and removing share one action, so their busy state and error appear in the same place.
 * Removing takes two steps, a first button that only opens a question and a second that makes the
 * call. Either way the dialog closes only when the call has succeeded.
 */
import { type FormEvent, useState } from 'react'

import type { SidebarGroup } from '#contract/sidebar/sidebar.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { AppDialog } from '../../kit/dialog/AppDialog.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './dialogs.module.css'

/** Makes a section of the sidebar, or changes one. */
export function SectionDialog({ section, close }: { section?: SidebarGroup | undefined; close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // Read from `section` on the first render only, so a later change to the section does not
  // overwrite what is being typed.
  const [name, setName] = useState(section?.name ?? '')
  // Once true it stays so until the dialog is gone: the first button gives way to the question,
  // which also remains after a failed removal.
  const [removing, setRemoving] = useState(false)

  const save = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // The two calls may answer with different types. `unknown` covers both, since only the success
    // of the action counts here.
    const saved = await run((): Promise<unknown> => {
      const brain = requirePeer(peer)
      return section
        ? brain.call('sidebar.groups.update', { id: section.id, name: name.trim() })
        : brain.call('sidebar.groups.create', { name: name.trim() })
    })
    if (saved) close()
  }
  const remove = async (): Promise<void> => {
    // The check on `section` makes this do nothing for a new section, which has no id to remove.
    if (section && (await run(() => requirePeer(peer).call('sidebar.groups.remove', { id: section.id })))) close()
  }
  return (
    <AppDialog
      title={t(section ? 'workspace.sectionActions' : 'workspace.newSectionItem')}
      mark={section ? { icon: 'edit', tone: 'blue' } : { icon: 'folder', tone: 'amber' }}
      busy={busy}
      close={close}
    >
      <form className={styles['form']} onSubmit={(event) => void save(event)}>
        <TextField data-dialog-initial-focus required label={t('workspace.sectionName')} maxLength={200} value={name} onChange={({ target }) => setName(target.value)} />
        <div className={styles['actions']}>
          {section && !removing && (
            <Button variant="ghost" danger disabled={busy} onClick={() => setRemoving(true)}>{t('workspace.removeSection')}</Button>
          )}
          <Button type="submit" loading={busy} disabled={!peer || !name.trim()}>{t(section ? 'common.save' : 'workspace.createSection')}</Button>
        </div>
      </form>
      {removing && (
        <div role="group" aria-label={t('workspace.removeSection')} className={styles['confirm']}>
          <p>{t('workspace.confirmSection')}</p>
          <Button autoFocus variant="secondary" danger disabled={busy} onClick={() => void remove()}>{t('common.delete')}</Button>
        </div>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </AppDialog>
  )
}
