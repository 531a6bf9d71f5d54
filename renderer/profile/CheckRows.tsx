/*
 * Shows the switches for automatic checks and for review by another Bot, with a choice of
 * reviewer. Changes run through one shared action, so a failure of either kind appears in the same
 * line at the bottom. Turning review on may first create a reviewer.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { useAutoCheck } from '../autoCheck/useAutoCheck.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useT } from '../kit/texts.ts'
import type { SaveBot } from './useBotEditor.ts'
import { useReviewers } from './useReviewers.ts'

/**
 * Both the role looked for among the reviewers and the one a new Bot is made from; these must
 * agree, or each switching on would create another.
 */
const REVIEWER_ROLE = 'code-reviewer'

/** What looks over the Bot's changes: commands of the folder, and another Bot. */
export function CheckRows({ bot, save }: { bot: Bot; save: SaveBot }) {
  const t = useT()
  const { peer } = useRpc()
  const { refresh } = useWorkspaceSource()
  const checks = useAutoCheck(peer, bot.id)
  const reviewers = useReviewers()
  const { busy, error, run } = useAction()
  // Undefined while the list loads or when the stored id isn't in it; the select then shows the
  // recommended entry.
  const chosen = reviewers?.find(({ id }) => id === bot.reviewBotId)
  // The empty value stands for no reviewer of one's own choice, and is saved as null.
  const options = [
    { value: '', label: t('panel.review.recommend') },
    ...(reviewers ?? []).map(({ id, name }) => ({ value: id, label: id === bot.id ? t('panel.review.self', { name }) : name })),
  ]
  const switchReview = (autoReview: boolean): Promise<unknown> =>
    run(async () => {
      // Switching off needs no reviewer. An unloaded list would count as having none, which is why
      // the switch is disabled until it is there.
      const isThere = !autoReview || reviewers?.some(({ role }) => role?.id === REVIEWER_ROLE)
      const made = isThere ? undefined : (await requirePeer(peer).call('builtin.createBot', { roleId: REVIEWER_ROLE }, { timeoutMs: 60_000 })).bot
      // One patch turns review on and names the new reviewer. If one with the role existed, only
      // autoReview is sent and the stored choice stays as it is.
      const problem = await save({ autoReview, ...(made && { reviewBotId: made.id }) })
      // Comes before the problem is thrown: the new Bot exists even if saving failed, and must
      // show up in the workspace.
      if (made) await refresh()
      expectSaved(problem)
    })
  const chooseReviewer = (id: string): Promise<unknown> => run(async () => expectSaved(await save({ reviewBotId: id || null })))
  return (
    <>
      <SettingsRow label={t('autoCheck.title')} note={t('panel.autoCheckNote')}>
        <Switch
          label={t('autoCheck.title')}
          checked={checks.settings?.enabled ?? false}
          disabled={!checks.settings}
          onCheckedChange={(enabled) => void run(() => checks.set({ enabled }))}
        />
      </SettingsRow>
      <SettingsRow label={t('panel.review.auto.title')} note={t('panel.review.auto.note')}>
        <Switch
          label={t('panel.review.auto.title')}
          checked={bot.autoReview ?? false}
          disabled={!reviewers}
          onCheckedChange={(next) => void switchReview(next)}
        />
      </SettingsRow>
      {(bot.autoReview || chosen) && (
        <SettingsRow stacked label={t('panel.review.reviewer')}>
          <AppSelect
            label={t('panel.review.reviewer')}
            hideLabel
            value={chosen?.id ?? ''}
            options={options}
            disabled={!reviewers || busy}
            change={(id) => void chooseReviewer(id)}
          />
        </SettingsRow>
      )}
      {error && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </>
  )
}

/**
 * Bridges two ways of failing: save returns its problem, while the action takes a thrown error.
 */
function expectSaved(problem: string | undefined): void {
  if (problem !== undefined) throw new Error(problem)
}
