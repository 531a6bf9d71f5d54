import { isGenerated } from '#contract/changes/generated.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { ReviewArea } from './review/ReviewArea.tsx'
import { useLatestRun } from './source/useLatestRun.ts'
import type { NumberedRequest } from './source/useChatChanges.ts'
import { useTurn } from './source/turns.ts'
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
  /** Says something to the Bot; resolves to whether it was accepted. */
  send?: ((text: string) => Promise<boolean>) | undefined
}

/** Beside a conversation: what was changed, and taking it back. */
export function ChangesPane({ request, target, send, ...pane }: ChangesPaneProps) {
  const latest = useLatestRun(target, request === undefined)
  const runId = request?.runId ?? latest
  const { data: turn } = useTurn(runId ?? undefined)
  const files = turn?.files.map(({ displayPath }) => ({ display: displayPath, generated: isGenerated(displayPath) })) ?? []
  return (
    <ReviewArea target={target} scope="turn" files={files} botName={pane.botName} running={pane.running} send={send}>
      <TurnScope key={runId} {...pane} target={target} runId={runId} request={request} />
    </ReviewArea>
  )
}
