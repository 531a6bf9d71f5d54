import { Disclosure } from '../kit/Disclosure.tsx'
import styles from './ApprovalExplanation.module.css'

export interface ApprovalExplanationProps {
  /** One sentence with the deciding reason; may be empty. */
  summary: string
  /** Names the steps, which are shown on request. */
  label: string
  steps: readonly string[]
  /** Given, everything is folded away under it. */
  collapsedTitle?: string
}

/** Tells why an action was allowed, refused or asked about. */
export function ApprovalExplanation({ summary, label, steps, collapsedTitle }: ApprovalExplanationProps) {
  if (!summary && steps.length === 0) return null
  const reason = summary && <p>{summary}</p>
  const chain = steps.length > 0 && (
    <ol>
      {steps.map((step, index) => <li key={index}>{step}</li>)}
    </ol>
  )
  return (
    <div className={styles['explanation']}>
      {!collapsedTitle && reason}
      {(collapsedTitle || chain) && (
        <Disclosure title={collapsedTitle ?? label}>
          {collapsedTitle && reason}
          {chain}
        </Disclosure>
      )}
    </div>
  )
}
