/*
 * Previews a planned group: its members with picture, name and role summary, and below them its
 * announcement. A member that reuses one of the person's Bots is shown as that Bot, the others as
 * their role.
 */
import type { BuiltinRoleView } from '#contract/builtin/role.ts'

import { useWorkspace } from '../base/workspace.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Chip } from '../kit/Chip.tsx'
import { useT } from '../kit/texts.ts'
import { RoleAvatar } from '../roles/RoleAvatar.tsx'
import styles from './ReadyGroupMembers.module.css'
import type { ReadyGroup } from './useReadyGroup.ts'

interface ReadyGroupMembersProps {
  group: NonNullable<ReadyGroup['group']>
  bots: ReadyGroup['bots']
  roles: readonly BuiltinRoleView[]
}

/** Who will be in the group, and what they keep to. */
export function ReadyGroupMembers({ group, bots, roles }: ReadyGroupMembersProps) {
  const t = useT()
  // A plan names a reused Bot by id only, so its picture has to come from the workspace.
  const known = useWorkspace((workspace) => workspace.bots)
  return (
    <>
      <p className={styles['note']}>{t('builtin.template.note')}</p>
      <ul className={styles['members']}>
        {bots.map(({ roleId, name, existingBotId, existingBotName }) => {
          // May be undefined, for instance while the catalog isn't there and the roles are empty.
          // The member is listed all the same, just without a summary.
          const role = roles.find(({ id }) => id === roleId)
          // Without an existingBotId nothing matches, and the picture of the role is used. The
          // same happens if the workspace doesn't know the Bot.
          const own = known.find(({ id }) => id === existingBotId)
          return (
            <li key={roleId}>
              {own ? <BotAvatar bot={own} size={40} label="" /> : role && <RoleAvatar role={role} size={40} />}
              <span>
                <b>{existingBotName ?? name}</b>
                <small>{role?.summary}</small>
              </span>
              {existingBotId && <Chip>{t('builtin.template.reused')}</Chip>}
              {roleId === group.coordinator && <Chip tone="teal">{t('group.coordinator')}</Chip>}
            </li>
          )
        })}
      </ul>
      <section className={styles['announcement']}>
        <h3>{t('group.announcement')}</h3>
        <p>{group.announcement}</p>
      </section>
    </>
  )
}
