/*
 * Offers a check for changes at a connection's source and, once a preview has come back, shows the
 * differences and a button to apply them. The result passed in drives everything: no result means
 * nothing was checked, a preview unlocks the confirming press, and the remaining states only
 * report. The nested components lay out old and new values as plain lines of text.
 */
import type { ConnectorSourceDetails } from '#contract/connectors/sourceChanges.ts'

import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'
import type { SourceUpdate } from './useDrawer.ts'

/**
 * One note for each result state. The constant assertion keeps the values as literal text keys,
 * which the translator can check by type.
 */
const notes = {
  preview: 'connectors.updateSourceConfirm',
  source_not_found: 'connectors.updateSourceNotFound',
  updated: 'connectors.updateSourceDone',
} as const

export interface SourceUpdateRowProps {
  result: SourceUpdate | undefined
  disabled: boolean
  /** Changes something only once that was seen and confirmed. */
  update: (confirmed: boolean) => void
}

/** Brings a connection up to date with the package or configuration that it came from. */
export function SourceUpdateRow({ result, disabled, update }: SourceUpdateRowProps) {
  const t = useT()
  // Decides what the press means. Without a result the button calls update(false) to check; with a
  // preview on screen it calls update(true) to apply. In the other two states it is disabled, so
  // nothing is confirmed without a preview.
  const isPreview = result?.state === 'preview'
  return (
    <>
      <SettingsRow icon="download" tone="blue" label={t('connectors.updateSource')} note={t(result ? notes[result.state] : 'connectors.updateSourceNote')}>
        <Button variant={isPreview ? 'primary' : 'secondary'} disabled={disabled || (result !== undefined && !isPreview)} onClick={() => update(isPreview)}>
          {t(isPreview ? 'connectors.updateSourceApply' : 'connectors.updateSourceCheck')}
        </Button>
      </SettingsRow>
      {isPreview && (
        <div className={styles['form']}>
          <p className={styles['note']}>{t('connectors.updateSourceDiff', result.changes)}</p>
          {result.details && <SourceDiff details={result.details} />}
        </div>
      )}
    </>
  )
}

/**
 * Shows only the parts that differ or are present. Commands are single strings and get wrapped in
 * lists to fit Pair. Websites arrive in both versions, so they are joined and compared here; the
 * same sites in another order count as a change.
 */
function SourceDiff({ details: { servers, files } }: { details: ConnectorSourceDetails }) {
  const t = useT()
  return (
    <>
      {servers.map(({ id, command, arguments: args, envNames: { added, removed }, websites }) => (
        <div key={id} className={styles['step']}>
          <b>{id}</b>
          {command && <Pair label={t('connectors.sourceDetails.command')} before={[command.before]} after={[command.after]} />}
          {args && <Pair label={t('connectors.sourceDetails.arguments')} {...args} />}
          {added.length + removed.length > 0 && (
            <p>
              {t('connectors.sourceDetails.envNames')}
              <br />
              {t('connectors.sourceDetails.added')}: {added.join(', ') || '—'}
              <br />
              {t('connectors.sourceDetails.removed')}: {removed.join(', ') || '—'}
            </p>
          )}
          {websites.before.join('\n') !== websites.after.join('\n') && <Pair label={t('connectors.sourceDetails.websites')} {...websites} />}
        </div>
      ))}
      {files && (
        <div className={styles['step']}>
          <b>{t('connectors.sourceDetails.files')}</b>
          <p>{t('connectors.sourceDetails.added')}</p>
          <Lines lines={files.added} />
          <p>{t('connectors.sourceDetails.removed')}</p>
          <Lines lines={files.removed} />
          {files.truncated && <p className={styles['note']}>{t('connectors.sourceDetails.truncated')}</p>}
        </div>
      )}
    </>
  )
}

/**
 * Puts both versions behind a disclosure, the old one first, so long lists stay folded until they
 * are wanted.
 */
function Pair({ label, before, after }: { label: string; before: readonly string[]; after: readonly string[] }) {
  const t = useT()
  return (
    <Disclosure title={label}>
      <p className={styles['note']}>{t('connectors.sourceDetails.before')}</p>
      <Lines lines={before} />
      <p className={styles['note']}>{t('connectors.sourceDetails.after')}</p>
      <Lines lines={after} />
    </Disclosure>
  )
}

/**
 * An empty list becomes a dash, so that "nothing" is visible as such. The tab index lets the
 * keyboard reach the block, and so scroll it where it overflows.
 */
const Lines = ({ lines }: { lines: readonly string[] }) => <pre tabIndex={0}>{lines.join('\n') || '—'}</pre>
