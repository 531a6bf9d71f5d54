/*
 * Lets the person choose a model and thinking level for a Bot and then retries its unfinished run.
 * `RecoveryStatus` checks the run and reports through `setReady` whether it can go on; until then
 * submitting is blocked. Submitting first saves the choice to the Bot and then asks for the retry,
 * both within one action that shares its busy state and error. After an uncertain answer the
 * fields are locked but the button stays usable, so that only the same choice can be sent again.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ModelInfo } from '#contract/providers/model.ts'
import type { ThinkingLevel } from '#contract/providers/modelReference.ts'

import { type BrainPeer, requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspaceSource } from '../../base/workspace.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { ModelFields } from '../../common/ModelFields.tsx'
import { modelKey } from '../../common/modelKey.ts'
import { normalizedThinking } from '../../common/thinkingLevel.ts'
import { useAction } from '../../common/useAction.ts'
import { useCatalog } from '../../common/useCatalog.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ModelRecoveryDialog.module.css'
import { RecoveryStatus } from './RecoveryStatus.tsx'

export interface ModelRecoveryDialogProps {
  conversationId: string
  /** The run that didn't come to its end. */
  runId: string
  /** What it did for a group. */
  task?: { groupId: string; taskId: string }
  bot: Bot
  close: () => void
}

/**
 * Applies to each call separately, so saving the Bot and retrying the run may together take up to
 * 60 seconds.
 */
const LIMIT_MS = 30_000

/** Gives a Bot another model, or lets it think longer or shorter, and has it go on with what it left unfinished. */
export function ModelRecoveryDialog({ conversationId, runId, task, bot, close }: ModelRecoveryDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { refresh } = useWorkspaceSource()
  const { models, providers, loading, error: isUnread, reload } = useCatalog()
  const { busy, error, run } = useAction()
  const [isReady, setReady] = useState(false)
  // The form starts from the preference where there is one, but `saveBotModel` compares with the
  // Bot's `thinkingLevel`.
  const { modelProvider, modelId, thinkingPreference = bot.thinkingLevel } = bot
  // Read from the Bot only when the dialog is mounted, so a later refresh of the Bot doesn't
  // replace what the person picked.
  const [key, setKey] = useState(() => (modelProvider && modelId ? modelKey({ provider: modelProvider, id: modelId }) : ''))
  const [wanted, setWanted] = useState(thinkingPreference)
  const model = models.find((candidate) => modelKey(candidate) === key)
  // Derived anew on each render while `wanted` stays untouched, so a level that one model can't
  // offer is still remembered when the person switches to another. Until the catalog holds the
  // chosen model, the level is 'off' and nothing can be submitted.
  const level = model ? normalizedThinking(model, wanted) : 'off'
  // It may go on already. The same choice can be asked for again, and is not carried out twice.
  const mayGoOn = error === 'recovery.uncertain'

  const submit = async (): Promise<void> => {
    if (!model || !isReady) return
    const { provider, id } = model
    const started = await run(
      async (signal) => {
        const current = requirePeer(peer)
        // Has to come before the retry. If saving fails, no retry is sent; if only the retry
        // fails, the Bot keeps its new model.
        await saveBotModel(current, bot, model, level, signal)
        return current.call(
          'runs.retry',
          { ...(task ? { source: 'group', ...task } : { source: 'dm' }), botId: bot.id, conversationId, failedRunId: runId, model: { provider, id }, thinkingLevel: level, origin: 'user' },
          { signal, timeoutMs: LIMIT_MS },
        )
      },
      (failure) => (isUncertain(failure) ? 'recovery.uncertain' : 'recovery.failed'),
    )
    // Runs after a failure too, since the Bot may have been changed before the retry failed.
    void refresh()
    if (started) close()
  }
  return (
    <Overlay
      title={t('chat.recoverModel')}
      icon="key"
      tone="violet"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={
        <Button loading={busy} disabled={!peer || !model || !isReady} onClick={() => void submit()}>
          {t(mayGoOn ? 'recovery.check' : 'recovery.goOn')}
        </Button>
      }
    >
      <div className={styles['form']}>
        <p>{t('chat.recoverModelHelp', { name: bot.name })}</p>
        <ModelFields
          models={models}
          providers={providers}
          value={key}
          thinking={level}
          disabled={busy || mayGoOn}
          change={(next, thinking) => {
            setKey(next)
            // A change that names no thinking level keeps the one wanted so far.
            if (thinking) setWanted(thinking)
          }}
        />
        {isUnread && (
          <p role="alert" className={styles['line']}>
            {t('setup.failed')} <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>
          </p>
        )}
        {!loading && models.length === 0 && !isUnread && <p className={styles['note']}>{t('models.noConfiguredNote')}</p>}
        <RecoveryStatus conversationId={conversationId} runId={runId} botId={bot.id} busy={busy} onChecked={setReady} close={close} />
      </div>
    </Overlay>
  )
}

/** Sends only what is another than before. */
async function saveBotModel(peer: BrainPeer, bot: Bot, { provider, id }: ModelInfo, thinkingLevel: ThinkingLevel, signal: AbortSignal): Promise<void> {
  // Provider and id travel together even if just one differs. Another model at the same level
  // gives only `modelProvider` and `modelId`.
  const change = {
    ...((provider !== bot.modelProvider || id !== bot.modelId) && { modelProvider: provider, modelId: id }),
    ...(thinkingLevel !== bot.thinkingLevel && { thinkingLevel }),
  }
  // With nothing changed there is no call, and the retry follows at once.
  if (Object.keys(change).length > 0) await peer.call('bots.update', { botId: bot.id, ...change }, { signal, timeoutMs: LIMIT_MS })
}
