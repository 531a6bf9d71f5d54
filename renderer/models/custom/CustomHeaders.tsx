/*
 * Edits the header rows of a custom provider's draft and tells which headers are already saved. It
 * holds no state: rows come from the editor's draft, and each edit hands a new headers array to
 * change. Saved headers are known here by name at most, so they appear as a note and never as rows
 * that could be edited.
 */
import { Button, IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../form.module.css'
import type { DraftHeader } from './draft.ts'
import type { CustomProviderEditor } from './useCustomProvider.ts'

/** What goes with each request beside the key. Saved values never come back, so new ones replace them all. */
export function CustomHeaders({ editor: { draft, change, saved, task }, keepsSaved }: { editor: CustomProviderEditor; keepsSaved: boolean }) {
  const t = useT()
  const names = saved?.headerNames ?? []
  // After the address moves to another origin, keepsSaved is false and the note about saved
  // headers disappears. Saved headers without known names still count through hasHeaders and get
  // the unnamed text.
  const hasSaved = keepsSaved && (saved?.hasHeaders || names.length > 0)
  // Rows are found by their row id, since two new rows can both have an empty name.
  const edit = (row: string, part: Partial<DraftHeader>): void =>
    change({ headers: draft.headers.map((header) => (header.row === row ? { ...header, ...part } : header)) })
  // A fresh row has no name yet, so its name field takes the focus and typing can start at once.
  // The switch that clears saved headers shows only while there are no rows, because entered rows
  // replace the saved ones anyway.
  return (
    <div role="group" aria-label={t('models.custom.headers')} className={styles['group']}>
      {draft.headers.map(({ row, name, value }) => (
        <div key={row} className={styles['header']}>
          <TextField label={t('models.custom.headerName')} hideLabel autoFocus={!name} placeholder={t('models.custom.headerName')} spellCheck={false} value={name} onChange={(event) => edit(row, { name: event.target.value })} />
          <TextField label={t('models.custom.headerValue')} hideLabel placeholder={t('models.custom.headerValue')} type="password" autoComplete="off" value={value} onChange={(event) => edit(row, { value: event.target.value })} />
          <IconButton variant="ghost" label={t('models.custom.removeHeader')} onClick={() => change({ headers: draft.headers.filter((header) => header.row !== row) })}>
            <Icon name="close" size={16} />
          </IconButton>
        </div>
      ))}
      <div className={styles['actions']}>
        <Button variant="secondary" disabled={task.blocked} onClick={() => change({ headers: [...draft.headers, { row: crypto.randomUUID(), name: '', value: '' }] })}>
          <Icon name="plus" size={14} />
          {t('models.custom.addHeader')}
        </Button>
      </div>
      {hasSaved && (
        <div className={styles['saved']}>
          <p className={styles['note']}>{names.length > 0 ? t('models.custom.headersSaved', { names: names.join(', ') }) : t('models.custom.headersSavedUnnamed')}</p>
          {draft.headers.length === 0 && (
            <span className={styles['choice']}>
              <span aria-hidden>{t('models.custom.clearHeaders')}</span>
              <Switch label={t('models.custom.clearHeaders')} checked={draft.clearHeaders} onCheckedChange={(clearHeaders) => change({ clearHeaders })} />
            </span>
          )}
        </div>
      )}
    </div>
  )
}
