/*
 * Lets the person pick one of three scopes and passes the choice to open. The chosen scope comes
 * from the caller, so the control moves once the caller passes the new one.
 */
import type { ReactNode } from 'react'

import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { useT } from '../../kit/texts.ts'
import { grouped } from '../../wording/amounts.ts'
import type { ChangesScope } from '../source/link.ts'
import styles from './Bars.module.css'

export interface ScopeBarProps {
  scope: ChangesScope
  open: (scope: ChangesScope) => void
  /** Left out while unknown. */
  counts: Partial<Record<ChangesScope, number | undefined>>
  children?: ReactNode
}

/** Of a repository's folder: what isn't committed, what the Bot did last, and the commits. */
export function ScopeBar({ scope, open, counts, children }: ScopeBarProps) {
  const t = useT()
  const option = (value: ChangesScope) => {
    const name = t(`changes.scope.${value}`)
    const count = counts[value]
    // A count of zero is still shown; just an undefined one leaves the bare name, so unknown and
    // none look different.
    return { value, label: count === undefined ? name : `${name} ${grouped(count)}` }
  }
  return (
    <div className={styles['scopes']}>
      <SegmentedControl label={t('changes.scope.label')} options={[option('uncommitted'), option('turn'), option('history')]} value={scope} onValueChange={open} />
      {children}
    </div>
  )
}
