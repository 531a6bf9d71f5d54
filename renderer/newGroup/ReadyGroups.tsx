/*
 * Lists the ready groups of the catalog as buttons and reports the id of the one pressed. In the
 * short form the summary moves into the tooltip, the pictures shrink, and the first button leaves
 * the initial focus to whatever follows; in the long form it takes the focus itself. A failed load
 * shows a message with a retry, and until there is a catalog the list is empty.
 */
import { useId } from 'react'

import { Button } from '../kit/Button.tsx'
import { GroupAvatar } from '../kit/GroupAvatar.tsx'
import { useT } from '../kit/texts.ts'
import { RoleAvatar } from '../roles/RoleAvatar.tsx'
import type { BuiltinCatalogState } from '../roles/useBuiltinCatalog.ts'
import styles from './ReadyGroups.module.css'

interface ReadyGroupsProps extends Pick<BuiltinCatalogState, 'catalog' | 'error' | 'reload'> {
  /** Names alone, where the person's own Bots follow. */
  isShort: boolean
  /**
   * Holds for the group buttons only; the retry stays available.
   */
  disabled: boolean
  choose: (templateId: string) => void
}

/** Groups that come with their members, to pick one. */
export function ReadyGroups({ catalog, error, reload, isShort, disabled, choose }: ReadyGroupsProps) {
  const t = useT()
  const id = useId()
  return (
    <section aria-labelledby={id}>
      <h3 id={id} className={styles['heading']}>{t('builtin.templates')}</h3>
      {error && (
        <p role="alert" className={styles['problem']}>
          {t('builtin.role.loadFailed')} <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>
        </p>
      )}
      <ul className={styles['groups']} data-short={isShort || undefined}>
        {catalog?.groups.map((group, index) => (
          <li key={group.id}>
            <button type="button" autoFocus={!isShort && index === 0} disabled={disabled} {...(isShort && { title: group.summary })} onClick={() => choose(group.id)}>
              <GroupAvatar size={isShort ? 32 : 44}>
                {group.members.flatMap((member) => {
                  // A member is a role id. One that the catalog doesn't know is dropped by flatMap
                  // through the empty array, so it leaves no gap in the picture.
                  const role = catalog.roles.find((known) => known.id === member)
                  return role ? <RoleAvatar key={member} role={role} size={20} /> : []
                })}
              </GroupAvatar>
              <span>
                <b>{group.name}</b>
                {!isShort && <small>{group.summary}</small>}
              </span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
