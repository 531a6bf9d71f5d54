/*
 * Lets the person choose how far a connector consent reaches: once, this Bot, or all. The choice
 * lives in the parent, which also derives the offered answers from it; this component reports a
 * change and shows the hint for the current value. The connection's name and tool appear only when
 * the request brings `display`, while the raw connector id is there in the details either way.
 */
import type { Approval } from '#contract/approvals/approval.ts'

import { Disclosure } from '../kit/Disclosure.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './ApprovalCard.module.css'
import type { OfferChoices } from './offers.ts'

export interface ConnectorScopeProps {
  request: NonNullable<Approval['connectorConsent']>
  choice: OfferChoices['connectorScope']
  /**
   * Reports the choice without answering the request; the answer is given by the card's buttons.
   */
  setChoice: (choice: OfferChoices['connectorScope']) => void
  disabled: boolean
}

/** How far the consent to use a connection reaches. */
export function ConnectorScope({ request: { connectorId, display }, choice, setChoice, disabled }: ConnectorScopeProps) {
  // The language is needed besides `t` because the connection's name comes with the request, in
  // several languages.
  const { language, t } = useTexts()
  return (
    <>
      {display && (
        <dl className={styles['facts']}>
          <div><dt>{t('approval.connection')}</dt><dd>{display.name[language]}</dd></div>
          <div><dt>{t('approval.connectedTool')}</dt><dd>{display.description || display.tool}</dd></div>
        </dl>
      )}
      <div className={styles['scope']}>
        <SegmentedControl
          label={t('approval.connectorAccess')}
          options={[
            { value: 'once', label: t('approval.connectorOnce') },
            { value: 'bot', label: t('approval.connectorBot') },
            { value: 'all', label: t('approval.connectorAll') },
          ]}
          value={choice}
          onValueChange={setChoice}
          disabled={disabled}
        />
        <p role="status" className={styles['hint']}>{t(`approval.connectorHint.${choice}`)}</p>
      </div>
      <Disclosure title={t('approval.connectorDetails')}>
        <dl className={styles['facts']}>
          <div><dt>{t('approval.connectionId')}</dt><dd><code>{connectorId}</code></dd></div>
          {display && <div><dt>{t('approval.toolId')}</dt><dd><code>{display.tool}</code></dd></div>}
        </dl>
      </Disclosure>
    </>
  )
}
