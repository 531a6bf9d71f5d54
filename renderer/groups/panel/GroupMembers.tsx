/*
 * Lists a group's members and changes who they are. Adding and removing both go through `change`,
 * which calls the peer and shows a failure below the list; a removal is first confirmed in the
 * member's own row. The lists are derived from `group` and the workspace on each render, so a new
 * member appears when the group is passed in again. Who is needed, how many are left and whether
 * the group is full decide what is offered.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { type Group, MAX_GROUP_MEMBERS } from '#contract/groups/group.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button, IconButton } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './GroupMembers.module.css'

/**
 * How long adding or removing a member may take, in milliseconds: half a minute.
 */
const LIMIT_MS = 30_000

/** Who is in a group: each leads to what is known of that Bot, and can leave as long as the group needs it for nothing. */
export function GroupMembers({ group, members }: { group: Group; members: readonly Bot[] }) {
  const t = useT()
  const { peer } = useRpc()
  const { openBotPanel } = useNavigation()
  const { busy, error, run } = useAction()
  // The id of the member whose removal is being confirmed. As there is only one, asking about
  // another member closes the first question.
  const [leaving, setLeaving] = useState<string>()
  const { id: groupId, coordinatorBotId, workplace } = group
  // Counts the group's own entries, not `members`, which may lack a Bot.
  const isFull = group.members.length >= MAX_GROUP_MEMBERS
  // Bots that are neither archived nor in the group. When none is left, a note takes the place of
  // the select.
  const candidates = useWorkspace(({ bots }) => bots.filter(({ id, archivedAt }) => !archivedAt && group.members.every(({ botId }) => botId !== id)))
  // The coordinator cannot leave, and neither can the Bot whose folder the group works in. They
  // get no remove button at all.
  const isNeeded = (botId: string): boolean => botId === coordinatorBotId || (workplace.kind === 'folder' && workplace.botId === botId)

  const change = async (method: 'groups.addMember' | 'groups.removeMember', botId: string): Promise<void> => {
    // Only a result closes the question. After a failure it stays open beside the error, so the
    // person can try again or cancel.
    const changed = await run((signal) => requirePeer(peer).call(method, { groupId, botId }, { signal, timeoutMs: LIMIT_MS }), problemOf)
    if (changed) setLeaving(undefined)
  }
  return (
    <SettingsSection bare title={t('group.members')}>
      <ul className={styles['members']}>
        {group.members.map(({ botId }) => {
          // A member may have no Bot in the list. The row then has a general name and cannot be
          // opened, but the member can still be removed by id.
          const bot = members.find(({ id }) => id === botId)
          const name = bot?.name ?? t('group.member')
          // Removing is disabled at two members, so a group of three can lose one and then no
          // more. The row's button is also disabled for an archived Bot.
          return (
            <li key={botId}>
              <button type="button" disabled={!bot || Boolean(bot.archivedAt)} onClick={() => openBotPanel(botId, 'details', true)}>
                <BotAvatar bot={bot} unknown size={36} label="" />
                <span className={styles['text']}>
                  <strong title={name}>{name}</strong>
                  <span>{botId === coordinatorBotId ? t('group.coordinator') : bot?.description || t('group.memberRole')}</span>
                </span>
              </button>
              {!isNeeded(botId) && (
                <IconButton
                  variant="ghost"
                  label={t('group.removeMember', { name })}
                  title={t('group.removeMember', { name })}
                  disabled={busy || !peer || group.members.length <= 2}
                  onClick={() => setLeaving(botId)}
                >
                  <Icon name="close" size={14} />
                </IconButton>
              )}
              {leaving === botId && (
                <div role="group" aria-label={t('group.removeConfirm', { name })} className={styles['question']}>
                  <p>{t('group.removeConfirm', { name })}</p>
                  <Button variant="ghost" autoFocus disabled={busy} onClick={() => setLeaving(undefined)}>{t('common.cancel')}</Button>
                  <Button danger loading={busy} onClick={() => void change('groups.removeMember', botId)}>{t('group.confirm')}</Button>
                </div>
              )}
            </li>
          )
        })}
      </ul>
      {isFull || candidates.length === 0 ? (
        <p className={styles['note']}>{t(isFull ? 'group.full' : 'group.noCandidates')}</p>
      ) : (
        <AppSelect
          label={t('group.addMember')}
          hideLabel
          value=""
          disabled={busy || !peer}
          options={candidates.map((bot) => ({ value: bot.id, label: bot.name, leading: <BotAvatar bot={bot} size={24} label="" /> }))}
          change={(botId) => void change('groups.addMember', botId)}
        />
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </SettingsSection>
  )
}

/**
 * Recognizes the refusal by its exact message, so this text has to match what the other side
 * throws. Everything else, a timeout included, gives the general text.
 */
const problemOf = (error: unknown): TextKey => (error instanceof RpcError && error.message === 'Cancel member tasks first' ? 'group.openTasks' : 'group.saveFailed')
