/*
 * Offers one recovery action after a failed start, chosen by recoveryStep from the diagnostics.
 * Retrying, allowing more time and running as the person are single buttons; importing paths and
 * signing in have small flows with their own state. Both flows end in the caller's retry, so the
 * connection is started again only through the callbacks passed in.
 */
import { useState } from 'react'

import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import styles from './details.module.css'
import { recoveryStep } from './recoveryStep.ts'

/**
 * Upper limit for the joined list of path entries, old and new together; exactly 200 is still
 * saved.
 */
const MOST_PATHS = 200

export interface RecoveryProps {
  diagnostics: ConnectorDiagnostics
  disabled: boolean
  askRunAsMe: () => void
  retry: () => void
  retryWithMoreTime: (() => void) | undefined
}

/** Offers the one thing that helps most after a failed start. */
export function Recovery({ diagnostics, disabled, askRunAsMe, retry, retryWithMoreTime }: RecoveryProps) {
  const t = useT()
  // Also told whether a retry with more time exists, so that the choice can take it into account.
  const step = recoveryStep(diagnostics, retryWithMoreTime !== undefined)
  if (step === 'importPaths') return <PathImport disabled={disabled} retry={retry} />
  if (step === 'login') return <LoginHelp diagnostics={diagnostics} disabled={disabled} retry={retry} />
  // Only 'retry' and 'extend' are named; any other step left at this point leads to running as the
  // person. A new kind of step therefore needs its own branch above.
  const press = step === 'retry' ? retry : step === 'extend' ? retryWithMoreTime : askRunAsMe
  return <Button disabled={disabled} onClick={press}>{t(step === 'retry' ? 'common.retry' : `connectors.recovery.${step}`)}</Button>
}

/** Finds programs where the person's own terminal finds them. */
function PathImport({ disabled, retry }: Pick<RecoveryProps, 'disabled' | 'retry'>) {
  const t = useT()
  const { run, busy, error, disabled: cannotRun } = useConnectorAction()
  // Undefined shows the opening button, 'asking' the question before reading, and a list the paths
  // found. An empty list is truthy, so it stays in the flow and shows the unavailable message.
  const [step, setStep] = useState<'asking' | readonly string[]>()
  const source = hostPlatform() === 'win32' ? 'windows' : 'terminal'
  if (!step) return <Button disabled={disabled} onClick={() => setStep('asking')}>{t('connectors.recovery.importPaths')}</Button>

  const read = async (): Promise<void> => {
    // Nothing is stored yet: the paths found are first listed for confirmation. If the call gives
    // no result, the step stays at 'asking' and the button can be pressed again.
    const found = await run((peer, signal) => peer.call('permissions.paths.discover', { source }, { signal }))
    if (found) setStep(found.paths)
  }
  const save = async (paths: readonly string[]): Promise<void> => {
    // Joins the stored entries with the new ones, stored first and duplicates dropped. With 198
    // stored and 3 found, one of them known, the total is 200 and is written; were all 3 new, 201
    // would be too many. The list is returned either way, so the caller can tell too many from a
    // failed call.
    const joined = await run(async (peer, signal) => {
      const { pathEntries = [] } = await peer.call('permissions.get', undefined, { signal })
      const all = [...new Set([...pathEntries, ...paths])]
      if (all.length <= MOST_PATHS) await peer.call('permissions.set', { pathEntries: all }, { signal })
      return all
    })
    if (!joined) return
    // Too many entries were not written, so the step becomes an empty list, which shows the
    // unavailable message. Otherwise the new paths are stored and the start is tried again.
    if (joined.length > MOST_PATHS) setStep([])
    else retry()
  }
  const isUnavailable = step !== 'asking' && step.length === 0
  const question = step === 'asking' ? (source === 'windows' ? 'connectors.recovery.windowsPaths' : 'paths.shellWarning') : 'connectors.recovery.pathsConfirm'
  return (
    <div className={styles['step']}>
      <p>{t(isUnavailable ? 'connectors.recovery.pathsUnavailable' : question)}</p>
      {step !== 'asking' && step.length > 0 && <ul>{step.map((path) => <li key={path}><code>{path}</code></li>)}</ul>}
      {error && <p role="alert">{t(error)}</p>}
      <div className={styles['steps']}>
        {step === 'asking' && <Button disabled={disabled || cannotRun} onClick={() => void read()}>{t('paths.read')}</Button>}
        {step !== 'asking' && step.length > 0 && <Button disabled={disabled || cannotRun} onClick={() => void save(step)}>{t('connectors.recovery.savePaths')}</Button>}
        <Button variant="secondary" disabled={busy} onClick={() => setStep(undefined)}>{t('common.cancel')}</Button>
      </div>
    </div>
  )
}

/** Tells how to sign in where only the program itself can. */
function LoginHelp({ diagnostics, disabled, retry }: Pick<RecoveryProps, 'diagnostics' | 'disabled' | 'retry'>) {
  const t = useT()
  const { loginCommand, loginGuide } = diagnostics
  const [shows, setShows] = useState(false)
  const [copied, setCopied] = useState(false)
  // Opens the help before copying, so the command can be read even if the clipboard refuses. Both
  // results of the write are handled, which keeps a refusal from becoming an unhandled rejection.
  const show = async (): Promise<void> => {
    setShows(true)
    if (loginCommand) await navigator.clipboard.writeText(loginCommand).then(() => setCopied(true), () => setCopied(false))
  }
  // A command comes before a guide, and general instructions are the last resort. The text claims
  // a copy only after the write succeeded; until then it tells the person to run the command.
  const told = loginCommand ? (copied ? 'loginCopied' : 'loginRun') : loginGuide ? 'packageLogin' : 'loginInstructions'
  return (
    <div className={styles['step']}>
      {shows && <p role="status">{t(`connectors.recovery.${told}`)}</p>}
      {shows && loginCommand && <code>{loginCommand}</code>}
      <div className={styles['steps']}>
        <Button variant={shows ? 'secondary' : 'primary'} onClick={() => void show()}>{t(loginCommand ? 'connectors.recovery.copyLogin' : 'connectors.recovery.login')}</Button>
        {shows && <Button disabled={disabled} onClick={retry}>{t('common.retry')}</Button>}
        {shows && loginGuide && (
          <a href={loginGuide} target="_blank" rel="noopener noreferrer">{t('connectors.recovery.loginGuide')}<Icon name="link" size={12} /></a>
        )}
      </div>
    </div>
  )
}
