/*
 * Shows one automatic check as a card: a dot and a title for its status, hints on what follows,
 * and the output on demand. Everything is worked out from the notice at each render; the component
 * keeps no state, and checkTitle chooses the sentence.
 */
import type { ChatNotice } from '#contract/notices/notice.ts'
import type { Translator } from '#contract/text/translator.ts'

import { Chip } from '../../kit/Chip.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { StatusDot, type StatusDotProps } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { formatDuration } from '../../wording/amounts.ts'
import styles from './notices.module.css'

type AutoCheck = Extract<ChatNotice, { kind: 'auto_check' }>

/**
 * Several outcomes share a dot: a timeout looks like a failure, and a blocked check like one that
 * waits. The satisfies clause makes a new status a type error until it has a dot here.
 */
const dots = {
  running: 'running', passed: 'done', failed: 'failed', timeout: 'failed', blocked: 'waiting', stopped: 'stopped',
} as const satisfies Record<AutoCheck['status'], StatusDotProps['state']>

/** The commands that check a Bot's changes, and what came of them. */
export function AutoCheckResult({ notice, name }: { notice: AutoCheck; name: string }) {
  const t = useT()
  // Entries of reusedChecks hold an index into commands, not the command itself.
  const { status, failureKind, commands, reusedChecks = [], round, maxRounds: max, tail } = notice
  const hasFailed = status === 'failed' || status === 'timeout'
  return (
    <section aria-label={t('autoCheck.title')} aria-live={status === 'running' ? 'polite' : undefined} className={styles['card']}>
      <header>
        <StatusDot state={dots[status]} />
        <p>{checkTitle(notice, t)}</p>
        {round > 0 && <Chip tone="warn">{t('autoCheck.notice.afterFix', { round, max })}</Chip>}
      </header>
      {reusedChecks.length > 0 && <p>{t('autoCheck.notice.reused', { commands: reusedChecks.map(({ index }) => commands[index]).join(' · ') })}</p>}
      {failureKind === 'environment' && <p>{t('autoCheck.notice.environmentHint')}</p>}
      {hasFailed && notice.followUp && <p>{t('autoCheck.notice.followUp', { name })}</p>}
      {hasFailed && notice.limitReached && <p role="status">{max > 0 ? t('autoCheck.notice.limit', { max }) : t('autoCheck.notice.limitNone')}</p>}
      {tail && (
        <Disclosure title={status === 'blocked' ? t('autoCheck.notice.reason') : t('autoCheck.notice.output', { lines: tail.split('\n').length })}>
          <pre tabIndex={0}>{tail}</pre>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * Words the title by precedence: a failureKind wins over the status, then comes a failure without
 * an exit code, then the text named after the status.
 */
function checkTitle({ status, failureKind, commands, failedIndex, exitCode: code, durationMs = 0 }: AutoCheck, t: Translator): string {
  const isWhole = status === 'passed' || status === 'running'
  // A running or passed check names the whole chain, 'npm run lint && npm test'. Other states name
  // one command: failedIndex 1 gives 'npm test', no index gives the last, an index out of range
  // the first, and an empty list an empty string.
  const command = isWhole ? commands.join(' && ') : (commands[failedIndex ?? commands.length - 1] ?? commands[0] ?? '')
  const duration = formatDuration(durationMs, t)
  if (failureKind) return t('autoCheck.notice.environment', { command })
  // The usual text for a failure is given the exit code, so a null or absent code needs a sentence
  // without it.
  if (status === 'failed' && typeof code !== 'number') return t('autoCheck.notice.failedUnknown', { command, duration })
  return t(`autoCheck.notice.${status}`, { command, duration, code })
}
