import type { ChangesTarget } from '#contract/changes/target.ts'

import { EvidencePanel } from '../evidence/EvidencePanel.tsx'
import styles from './ChangesPane.module.css'
import { useLatestRun } from './source/useLatestRun.ts'
import type { NumberedRequest } from './source/useChatChanges.ts'
import { TurnScope } from './turn/TurnScope.tsx'

export interface ChangesPaneProps {
  target: ChangesTarget
  botName: string
  /** What was asked for last; without it, what the Bot changed last is shown. */
  request: NumberedRequest | undefined
  /** Room for the files and the text of one of them side by side. */
  wide: boolean
  /** The Bot works. */
  running: boolean
}

/** Beside a conversation: what was changed, and taking it back. */
export function ChangesPane({ request, target, ...pane }: ChangesPaneProps) {
  const latest = useLatestRun(target, request === undefined)
  const runId = request?.runId ?? latest
  const { conversationKey, topicId } = target
  return (
    <>
      <TurnScope key={runId} {...pane} target={target} runId={runId} request={request} />
      {topicId !== undefined && <div className={styles['evidence']}><EvidencePanel botId={conversationKey.slice('dm:'.length)} conversationId={topicId} /></div>}
    </>
  )
}
