/*
 * Chooses what to show for a provider offer by its status: the review, where the person decides,
 * or a plain refusal. Both get the same `close`.
 */
import type { ProviderImportPreview } from '#contract/providers/import.ts'

import type { DialogProps } from '../base/navigation.ts'
import { Button } from '../kit/Button.tsx'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { useT } from '../kit/texts.ts'
import { mark } from './mark.ts'
import { ProviderImportReview } from './ProviderImportReview.tsx'
import styles from './providerImport.module.css'

/** Another application's offer of a model provider. */
export function Dialog({ state, close }: DialogProps<'provider-import'>) {
  // The check narrows the union, so the other branch is typed as a refused preview and carries no
  // Bots or model to choose.
  return state.status === 'review' ? <ProviderImportReview offer={state} close={close} /> : <Refusal refused={state} close={close} />
}

/**
 * Nothing is left to decide here, so closing sends no answer. The sender's name may be missing, in
 * which case the title does without it.
 */
function Refusal({ refused: { name }, close }: { refused: Extract<ProviderImportPreview, { status: 'refused' }>; close: () => void }) {
  const t = useT()
  const title = name === undefined ? t('providerImport.refused') : t('providerImport.refusedFrom', { name })
  return (
    <AppDialog title={title} kind="provider-import" mark={mark} close={close}>
      <div className={styles['review']}>
        <p>{t('providerImport.refusedIntro')}</p>
        <p className={styles['note']}>{t('providerImport.refusedNote')}</p>
        <div className={styles['actions']}>
          <Button variant="secondary" onClick={close}>{t('providerImport.gotIt')}</Button>
        </div>
      </div>
    </AppDialog>
  )
}
