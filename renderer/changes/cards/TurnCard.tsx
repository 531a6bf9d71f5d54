/*
 * Lists the files that one run changed, as useTurn reports them, with their line sums. The title,
 * the rows and the button for the rest all lead to the changes pane through the function from
 * useChangesLink; a row also passes its path, so that the pane can open that file.
 */
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { PreviewFileButton } from '../../preview/PreviewFileButton.tsx'
import { grouped } from '../../wording/amounts.ts'
import { FilePath, FileStat, FileTag, LineSums } from '../list/FileParts.tsx'
import { sumLines } from '../list/names.ts'
import { fromTurnFile } from '../source/fileRow.ts'
import { useChangesLink } from '../source/link.ts'
import { useTurn } from '../source/turns.ts'
import styles from './TurnCard.module.css'

/**
 * With 8 files, five rows are shown and the last button speaks of 3 more. The line sums still
 * cover all files that came.
 */
const LISTED = 5

/** Under a reply: which files the Bot changed for it. Each opens what became of it. */
export function TurnCard({ runId }: { runId: string }) {
  const t = useT()
  const open = useChangesLink()
  const { data } = useTurn(runId)
  // Without a link there is nowhere to lead, so no card is drawn. A run with no changes left gets
  // one if files were restored, and its title then says so.
  if (!open || !data || (data.total === 0 && !data.restoredCount)) return null
  const { files, total } = data
  const title = total === 0 ? t('checkpoint.allRestored') : t('changes.card.title', { count: total })
  return (
    <section aria-label={title} className={styles['card']}>
      <header className={styles['header']}>
        <strong>{title}</strong>
        <LineSums {...sumLines(files)} />
        <Button variant="ghost" onClick={() => open({ scope: 'turn', runId })}>{t('changes.card.view')}</Button>
      </header>
      {files.length > 0 && (
        <ul>
          {files.slice(0, LISTED).map((file) => (
            <li key={file.path} className={styles['row']}>
              <button type="button" className={styles['file']} onClick={() => open({ scope: 'turn', runId, path: file.path })}>
                <FileTag status={fromTurnFile(file).status} />
                <FilePath path={file.displayPath} />
                <FileStat file={fromTurnFile(file)} />
              </button>
              {file.kind !== 'delete' && <PreviewFileButton runId={runId} path={file.path} displayPath={file.displayPath} />}
            </li>
          ))}
        </ul>
      )}
      {total > LISTED && (
        <button type="button" className={styles['more']} onClick={() => open({ scope: 'turn', runId })}>
          {t('changes.card.more', { count: grouped(total - LISTED) })}
        </button>
      )}
    </section>
  )
}
