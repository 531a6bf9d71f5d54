/*
 * Turns each notice into one element, in the order given. `NoticeLine` first hands certain kinds
 * to components of their own; what is left goes to `noticeText`, whose words become a plain line.
 * A notice for which neither has anything renders nothing.
 */
import { memo } from 'react'

import type { ChatNotice } from '#contract/notices/notice.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useT } from '../../kit/texts.ts'
import { formatDuration } from '../../wording/amounts.ts'
import { useMessageScene } from '../scene.ts'
import { AutoCheckProposal } from './AutoCheckProposal.tsx'
import { AutoCheckResult } from './AutoCheckResult.tsx'
import { BrowserExtensionInstallCard } from './BrowserExtensionInstallCard.tsx'
import { CommandProtectionCard } from './CommandProtectionCard.tsx'
import { ConnectionNeeded } from './ConnectionNeeded.tsx'
import styles from './notices.module.css'
import { RunnerMoveCard } from './RunnerMoveCard.tsx'
import { SandboxBlockLine } from './SandboxBlockLine.tsx'

/** What happened around the Bot's runs, between the messages. */
export const NoticeLines = ({ notices }: { notices: readonly ChatNotice[] }) => (
  <div className={styles['notices']}>{notices.map((notice) => <NoticeLine key={notice.id} notice={notice} />)}</div>
)

/**
 * While a notice stays the same object its line isn't drawn again, unless something that its hooks
 * read changes. A changed notice must therefore come as a new object.
 */
const NoticeLine = memo(({ notice }: { notice: ChatNotice }) => {
  const t = useT()
  const { name } = useMessageScene()
  if (notice.kind === 'auto_check') return <AutoCheckResult notice={notice} name={name} />
  if (notice.kind === 'auto_check_proposal') return <AutoCheckProposal notice={notice} name={name} />
  // The order matters for a warning with both fields: the sandbox block wins over the dependency.
  // With neither, or with a dependency that doesn't begin with `linux_`, the warning goes on to
  // `noticeText` and is shown as a plain line.
  if (notice.kind === 'agent_warning') {
    if (notice.sandbox) return <SandboxBlockLine notice={notice} />
    if (notice.dependency?.startsWith('linux_')) return <CommandProtectionCard reason={notice.dependency} />
  }
  if (notice.kind === 'workplace_move_proposal') return <RunnerMoveCard notice={notice} name={name} />
  if (notice.kind === 'connection_needed') return <ConnectionNeeded notice={notice} />
  if (notice.kind === 'browser_extension') return <BrowserExtensionInstallCard />
  const text = noticeText(notice, name, t)
  return text && <p role="note" className={styles['line']}>{text}</p>
})

function noticeText(notice: ChatNotice, name: string, t: Translator): string | undefined {
  switch (notice.kind) {
    case 'dispatch_model_switch': {
      // The reason is only known at run time, so the key is built as a string and looked up in the
      // dictionary. One without a text there is told as `other`.
      const reason = `dispatch.modelReason.${String(notice['reason'])}`
      // `reason` has to follow the spread, or the notice's raw code would take the place of the
      // translated words.
      return t('dispatch.modelSwitch', { ...notice, reason: t(hasText(reason) ? reason : 'dispatch.modelReason.other') })
    }
    case 'continuation_stopped':
      return t(`runtime.continuationStopped.${notice.reasonCode}`)
    case 'attachment_delivery_missing':
      return t('runtime.attachmentDeliveryMissing')
    case 'group_verification':
      return t(`runtime.groupVerification.${notice.reason}`)
    case 'browser_handback': {
      const { signedIn = [], domains, durationMs } = notice
      // Sites with a sign-in come first: with one of them and three domains, the text names just
      // that one. Domains are named only when nobody signed in, and with both lists empty the text
      // without sites is used.
      const key: TextKey = signedIn.length > 0 ? 'botBrowser.notice.handBackSignedIn' : domains.length > 0 ? 'botBrowser.notice.handBackSites' : 'botBrowser.notice.handBack'
      const sites = (signedIn.length > 0 ? signedIn : domains).join(t('botBrowser.notice.siteSeparator'))
      return t(key, { name, sites, took: formatDuration(durationMs, t) })
    }
    case 'agent_warning':
      return t('externalAgents.startupNotice', { agent: notice.agent ?? name, text: notice.text })
    // A kind without a case gives no text, so `NoticeLine` draws no paragraph for it.
    default:
      return undefined
  }
}
