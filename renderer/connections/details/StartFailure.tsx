/*
 * Renders the report on a server that failed to start: a headline sentence, the remedies handed in
 * as children, and the technical details folded away below. The failure's reason steers what else
 * appears: a missing command brings an install link and setup hints, a sandbox that couldn't start
 * brings a button to the permission settings. The helpers factsOf and denialText turn the raw
 * failure record into translated text for the folded part. The component keeps no state of its
 * own.
 */
import type { ReactNode } from 'react'

import type { ConnectorStartFailure } from '#contract/connectors/diagnostics.ts'
import type { Translator } from '#contract/text/translator.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'

const NODE_GUIDE = 'https://nodejs.org/en/download'
const UV_GUIDE = 'https://docs.astral.sh/uv/getting-started/installation/'

/** Why a server didn't start, and under it what helps. */
export function StartFailure({ failure, children }: { failure: ConnectorStartFailure; children: ReactNode }) {
  const t = useT()
  const { openSettings } = useNavigation()
  const { reason, denials, launcherIssue } = failure
  const isMissing = reason === 'command_not_found'
  // The launcher counts only when the command was missing, so other reasons fall back to their own
  // sentence and get no install link. Without a launcherIssue, uvx leads to the uv guide and any
  // other launcher to the Node.js one; with an issue the sentence names it and the link is left
  // out.
  const launcher = isMissing ? failure.launcher : undefined
  // Trimmed first, so that output made of nothing but blank lines doesn't leave an empty box.
  const errorOutput = failure.stderrTail.trim()
  // Built once for two places that can't both show, since they depend on different values of
  // reason.
  const settingsButton = <Button variant="secondary" onClick={() => openSettings('permissions')}>{t('settings.permissions')}</Button>
  return (
    <section aria-live="polite" className={styles['failure']}>
      <h3>{t('connectors.startFailure.title')}</h3>
      <p>{launcher ? t(launcherIssue ? `connectors.startFailure.launcherIssue.${launcherIssue}` : 'connectors.startFailure.launcher', { program: launcher }) : t(`connectors.startFailure.reason.${reason}`)}</p>
      <div className={styles['steps']}>
        {children}
        {reason === 'sandbox_start_failed' && settingsButton}
        {launcher && !launcherIssue && (
          <a href={launcher === 'uvx' ? UV_GUIDE : NODE_GUIDE} target="_blank" rel="noopener noreferrer">
            {t(launcher === 'uvx' ? 'connectors.startFailure.installUv' : 'connectors.startFailure.installNode')}
            <Icon name="link" size={12} />
          </a>
        )}
      </div>
      {isMissing && !launcherIssue && (
        <Disclosure title={t('connectors.startFailure.alreadyInstalled')}>
          <p>{t(hostPlatform() === 'win32' ? 'connectors.startFailure.setupWindows' : 'connectors.startFailure.setupUnix')}</p>
          {settingsButton}
        </Disclosure>
      )}
      <Disclosure title={t('connectors.startFailure.advanced')}>
        <p>{factsOf(failure, t)}</p>
        {denials.length > 0 && (
          <>
            <p>{t('connectors.startFailure.denials')}</p>
            <ul>{denials.map((denial) => <li key={Object.values(denial).join(':')}>{denialText(t, denial)}</li>)}</ul>
          </>
        )}
        {errorOutput && <pre tabIndex={0}>{errorOutput}</pre>}
      </Disclosure>
    </section>
  )
}

/**
 * Joins the known facts with dots and drops the absent ones. The exit code is compared with null
 * because 0 is a real code that has to be shown. A sandboxed process that ended with code 1 and no
 * signal gives two parts: where it ran and the code.
 */
function factsOf({ outsideSandbox, timedOut, exitCode, signal }: ConnectorStartFailure, t: Translator): string {
  return [
    t(outsideSandbox ? 'connectors.startFailure.where.outside' : 'connectors.startFailure.where.sandbox'),
    timedOut && t('connectors.startFailure.timedOut'),
    exitCode !== null && t('connectors.startFailure.exitCode', { code: String(exitCode) }),
    signal && t('connectors.startFailure.signal', { signal }),
  ].filter(Boolean).join(' · ')
}

/**
 * The keychain has a sentence of its own without a target, and a write shares the general "other"
 * text. Any other kind becomes part of the text key, so a new kind needs a matching text.
 */
function denialText(t: Translator, { kind, rule, target }: ConnectorStartFailure['denials'][number]): string {
  if (kind === 'system_service' && rule === 'keychain') return t('connectors.startFailure.denial.keychain')
  return t(kind === 'write' ? 'connectors.startFailure.denial.other' : `connectors.startFailure.denial.${kind}`, { target })
}
