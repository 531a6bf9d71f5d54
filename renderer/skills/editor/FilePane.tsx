/*
 * Shows one file for reading and editing, or a note in its place when its content isn't text. The
 * text comes from one of two places: what was already edited, kept by the caller, or else what is
 * read once when the pane appears and kept here. The first keystroke moves the text to the
 * caller's state, and from then on the stored copy is no longer looked at.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import { skillError } from '../skillError.ts'
import styles from './SkillEditor.module.css'
import type { SkillFiles } from './useSkillFiles.ts'
import type { WorkingFile } from './workingFiles.ts'

export interface FilePaneProps {
  file: WorkingFile
  files: Pick<SkillFiles, 'read' | 'edit' | 'remove'>
  botName: string
  disabled: boolean
  onRemoved: () => void
}

/** One of the files beside a skill's instructions. */
export function FilePane({ file, files, botName, disabled, onRemoved }: FilePaneProps) {
  const t = useT()
  // Undefined while the reading is under way, which keeps the field disabled. The pane is keyed by
  // path and origin in the editor, so this never has to be reset for another file.
  const [stored, setStored] = useState<{ text: string | null } | { error: TextKey }>()
  // A new file starts with an empty edited text, which is not undefined, so it is never asked for.
  const needsReading = file.text && file.edited === undefined
  // Gives the effect the current file and files without making them dependencies. The files object
  // is new on each render and would otherwise restart the reading.
  const read = useEffectEvent((signal: AbortSignal) => files.read(file, signal))
  useEffect(() => {
    if (!needsReading) return undefined
    const reading = new AbortController()
    const { signal } = reading
    read(signal).then(
      (text) => signal.aborted || setStored({ text }),
      (failure: unknown) => signal.aborted || setStored({ error: skillError(failure) }),
    )
    // Runs on leaving the pane and once an edit exists. The aborted checks above then drop a late
    // answer or the failure the abort itself causes.
    return () => reading.abort()
  }, [needsReading])
  const error = stored && 'error' in stored ? stored.error : undefined
  // An edited text wins even when empty, since ?? passes over only null and undefined.
  const text = file.edited ?? (stored && 'text' in stored ? stored.text : undefined)
  const isBinary = !file.text || text === null
  /** The page's fields know one kind of line end; some scripts need the other. */
  const write = (next: string): void => files.edit(file.path, text?.includes('\r\n') ? next.replaceAll(/\r?\n/g, '\r\n') : next)
  return (
    <>
      <div className={styles['fileHead']}>
        <h3 title={file.path}>{file.path}</h3>
        <Button
          variant="ghost"
          danger
          disabled={disabled}
          onClick={() => {
            // The file goes first, then the owner moves the selection back to the instructions.
            files.remove(file.path)
            onRemoved()
          }}
        >
          {t('skills.editor.deleteFile')}
        </Button>
      </div>
      {error && <p role="alert" className={styles['problem']}>{t(error)}</p>}
      {!error && isBinary && <p>{t('skills.editor.binary')}</p>}
      {!error && !isBinary && (
        <TextArea
          hideLabel
          label={t('skills.editor.fileText', { path: file.path })}
          rows={18}
          spellCheck={false}
          disabled={disabled || text === undefined}
          className={styles['source']}
          value={text ?? ''}
          onChange={({ target }) => write(target.value)}
        />
      )}
      {file.script && <p className={styles['hint']}>{t('skills.editor.scriptNote', { bot: botName })}</p>}
    </>
  )
}
