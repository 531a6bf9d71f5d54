/*
 * Draws up to two buttons that step through a paged list and leaves all state to the caller. A
 * step function that is missing means there is no page that way, so its button is left out.
 */
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './basics.module.css'
import type { ConnectorPage } from './useConnectorPage.ts'

/** Leads through a list of several pages. */
export function ConnectorPagination({ previous, next, disabled }: Pick<ConnectorPage<unknown>, 'previous' | 'next'> & { disabled: boolean }) {
  const t = useT()
  // A list that fits on one page leaves no empty wrapper behind.
  if (!previous && !next) return null
  return (
    <div className={styles['pages']}>
      {previous && <Button variant="secondary" disabled={disabled} onClick={previous}>{t('connectors.previous')}</Button>}
      {next && <Button variant="secondary" disabled={disabled} onClick={next}>{t('connectors.more')}</Button>}
    </div>
  )
}
