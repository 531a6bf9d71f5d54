/*
 * Lets a person pick a group's coordinator, its limit of automatic rounds and, when some member is
 * an agent, whether external agents get step context. The controls keep no draft of their own:
 * they show the group that comes in as a prop. A change goes through save as a patch with just the
 * field that changed, and then the workspace source is asked to refresh. A new value therefore
 * shows once the parent hands down an updated group. The controls share one busy flag and one
 * error line.
 */
import type { Bot } from '#contract/bots/bot.ts'
import { type Group, type GroupPatch, MAX_AUTO_ROUNDS } from '#contract/groups/group.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspaceSource } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { useT } from '../../kit/texts.ts'

/**
 * Milliseconds, passed as the timeout of an update call.
 */
const LIMIT_MS = 30_000
/**
 * The limits on offer run from 1 to MAX_AUTO_ROUNDS inclusive, because index + 1 turns 0, 1, 2
 * into 1, 2, 3. Zero is not a choice.
 */
const rounds = Array.from({ length: MAX_AUTO_ROUNDS }, (_, index) => index + 1)

/** Who coordinates a group, and how far its members go by themselves. */
export function GroupSettings({ group, members }: { group: Group; members: readonly Bot[] }) {
  const t = useT()
  const { peer } = useRpc()
  const { refresh } = useWorkspaceSource()
  const { busy, error, run } = useAction()
  const { id: groupId, coordinatorBotId, autoRoundLimit, externalAgentStepContext } = group
  const disabled = busy || !peer
  // The refresh follows without a look at how the update went. Both selects compare the picked
  // value with the current one first, so picking the same one again sends nothing. The round count
  // travels through the select as text, so '3' becomes 3 before it is compared and sent.
  const save = async (patch: GroupPatch): Promise<void> => {
    await run((signal) => requirePeer(peer).call('groups.update', { groupId, ...patch }, { signal, timeoutMs: LIMIT_MS }), () => 'group.saveFailed')
    await refresh()
  }
  // Image bots and agents can't be picked as coordinator. The switch further down looks at all
  // members instead, since it is about the agents left out here.
  const candidates = members.filter(({ category, kind }) => category !== 'image' && kind !== 'agent')
  return (
    <SettingsSection title={t('group.settings')}>
      <SettingsRow stacked label={t('group.coordinator')} note={t('group.coordinatorNote')}>
        <AppSelect
          label={t('group.coordinator')}
          hideLabel
          value={coordinatorBotId}
          disabled={disabled}
          options={candidates.map((bot) => ({ value: bot.id, label: bot.name, leading: <BotAvatar bot={bot} size={24} label="" /> }))}
          change={(botId) => botId !== coordinatorBotId && void save({ coordinatorBotId: botId })}
        />
      </SettingsRow>
      <SettingsRow stacked label={t('group.roundLimit')} note={t('group.roundLimitNote')}>
        <AppSelect
          label={t('group.roundLimit')}
          hideLabel
          value={`${autoRoundLimit}`}
          disabled={disabled}
          options={rounds.map((count) => ({ value: `${count}`, label: t('group.roundCount', { count }) }))}
          change={(count) => Number(count) !== autoRoundLimit && void save({ autoRoundLimit: Number(count) })}
        />
      </SettingsRow>
      {members.some(({ kind }) => kind === 'agent') && (
        <SettingsRow label={t('group.agentStepContext')} note={t('group.agentStepContextNote')}>
          <Switch
            label={t('group.agentStepContext')}
            checked={externalAgentStepContext}
            disabled={disabled}
            onCheckedChange={(isOn) => void save({ externalAgentStepContext: isOn })}
          />
        </SettingsRow>
      )}
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </SettingsSection>
  )
}
