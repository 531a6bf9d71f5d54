/*
 * Draws a run's receipt as a button full of chips that opens its details. The receipt comes from
 * `useRunReceipt`, and `receiptSummaryChips` and `receiptSections` turn it into content; the
 * component itself keeps only whether the details are open. The offer to raise the budget stands
 * outside the details, so it is seen while they are closed.
 */
import { type ReactNode, useId, useState } from 'react'

import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { BudgetRaise } from './BudgetRaise.tsx'
import { receiptSummaryChips } from './chips.ts'
import { useRunReceipt } from './receipts.ts'
import styles from './RunReceipt.module.css'
import { receiptSections } from './sections.ts'

/** What only tells that a Bot answered. */
const ORDINARY: ReadonlySet<string> = new Set(['time', 'cost'])

export interface RunReceiptProps {
  runId: string
  /**
   * When given, the receipt is drawn only if it names this same message; when left out, that isn't
   * checked.
   */
  messageId?: string | undefined
  /** Shows the changed files themselves, so that the line needn't count them. */
  changes?: ReactNode
}

/** What a run did and cost, in one line under its reply; the rest of it on request. */
export function RunReceipt({ runId, messageId, changes }: RunReceiptProps) {
  const t = useT()
  const { openAudit } = useNavigation()
  // `data` and `error` can both be set, as a failed reading keeps the earlier receipt. The error
  // line below is then skipped in favour of the data.
  const { data, error, reload } = useRunReceipt(runId)
  const [isOpen, setOpen] = useState(false)
  // Links the button to the details through `aria-controls`. Their container stays in the page,
  // only hidden, so that the id exists while closed; the sections are built on opening.
  const region = useId()
  if (!data) {
    return error && <p role="status" className={styles['line']}>{t('receipt.error')} <button type="button" onClick={reload}>{t('common.retry')}</button></p>
  }
  // Returning here also withholds `changes`, which is drawn only together with the receipt.
  if (data.outcome === 'running' || (messageId !== undefined && messageId !== data.messageId)) return null
  // Dropping the files chip comes before the check for ordinary chips. A run with files, time and
  // cost thus counts as ordinary when `changes` shows the files, and not otherwise.
  const chips = receiptSummaryChips(data, t).filter(({ id }) => !changes || id !== 'files')
  return (
    <>
      {changes}
      <section aria-label={t('receipt.title')} className={styles['receipt']} data-ordinary={chips.every(({ id }) => ORDINARY.has(id)) || undefined}>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={region}
          title={t(isOpen ? 'receipt.hide' : 'receipt.details')}
          className={styles['line']}
          onClick={() => setOpen(!isOpen)}
        >
          {chips.map(({ id, text, tone }) => <span key={id} data-tone={tone}>{text}</span>)}
          <Icon name="chevronRight" size={12} />
        </button>
        {data.budgetRaise && <BudgetRaise receipt={data} offer={data.budgetRaise} reload={reload} />}
        <div id={region} hidden={!isOpen} className={styles['details']}>
          {isOpen && receiptSections(data, t).map(({ id, rows }) => (
            <section key={id}>
              <h3>{t(`receipt.section.${id}`)}</h3>
              {rows.length === 0 && <p>{t('receipt.cost.none')}</p>}
              <dl>
                {rows.map(({ label, value, tone, code }, index) => (
                  <div key={index} data-tone={tone}>
                    <dt>{label}</dt>
                    <dd data-code={code}>{value}</dd>
                  </div>
                ))}
              </dl>
            </section>
          ))}
          {isOpen && data.outcome === 'failed' && (
            <Button variant="ghost" onClick={() => openAudit(data.botId, data.groupId ?? undefined)}>{t('receipt.viewActivity')}</Button>
          )}
          <p className={styles['footnote']}>{t('receipt.footnote')}</p>
        </div>
      </section>
    </>
  )
}
