/*
 * Lays out the facts of a request as labelled rows, with the warnings in a list below. `Value`
 * decides how a single fact looks: a path, a folded diff or plain text. `shownFacts` is a separate
 * step for the caller, which removes duplicates and whatever the card already tells elsewhere,
 * before the facts are passed in.
 */
import type { ReactNode } from 'react'

import type { Approval, ApprovalFact } from '#contract/approvals/approval.ts'

import { Disclosure } from '../kit/Disclosure.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { approvalFactText, isDirectRunApproval } from '../wording/approvalFacts.ts'
import styles from './ApprovalCard.module.css'
import { FactPath } from './FactPath.tsx'

/**
 * Counted in characters: a diff of 320 still stands open in the row, one of 321 is folded away.
 */
const LONG_DIFF = 320

export interface FactsProps {
  approval: Approval
  facts: readonly ApprovalFact[]
  /** Shows a fact in a way of its own. */
  children?: (fact: ApprovalFact) => ReactNode
}

/** What a request touches: each kind once, with everything of it, and below it what deserves attention. */
export function Facts({ approval, facts, children }: FactsProps) {
  const t = useT()
  // Rows are grouped by this visible text, not by kind, so two kinds with the same label share one
  // row.
  const labelOf = ({ label, labelKey, kind }: ApprovalFact): string => label ?? t(`facts.${labelKey ?? kind}`)
  const warnings = facts.filter(({ kind }) => kind === 'warning')
  const rows = Map.groupBy(facts.filter(({ kind }) => kind !== 'warning'), labelOf)
  return (
    <>
      {rows.size > 0 && (
        <dl className={styles['facts']}>
          {[...rows].map(([label, values]) => (
            <div key={label}>
              <dt>{label}</dt>
              {labelsOnly(values) ? <dd>{values.map((fact) => approvalFactText(fact, t)).join(', ')}</dd> : values.map((fact, index) => (
                <dd key={index} data-danger={fact.risk === 'danger' || undefined} data-own-lines={fact.kind === 'write' || undefined}>
                  {children?.(fact) ?? <Value approval={approval} fact={fact} />}
                </dd>
              ))}
            </div>
          ))}
        </dl>
      )}
      {warnings.length > 0 && (
        <ul className={styles['warnings']}>
          {warnings.map((fact, index) => (
            <li key={index} data-danger={fact.risk === 'danger' || undefined}>
              <Icon name={fact.risk === 'danger' ? 'warning' : 'info'} size={14} />
              <span>{approvalFactText(fact, t)}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/** Short names stand in one line, where everything else needs one for itself. */
const labelsOnly = (facts: readonly ApprovalFact[]): boolean => facts.length > 1 && facts.every(({ kind, risk }) => kind === 'program' && risk !== 'danger')

const PATHS: ReadonlySet<ApprovalFact['kind']> = new Set(['read', 'write', 'cwd'])

function Value({ approval, fact }: { approval: Approval; fact: ApprovalFact }) {
  const t = useT()
  const text = approvalFactText(fact, t)
  // A fact with a label key of its own isn't treated as a path, even if its kind is `write`; a
  // diff is such a case.
  if (PATHS.has(fact.kind) && !fact.labelKey) return <FactPath approval={approval} path={text} />
  if (fact.labelKey !== 'diff' || text.length <= LONG_DIFF) return text
  return <Disclosure title={t('approval.showDiff')}><pre className={styles['code']}>{text}</pre></Disclosure>
}

/** These repeat, for whoever sees only a few lines of the request, what the card shows in its own way. */
const TOKEN_LINE = /^(?:访问令牌（不会显示值）|Access tokens \(values hidden\))[:：]/
/**
 * Matches the line in either language, with a full-width or a plain colon.
 */
const SCOPE_LINE = /^(?:记住授权的实际范围|Actual scope of remembered permission)[:：]/

/** The facts that the rest of the card doesn't tell already. */
export function shownFacts(approval: Approval, facts: readonly ApprovalFact[]): ApprovalFact[] {
  const { url, domain, connectorConsent, secretUses, source, canPreauthorize, risk, category } = approval
  const usesSecrets = !!secretUses?.length
  // All four conditions have to hold; a dangerous routine request, for example, keeps its
  // `incomplete_analysis` warning.
  const isPreauthorizable = source === 'routine' && canPreauthorize === true && risk !== 'danger' && category !== 'read_ai_config'
  const isTold = ({ kind, value }: ApprovalFact): boolean => {
    if (kind === 'program' && value.startsWith('script-file:')) return true
    if (kind === 'network' && url !== undefined && (value === domain || value === url)) return true
    // With secrets in use, the card shows the tokens and the working folder in its own rows.
    if (usesSecrets && (kind === 'program' || kind === 'cwd' || (kind === 'warning' && TOKEN_LINE.test(value)))) return true
    // Settles the matter for `read` facts of a described connector: the connector id and the tool
    // name are dropped, any other value stays.
    if (kind === 'read' && connectorConsent?.display) return value === connectorConsent.connectorId || value === connectorConsent.display.tool
    // What follows concerns warnings only, so other kinds that got this far are shown.
    if (kind !== 'warning') return false
    return (
      value === 'outside_workplace_write' ||
      (!!connectorConsent?.display && SCOPE_LINE.test(value) && value.includes(connectorConsent.connectorId)) ||
      (isPreauthorizable && value === 'incomplete_analysis') ||
      (value === 'outside_sandbox' && isDirectRunApproval(approval))
    )
  }
  // Facts count as the same when their JSON is equal. A repeated fact keeps the position of its
  // first appearance, and one that differs only in `risk` stays as a second entry.
  const distinct = new Map(facts.map((fact) => [JSON.stringify(fact), fact]))
  return [...distinct.values()].filter((fact) => !isTold(fact))
}
