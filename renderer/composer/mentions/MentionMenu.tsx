/*
 * Renders the list of members that match the name being written and marks the active one. The
 * state comes from outside: the menu only reports a click through choose and scrolls the active
 * option into view. Element ids are built by the same function for the options and for the lookup,
 * so the two must keep using it.
 */
import { useEffect } from 'react'

import { BotAvatar } from '../../kit/Avatar.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../commands/CommandMenu.module.css'
import { type MentionMenuState, type MentionScope, mentionOptionId } from './useMentionMenu.ts'

/** Above the field: the members whose name may be the one that is being written. */
export function MentionMenu({ id, menu: { options, active, choose }, scope }: { id: string; menu: MentionMenuState; scope: MentionScope }) {
  const t = useT()
  const activeId = mentionOptionId(id, active.id)
  // Runs after the options are in the document, and again only when another member becomes active.
  useEffect(() => {
    document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
  }, [activeId])
  return (
    <div className={styles['menu']}>
      <div id={id} role="listbox" aria-label={t('group.mention')} className={styles['list']}>
        {options.map((member) => {
          // Compares with all members of the scope, not just the options shown, so a namesake that
          // isn't listed counts too.
          const isNamesake = scope.members.some(({ id: other, name }) => other !== member.id && name === member.name)
          // Two members called Ann each show their description, or their id if it is empty. This
          // goes before the coordinator's label, which a namesake therefore doesn't get.
          const note = isNamesake ? (member.description || member.id) : member.id === scope.coordinatorBotId ? t('group.coordinator') : undefined
          return (
            <div
              key={member.id}
              id={mentionOptionId(id, member.id)}
              role="option"
              tabIndex={-1}
              aria-selected={member === active}
              className={styles['option']}
              // The field keeps the focus.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => choose(member)}
            >
              <BotAvatar bot={member} size={32} label="" />
              <span className={styles['text']}>
                <strong>{member.name}</strong>
                {note && <span title={note}>{note}</span>}
              </span>
            </div>
          )
        })}
      </div>
    </div>
  )
}
