/*
 * Draws a toggle with the number of uncommitted changes that useChangesSource reports for the
 * conversation's folder. Whether the pane is open is kept by the parent.
 */
import type { ChangesTarget } from '#contract/changes/target.ts'

import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { grouped } from '../wording/amounts.ts'
import styles from './ChangesButton.module.css'
import { useChangesSource } from './source/useChangesSource.ts'

export interface ChangesButtonProps {
  target: ChangesTarget
  isOpen: boolean
  onToggle: () => void
}

/** In a conversation's header: its folder holds changes that aren't committed. It opens the pane with them. */
export function ChangesButton({ target, isOpen, onToggle }: ChangesButtonProps) {
  const t = useT()
  const { status } = useChangesSource(target, false)
  // An open pane keeps its button even without a repository, so that it can be closed again. While
  // the status is unknown, a closed one shows none.
  if (status?.git.state !== 'repo' && !isOpen) return null
  const name = t('sidePane.changes')
  // A total of zero counts as no number, in the label as well.
  const count = status?.total ? grouped(status.total) : undefined
  return (
    <Button variant="pill" aria-label={count ? `${name} ${count}` : name} title={name} aria-expanded={isOpen} className={styles['button']} onClick={onToggle}>
      <Icon name="edit" size={16} />
      {count}
    </Button>
  )
}
