/*
 * Shows a picked skill in a dialog before it is imported: a warning, its description, notes on
 * what stands out, and its files to read. Everything is worked out from preview on each render,
 * and the dialog itself holds no state. What happens next lies with the caller, whose confirm runs
 * from the button and whose leave runs on closing.
 */
import type { SkillImportDetails } from '#contract/skills/package.ts'

import { useRpc } from '../../base/rpc.ts'
import { formatBytes } from '../../common/formatBytes.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './SkillImport.module.css'
import { SkillReading } from './SkillReading.tsx'
import type { SkillImporting } from './useSkillImport.ts'

export interface SkillImportProps {
  botName: string
  preview: SkillImportDetails
  /**
   * Narrowed to what the dialog uses, so a plain object with these four can take the place of the
   * hook's result.
   */
  importing: Pick<SkillImporting, 'busy' | 'error' | 'confirm' | 'leave'>
}

/** All that a stranger's skill says and brings, for the person to read before any Bot does. */
export function SkillImport({ botName, preview, importing: { busy, error, confirm, leave } }: SkillImportProps) {
  const t = useT()
  const { peer } = useRpc()
  const { document, files, totalBytes, skipped, sourceName, previewId } = preview
  const scripts = files.filter(({ script }) => script).length
  // Only licences marked gpl or agpl are named. Without a summary the list is empty, and so no
  // note is made.
  const licenses = (preview.summary?.licenses ?? []).filter(({ gpl, agpl }) => gpl || agpl).map(({ path }) => path)
  // An entry that doesn't apply ends up as false, 0 or undefined, and the filter keeps only texts.
  // An empty sourceFields gives 0, for example, which React would otherwise draw as a digit.
  const notes = [
    skipped > 0 && t('skills.import.skipped', { count: skipped }),
    document.sourceFields?.length && t('skills.import.ignored', { fields: document.sourceFields.join(', ') }),
    licenses.length > 0 && t('skills.import.licenses', { files: licenses.join(', ') }),
  ].filter((note) => typeof note === 'string')
  return (
    <Overlay
      title={t('skills.import.title', { name: document.name })}
      icon="puzzle"
      tone="blue"
      busy={busy}
      close={leave}
      problem={error && t(error)}
      action={<Button loading={busy} disabled={!peer} onClick={() => void confirm()}>{t('skills.import.confirm')}</Button>}
    >
      <div className={styles['preview']}>
        <p className={styles['warning']}>{t('skills.import.warning', { bot: botName })}</p>
        <p>{document.description}</p>
        {notes.length > 0 && <ul className={styles['notes']}>{notes.map((note) => <li key={note}>{note}</li>)}</ul>}
        <SkillReading previewId={previewId} files={files}>
          <p className={styles['facts']}>
            {[sourceName, t('skills.import.size', { count: files.length, size: formatBytes(totalBytes) }), scripts > 0 && t('skills.import.scripts', { count: scripts })].filter(Boolean).join(' · ')}
          </p>
        </SkillReading>
      </div>
    </Overlay>
  )
}
