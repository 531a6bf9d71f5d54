/*
 * Shows an ordinary request in full: cautions first, then the command or address, the remaining
 * facts, choices that shape the permission, and the answers. The chosen connector scope and model
 * live in `StandardApproval` and go into `approvalOffers`, which returns the buttons together with
 * the answer that each one sends. A deadline computed from the current time decides what can still
 * be chosen, and `useAnswer` carries the answers out. A connector's network request gets a shorter
 * layout of its own.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { Approval, ApprovalFact } from '#contract/approvals/approval.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { useNavigation } from '../base/navigation.ts'
import { ApprovalExplanation } from '../common/ApprovalExplanation.tsx'
import { isolationReasonText } from '../common/isolationReasonText.ts'
import { useNow } from '../common/useNow.ts'
import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import type { IconName } from '../kit/Icon.tsx'
import { useT, useTexts } from '../kit/texts.ts'
import { approvalDeadline, approvalText } from '../wording/approvalDeadline.ts'
import { approvalExplanation } from '../wording/approvalExplanation.ts'
import { isDirectRunApproval, isServiceApproval, isSystemService, isWindowsDirectRunApproval } from '../wording/approvalFacts.ts'
import { systemServiceLabel } from '../wording/systemServices.ts'
import styles from './ApprovalCard.module.css'
import { Answers, CardHeader } from './cardParts.tsx'
import { ConnectorScope } from './ConnectorScope.tsx'
import { FactPath } from './FactPath.tsx'
import { Facts, shownFacts } from './Facts.tsx'
import { approvalOffers, type OfferChoices } from './offers.ts'
import { type Answering, useAnswer } from './useAnswer.ts'

export interface RequestProps {
  approval: Approval
  refresh: () => Promise<unknown>
  inbox: boolean
}

export function StandardApproval({ approval, refresh, inbox, isGroup }: RequestProps & { isGroup: boolean }) {
  const { language, t } = useTexts()
  const { openSettings } = useNavigation()
  const answering = useAnswer(approval, refresh)
  const { busy, outdated } = answering
  const [connectorScope, setConnectorScope] = useState<OfferChoices['connectorScope']>('once')
  const [modelOptionId, setModelOptionId] = useState('')
  const deadline = approvalDeadline(approval, useNow(true))
  const { paused, expired } = deadline
  // An effect event sees the latest `answering` without being a dependency, so the effect below
  // doesn't run again whenever that object changes.
  const checkAtEnd = useEffectEvent(() => void answering.check())
  useEffect(() => {
    // Runs when the request becomes paused or expires, and also on mount if it already is.
    if (paused || expired) checkAtEnd()
  }, [paused, expired])

  const own = approvalText(approval, language)
  // While the request is paused a chosen model doesn't count, so the text and the offers fall back
  // to the request's own.
  const option = paused ? undefined : approval.modelOptions?.find(({ id }) => id === modelOptionId)
  // Another model may bring its own title and facts; without a text in this language, the
  // request's own stays.
  const text = option?.localized[language] ?? own
  const { searchDisclosure: search, connectorConsent, connectorNetworkSite } = approval
  const offers = approvalOffers(approval, { paused, connectorScope, modelOptionId: option?.id }, t)
  // For the controls beside the answers. The offer buttons are merely `aria-disabled` while busy,
  // because a button that is really disabled can't keep the focus.
  const isDisabled = busy || expired
  // Taken from the request's own facts, not from those of the chosen model, so the first entry in
  // the list keeps naming the original model.
  const modelFact = own.facts.find(({ labelKey }) => labelKey === 'videoModel')
  const modelOptions = !paused && modelFact && approval.modelOptions?.length
    ? [{ value: '', label: modelFact.value }, ...approval.modelOptions.map(({ id, label }) => ({ value: id, label }))]
    : undefined

  const deny = async (): Promise<void> => {
    // The settings open only after the denial went through; for a search, denying is how the
    // person gets to choose another service.
    if (await answering.answer('deny') && search) openSettings('models')
  }
  // Has to stay below the hooks, which must run in the same order at every render.
  if (connectorNetworkSite) {
    return (
      <>
        {!inbox && <CardHeader icon="link" title={text.title} />}
        <p className={styles['note']}><strong>{connectorNetworkSite}</strong> {t('connectors.network.requestNote')}</p>
        <Answers {...answering} deadline={deadline} deny={{ label: t('approval.deny'), run: deny }}>
          <Button loading={busy} disabled={expired} onClick={() => void answering.answer('allow')}>{t('connectors.network.allowRemember')}</Button>
        </Answers>
      </>
    )
  }
  return (
    <>
      {!inbox && <CardHeader icon={iconOf(approval)} title={search ? searchTitle(search.provider, t) : titleOf(approval, text.title, language, t)} />}
      {modelFact && text.lead && <p className={styles['note']}>{text.lead}</p>}
      <Cautions approval={approval} />
      {search && <p className={styles['note']}>{t('search.querySummary', { query: search.querySummary })}</p>}
      <Subject approval={approval} cwd={text.facts.find(({ kind }) => kind === 'cwd')?.value} />
      <Facts approval={approval} facts={shownFacts(approval, text.facts)}>
        {(fact) =>
          modelOptions && fact.labelKey === 'videoModel' && (
            <AppSelect
              label={t('facts.videoModel')}
              hideLabel
              options={modelOptions}
              value={option?.id ?? ''}
              disabled={isDisabled}
              change={(id) => {
                setModelOptionId(id)
                answering.revise()
              }}
            />
          )}
      </Facts>
      <OtherFolder approval={approval} paused={paused} isDisabled={isDisabled} answering={answering} />
      {isGroup && approval.canRemember && approval.category === 'write_file' && approval.grantScope?.kind === 'workplace' && (
        <p className={styles['note']}>{t('approval.groupWriteHint')}</p>
      )}
      {!paused && connectorConsent && <ConnectorScope request={connectorConsent} choice={connectorScope} setChoice={setConnectorScope} disabled={isDisabled} />}
      <ApprovalExplanation {...approvalExplanation(approval, t)} collapsedTitle={t('approval.whyAsk')} />
      <Answers
        {...answering}
        deadline={deadline}
        hints={offers.flatMap(({ hint }) => hint ?? [])}
        deny={{ label: t(search ? 'search.changeService' : 'approval.deny'), run: deny }}
      >
        {offers.map(({ kind, label, answer }) => (
          <Button
            key={kind}
            variant={kind === 'once' ? 'primary' : 'secondary'}
            disabled={expired || (outdated && (kind === 'once' || kind === 'secrets'))}
            aria-disabled={busy}
            onClick={() => void answering.answer('allow', answer)}
          >
            {label}
          </Button>
        ))}
      </Answers>
    </>
  )
}

/**
 * The order decides: a dangerous file access gets the warning sign rather than the file, and a
 * command that uses secrets gets the key.
 */
function iconOf({ category, risk, secretUses }: Approval): IconName {
  if (category === 'web') return 'globe'
  if (risk === 'danger') return 'warning'
  if (secretUses?.length) return 'key'
  if (category === 'write_file' || category === 'read_file' || category === 'list_dir') return 'file'
  return category === 'connector' ? 'link' : 'terminal'
}

function titleOf({ connectorCall, routineRunId }: Approval, title: string, language: Language, t: Translator): string {
  // A call within a routine run keeps the given title; otherwise the title names the Bot, the
  // connection and the tool.
  if (!connectorCall || routineRunId) return title
  const { bot, name, tool, label } = connectorCall
  return t('approval.connectorTitle', { bot, name, tool: label?.[language] ?? tool })
}

/**
 * Any provider other than `keyless` and `bing` gets the chat wording.
 */
const searchTitle = (provider: NonNullable<Approval['searchDisclosure']>['provider'], t: Translator): string =>
  t(provider === 'keyless' ? 'search.keylessDisclosure' : provider === 'bing' ? 'search.bingDisclosure' : 'search.chatDisclosure')

/** What the person has to know before anything else. */
function Cautions({ approval }: { approval: Approval }) {
  const t = useT()
  const { isolation, risk, directRunRemember, command } = approval
  const isOnWindows = isWindowsDirectRunApproval(approval)
  // The reason `windows_unisolated` alone isn't enough for this caution: it also takes a Windows
  // direct run or a command. With any other reason, missing isolation is always mentioned.
  const isUnisolated = !isolation.available && (isolation.reason !== 'windows_unisolated' || isOnWindows || command !== undefined)
  const cautions = [
    risk === 'danger' && t(directRunRemember ? 'approval.dangerReview' : 'approval.danger'),
    isDirectRunApproval(approval) && !isOnWindows && t('facts.value.outside_sandbox'),
    isUnisolated && (isOnWindows
      ? t('facts.value.windows_unisolated')
      : `${t(isRemote(approval) ? 'isolation.warning.device' : 'isolation.warning')} ${isolationReasonText(isolation.reason, t, isolation.windowsYoloConsent)}`),
  ].filter((caution) => caution !== false)
  // The texts serve as keys, and with no caution the empty box is left out as well.
  return cautions.length > 0 && <div className={styles['caution']}>{cautions.map((caution) => <p key={caution}>{caution}</p>)}</div>
}

/**
 * Recognises the warning that names the executing device, in either language; a space has to
 * follow the colon.
 */
const DEVICE_LINE = /^(?:执行设备|Execution device)[:：]\s/

/**
 * Tells whether the request concerns another device or an editor, which changes the isolation
 * warning. The signs are tried in turn, and one is enough.
 */
function isRemote({ editorSession, isolation: { reason }, grantScope, facts, localized }: Approval): boolean {
  if (editorSession || reason === 'acp_editor_terminal_unisolated') return true
  // A Windows reason on a host that isn't Windows can only come from elsewhere.
  if (reason === 'windows_unisolated' && hostPlatform() !== 'win32') return true
  if (grantScope && 'target' in grantScope && grantScope.target !== undefined && grantScope.target !== 'local') return true
  // The English facts are searched too, so the line is found even if the main facts are worded
  // differently.
  return [...facts, ...(localized?.en.facts ?? [])].some(({ kind, value }: ApprovalFact) => kind === 'warning' && DEVICE_LINE.test(value))
}

/** The very thing that would be done. */
function Subject({ approval, cwd }: { approval: Approval; cwd: string | undefined }) {
  const t = useT()
  const { command, url, domain, secretUses, facts } = approval
  const code = command !== undefined && <pre className={styles['code']}>{command}</pre>
  // Secrets come first: such a request shows the names of its tokens, not their values, even if it
  // would also count as a service.
  if (secretUses?.length) {
    const names = secretUses.map(({ name }) => name).join(', ')
    return (
      <>
        {code}
        <dl className={styles['facts']}>
          <div><dt>{t('approval.row.tokens')}</dt><dd>{t('approval.tokensHidden', { names })}</dd></div>
          {cwd && <div><dt>{t('approval.row.cwd')}</dt><dd><FactPath approval={approval} path={cwd} /></dd></div>}
        </dl>
        <p className={styles['note']}>{t('approval.tokenInjection')}</p>
      </>
    )
  }
  if (isServiceApproval(approval)) {
    // Where several network facts exist, the last one names the service.
    const target = facts.findLast(({ kind }) => kind === 'network')?.value
    // Keeps the part after the last slash or backslash: `/usr/bin/node` becomes `node`. A value
    // that ends in a slash has no such part and is shown whole.
    const programs = facts.flatMap(({ kind, value }) => (kind === 'program' ? [/[^/\\]+$/.exec(value)?.[0] ?? value] : []))
    const isSystem = isSystemService(approval)
    return (
      <>
        <p className={styles['subject']}>
          <strong>{[isSystem ? systemServiceLabel(target, t) : target, programs.join(', ')].filter(Boolean).join(' · ')}</strong>
          <span>{t(isSystem ? 'facts.value.system_service' : 'facts.value.local_service')}</span>
        </p>
        {isSystem && target && <Disclosure title={t('approval.systemServiceDetails')}><pre className={styles['code']}>{target}</pre></Disclosure>}
      </>
    )
  }
  // The domain stands out with the full address beside it; without a domain, the address itself
  // takes that place.
  return (
    <>
      {code}
      {url && <p className={styles['subject']}><strong>{domain ?? url}</strong>{domain !== undefined && <span>{url}</span>}</p>}
    </>
  )
}

function OtherFolder({ approval, paused, isDisabled, answering }: { approval: Approval; paused: boolean; isDisabled: boolean; answering: Answering }) {
  const t = useT()
  // Looks at the request's own facts, because `shownFacts` drops this warning from the list; the
  // hint here takes its place.
  const writesOutside = approval.facts.some(({ kind, value }) => kind === 'warning' && value === 'outside_workplace_write')
  if (!writesOutside) return null
  return (
    <p className={styles['note']}>
      {t('approval.outsideWriteFolderHint')}{' '}
      {!paused && approval.canAddWritableFolder && (
        <button type="button" className={styles['link']} disabled={isDisabled} onClick={() => void answering.addFolder()}>
          {t('approval.addWritableFolder')}
        </button>
      )}
    </p>
  )
}
