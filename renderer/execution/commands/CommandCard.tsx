/*
 * Shows one background command with its state, its ports and its output, and lets the person stop
 * it or carry on after it. The command comes from the parent: what stopping or continuing returns
 * goes up through onChange, and the card changes when the parent passes the new command down. Only
 * the output is kept here, read on demand. Helpers at the end map status, exit code and errors to
 * a dot or a text.
 */
import { useEffect, useRef, useState } from 'react'

import type { BackgroundCommand } from '#contract/execution/backgroundCommand.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { listTime } from '../../common/timeLabels.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { StatusDot, type StatusDotProps } from '../../kit/StatusDot.tsx'
import { useTexts } from '../../kit/texts.ts'
import { FoldedText } from '../FoldedText.tsx'
import styles from './CommandCard.module.css'

const LIMIT_MS = 20_000

export interface CommandCardProps {
  command: BackgroundCommand
  /** Takes what an action made of the command. */
  onChange: (command: BackgroundCommand) => void
}

/** A command that a Bot left running: where it can be reached, what it writes, and its end. */
export function CommandCard({ command, onChange }: CommandCardProps) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  // Three actions of their own, so that each button shows its own progress and the output can be
  // read while the command is being stopped.
  const stopping = useAction()
  const continuing = useAction()
  const reading = useAction()
  // Undefined means closed; an empty text means open with nothing written.
  const [output, setOutput] = useState<string>()
  const { id, botId, status, ports, exitCode, continuation } = command
  const isRunning = status === 'running'
  // One line for three actions: an error from stopping hides one from continuing, and that hides
  // one from reading.
  const error = stopping.error ?? continuing.error ?? reading.error

  const change = async (action: typeof stopping, method: 'backgroundCommands.stop' | 'backgroundCommands.continue'): Promise<void> => {
    // The action passed in has to be the one whose button was pressed, as its busy state and error
    // are shown there.
    const changed = await action.run((signal) => requirePeer(peer).call(method, { botId, id }, { signal, timeoutMs: LIMIT_MS }), failure)
    if (changed) onChange(changed)
  }
  const toggleOutput = async (): Promise<void> => {
    // Closing forgets the text, so opening again reads what has been written since.
    if (output !== undefined) return setOutput(undefined)
    const read = await reading.run((signal) => requirePeer(peer).call('backgroundCommands.output', { botId, id }, { signal, timeoutMs: LIMIT_MS }), failure)
    // Tests the answer and not its text: a command that wrote nothing still opens the box, which
    // then says so.
    if (read) setOutput(read.text ?? '')
  }
  // A continuation without an entry in hints, such as "manual", gives no line here; that one gets
  // a button once the command has ended.
  const hint = continuation && hints[continuation]
  // Port links are shown just while the command runs. The exit code is compared with null, so that
  // 0 is shown too.
  return (
    <li className={styles['card']}>
      <code><FoldedText text={command.command} lines={2} /></code>
      <p className={styles['state']}>
        <StatusDot state={dotOf(command)} />
        <span role="status">
          {isRunning ? t('background.runningSince', { time: listTime(new Date(command.startedAt), language) }) : t(endingOf(command))}
          {exitCode !== null && ` · ${t('background.exitCode', { code: exitCode })}`}
        </span>
      </p>
      {hint && <p className={styles['hint']}>{t(hint)}</p>}
      {isRunning && ports.length > 0 && (
        <ul className={styles['ports']}>
          {ports.map((port) => (
            <li key={port}><a href={`http://localhost:${port}`} target="_blank" rel="noopener noreferrer">localhost:{port}</a></li>
          ))}
        </ul>
      )}
      <div className={styles['actions']}>
        <Button variant="ghost" aria-expanded={output !== undefined} loading={reading.busy} disabled={!peer} onClick={() => void toggleOutput()}>
          {t('background.viewOutput')}
        </Button>
        {isRunning && (
          <Button variant="ghost" loading={stopping.busy} disabled={!peer} onClick={() => void change(stopping, 'backgroundCommands.stop')}>
            {t('background.stop')}
          </Button>
        )}
        {!isRunning && continuation === 'manual' && (
          <Button variant="ghost" loading={continuing.busy} disabled={!peer} onClick={() => void change(continuing, 'backgroundCommands.continue')}>
            {t('background.continue')}
          </Button>
        )}
      </div>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {output !== undefined && <Output text={output || t('background.noOutput')} />}
    </li>
  )
}

/** Begins at the end, where the newest lines are. */
function Output({ text }: { text: string }) {
  const box = useRef<HTMLPreElement>(null)
  // Runs after each new text, once its height is known.
  useEffect(() => box.current?.scrollTo({ top: box.current.scrollHeight }), [text])
  return <pre ref={box} tabIndex={0} className={styles['output']}>{text}</pre>
}

const hints: Partial<Record<NonNullable<BackgroundCommand['continuation']>, TextKey>> = {
  waiting: 'background.botWaiting',
  automatic: 'background.autoContinue',
  resumed: 'background.continued',
}

/**
 * A missing exit code is no warning: null gives false, 0 gives false and 2 gives true, while the
 * status "failed" suffices without a code.
 */
const isWarning = ({ status, exitCode }: BackgroundCommand): boolean => status === 'failed' || (exitCode !== null && exitCode !== 0)

function dotOf(command: BackgroundCommand): StatusDotProps['state'] {
  if (command.status === 'running') return 'running'
  // Comes before the exit code is looked at, so a command that was stopped and left a code other
  // than 0 shows as stopped and not as failed.
  if (command.status === 'stopped') return 'stopped'
  return isWarning(command) ? 'failed' : 'done'
}

/**
 * Goes by status and reason alone. A command that ended with code 2 but without the status
 * "failed" reads as ended, with the code beside it and a failed dot.
 */
function endingOf({ status, stopReason }: BackgroundCommand): TextKey {
  if (status === 'failed') return 'background.failedShort'
  if (status !== 'stopped') return 'background.ended'
  if (stopReason === 'exposed') return 'background.stoppedExposed'
  return stopReason === 'time_limit' ? 'background.stoppedTime' : 'background.stoppedShort'
}

/**
 * Compares the whole message, so a code with more text around it gets the general error.
 */
function failure(error: unknown): TextKey {
  const reason = error instanceof RpcError ? error.message : ''
  if (reason === 'background_topic_busy') return 'background.topicBusy'
  return reason === 'background_continuation_unavailable' ? 'background.continuationUnavailable' : 'background.actionError'
}
