/*
 * Shows a command and its output in one of two ways. Output that the step already carries, or that
 * is still to come, goes straight to `Output`; for a finished command without it, `KeptOutput`
 * reads the log through the brain and then uses the same `Output`. A failed reading offers a
 * retry, which the outermost component carries out.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './CommandOutput.module.css'
import type { ToolStep } from './toolSteps.ts'

/** A command with what it put out: what has come so far, or what was kept of it. */
export function CommandOutput({ step: { tool, target }, runId }: { step: ToolStep; runId: string }) {
  const t = useT()
  const [attempt, setAttempt] = useState(0)
  // An exit code shows that the command has ended, so missing output is looked up in the log
  // instead of being waited for.
  const isKept = !tool.output && tool.exitCode !== null
  return (
    <div className={styles['terminal']}>
      {target && <pre tabIndex={0} aria-label={t('tool.command')} className={styles['command']}>{target}</pre>}
      {isKept ? (
        <KeptOutput key={attempt} runId={runId} toolCallId={tool.toolCallId} onRetry={() => setAttempt(attempt + 1)} />
      ) : (
        <Output text={tool.output ?? ''} isLive={tool.status === 'running'} />
      )}
    </div>
  )
}

/** Stays at the end of a growing output until somebody scrolls up. */
function Output({ text, isLive }: { text: string; isLive: boolean }) {
  const t = useT()
  const pane = useRef<HTMLPreElement>(null)
  // A ref, because scrolling shouldn't cause a render. Finished output starts out not following
  // and so stays at its top.
  const follows = useRef(isLive)
  // Runs before the browser paints, so growing text doesn't flicker at the old position.
  useLayoutEffect(() => {
    if (follows.current) pane.current?.scrollTo(0, pane.current.scrollHeight)
  }, [text])
  if (!text) return !isLive && <p className={styles['note']}>{t('tool.noOutput')}</p>
  return (
    <pre
      ref={pane}
      tabIndex={0}
      aria-label={t('tool.output')}
      className={styles['output']}
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        // Less than 24 pixels from the end still counts as the end. With a height of 1000 and 400
        // visible, a position of 580 leaves 20 and keeps following, while 500 leaves 100 and
        // stops. Scrolling back down resumes it.
        follows.current = isLive && scrollHeight - scrollTop - clientHeight < 24
      }}
    >
      {text}
    </pre>
  )
}

const READ_BYTES = 32 * 1024
const MAX_CHARACTERS = 40_000
const MAX_LINES = 200
const READ_MS = 22_000

/** What was kept of a command's output, read once. */
function KeptOutput({ runId, toolCallId, onRetry }: { runId: string; toolCallId: string; onRetry: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const [read, setRead] = useState<{ text: string } | { error: 'missing' | 'failed' }>()
  useEffect(() => {
    const reading = new AbortController()
    // Needs no rejection handler, since `readOutput` turns failures of the call into an outcome.
    // After an abort that outcome is dropped.
    void readOutput(peer, runId, toolCallId, reading.signal).then((outcome) => reading.signal.aborted || setRead(outcome))
    return () => reading.abort()
  }, [peer, runId, toolCallId])
  if (!read) return <p className={styles['note']}>{t('common.loading')}</p>
  if ('text' in read) return <Output text={read.text} isLive={false} />
  return (
    <div role="alert" className={styles['note']}>
      {t(read.error === 'missing' ? 'log.missing' : 'log.error')}
      <Button variant="ghost" onClick={onRetry}>{t('common.retry')}</Button>
    </div>
  )
}

async function readOutput(
  peer: BrainPeer | undefined,
  runId: string,
  toolCallId: string,
  signal: AbortSignal,
): Promise<{ text: string } | { error: 'missing' | 'failed' }> {
  // Shown as a failure for now; the effect reads again once a peer is there.
  if (!peer) return { error: 'failed' }
  try {
    const { text } = await peer.call('runs.readLog', { runId, toolCallId, limit: READ_BYTES }, { signal, timeoutMs: READ_MS })
    return { text: text.slice(-MAX_CHARACTERS).split('\n').slice(0, MAX_LINES).join('\n') }
  } catch (error) {
    // Only the code for a missing log counts as 'missing'. Everything else, a timeout included, is
    // 'failed'.
    return { error: error instanceof RpcError && error.code === RpcErrorCodes.runLogMissing ? 'missing' : 'failed' }
  }
}
