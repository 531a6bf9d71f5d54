/*
 * Lists the changes in an Office document, grouped by page, under a summary that can take back the
 * whole document. The items arrive ready to show; those left out are known by their number alone.
 */
import type { ChangesDiff, OfficeChangeItem } from '#contract/changes/diff.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { grouped } from '../../wording/amounts.ts'
import styles from './OfficeChange.module.css'

export interface OfficeChangeProps {
  office: NonNullable<ChangesDiff['office']>
  /** Takes back the whole document. */
  discard?: (() => void) | undefined
}

/** What changed in a document, object by object. */
export function OfficeChange({ office: { items, omitted }, discard }: OfficeChangeProps) {
  const t = useT()
  // Groups stand in the order in which their pages first occur. Items whose page is null form a
  // group without a heading. The summary counts omitted items too: 40 listed and 5 omitted make
  // 45.
  const pages = [...Map.groupBy(items, ({ page }) => page)]
  return (
    <div className={styles['changes']}>
      <div role="status" className={styles['summary']}>
        <p>{t('changes.diff.office', { count: items.length + omitted })}</p>
        {discard && <Button variant="secondary" onClick={discard}>{t('changes.discard.fileTitle')}</Button>}
      </div>
      {pages.map(([page, changes]) => (
        <section key={page}>
          {page !== null && <h3>{t(changes.some(({ kind }) => kind === 'sheet' || kind === 'cell_range') ? 'changes.diff.officeSheet' : 'changes.diff.officeSlide', { page })}</h3>}
          <ul>{changes.map((item) => <Item key={item.id} item={item} />)}</ul>
        </section>
      ))}
      {omitted > 0 && <p className={styles['note']}>{t('changes.diff.officeOmitted', { count: grouped(omitted) })}</p>}
    </div>
  )
}

/**
 * An object without a name is called by its kind, and a missing area leaves no separator behind. A
 * side that is null is left out, so an object with just an `after` shows no deletion.
 */
function Item({ item: { kind, name, area, before, after } }: { item: OfficeChangeItem }) {
  const t = useT()
  return (
    <li>
      <p className={styles['name']}>{[name ?? t(`changes.office.${kind}`), area].filter(Boolean).join(' · ')}</p>
      {before !== null && <del>{before}</del>}
      {after !== null && <ins>{after}</ins>}
    </li>
  )
}
