/*
 * Offers the sections as a list of choices and a small form that makes a new one. Both ways end in
 * the same `move`, which first finds out the id of the section and then writes it to the entry.
 * They share one action, so a move under way disables the choices and the form's button shows that
 * it is busy. The dialog closes itself only after a success.
 */
import { type FormEvent, useState } from 'react'

import type { SidebarEntry } from '#contract/sidebar/sidebar.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { AppDialog } from '../../kit/dialog/AppDialog.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './dialogs.module.css'

/** Puts a conversation into another section of the sidebar, also into one that is made for it. */
export function MoveDialog({ entry, close }: { entry: SidebarEntry; close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const sections = useWorkspace((workspace) => workspace.sections)
  const { busy, error, run } = useAction()
  // The name of the section to be made. It is trimmed both for the check and for the call, so
  // spaces alone leave the button disabled.
  const [name, setName] = useState('')

  // Takes a function instead of an id, so that making a section happens inside `run` and shares
  // the busy state and the error with the move itself. The id is awaited before `sidebar.update`
  // is sent, since the new section has to exist first. `null` stands for the default section.
  const move = async (findSection: () => Promise<string | null>): Promise<void> => {
    const moved = await run(async () =>
      requirePeer(peer).call('sidebar.update', { conversationKey: entry.conversationKey, groupId: await findSection() }))
    if (moved) close()
  }
  // Without `preventDefault` the browser would submit the form itself and load the page anew. The
  // new id comes from the answer to the create call.
  const moveToNew = (event: FormEvent): void => {
    event.preventDefault()
    void move(async () => (await requirePeer(peer).call('sidebar.groups.create', { name: name.trim() })).id)
  }
  // A section that is gone counts as none.
  const current = sections.find(({ id }) => id === entry.groupId)?.id ?? null
  return (
    <AppDialog title={t('workspace.move')} mark={{ icon: 'folder', tone: 'teal' }} busy={busy} close={close}>
      <ul className={styles['choices']}>
        {[{ id: null, name: t('workspace.defaultSection') }, ...sections].map((section) => (
          <li key={section.id}>
            <button type="button" disabled={busy} aria-current={section.id === current} onClick={() => void move(async () => section.id)}>
              <span>{section.name}</span>
              {section.id === current && <Icon name="check" size={16} />}
            </button>
          </li>
        ))}
      </ul>
      <form className={styles['line']} onSubmit={moveToNew}>
        <TextField required label={t('workspace.sectionName')} maxLength={200} value={name} onChange={({ target }) => setName(target.value)} />
        <Button type="submit" variant="secondary" loading={busy} disabled={!peer || !name.trim()}>{t('workspace.newSection')}</Button>
      </form>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </AppDialog>
  )
}
