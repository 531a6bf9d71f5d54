/*
 * Shows the list of files beside a skill and the ways to add to it: drag and drop, the two pick
 * buttons, and a small form for a new text file. The file state belongs to the caller's SkillFiles
 * object, and the selection comes from the caller too; kept here are just the drop highlight and
 * the draft path of the new file. A drop or pick goes straight to that object, which uploads and
 * reports its own error, while a typed path is first checked against the files already present,
 * then added and selected.
 */
import { type DragEvent, type KeyboardEvent, useState } from 'react'

import { SKILL_FILE } from '#contract/skills/package.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../../kit/Button.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import { SkillFileList } from '../files/SkillFileList.tsx'
import styles from './SkillEditor.module.css'
import type { SkillFiles } from './useSkillFiles.ts'
import { newPathIssue } from './workingFiles.ts'

export interface EditorFilesProps {
  files: SkillFiles
  selected: string
  select: (path: string) => void
  /** The instructions stand among the files. */
  showsMain: boolean
  /** Files can also be begun here. */
  canAdd: boolean
  disabled: boolean
}

/** What lies beside a skill's instructions, to be looked at, added to by picking or dropping, or written anew. */
export function EditorFiles({ files, selected, select, showsMain, canAdd, disabled }: EditorFilesProps) {
  const t = useT()
  const [isOver, setOver] = useState(false)
  // While a drag is under way the browser reveals the kinds of data but not yet the files
  // themselves, so the types list is what can be asked here.
  const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files')
  // Stands for the instructions in the list alone. It isn't part of files.files, so its zero bytes
  // never reach a save.
  const main = { path: SKILL_FILE, bytes: 0, script: false }
  const shown = showsMain ? [main, ...files.files] : files.files
  return (
    <section
      aria-label={t('skills.editor.attachments')}
      data-dropping={isOver || undefined}
      className={styles['files']}
      onDragOver={(event) => {
        // Dragged text or links are left to the browser, so they can still be dropped into a
        // field.
        if (!hasFiles(event)) return
        event.preventDefault()
        // Dragover keeps firing, so the mark returns after a dragleave that merely bubbled up from
        // a child element.
        setOver(true)
      }}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => {
        if (!hasFiles(event)) return
        // Done before the disabled check below: even a drop that is ignored must not make the
        // browser open the file.
        event.preventDefault()
        event.stopPropagation()
        setOver(false)
        const dropped = [...event.dataTransfer.files]
        if (!disabled && dropped.length > 0) void files.drop(dropped)
      }}
    >
      <h3>{t('skills.editor.attachments')}</h3>
      {shown.length > 0 && <SkillFileList label={t('skills.editor.attachments')} files={shown} selected={selected} onSelect={select} />}
      <p className={styles['hint']}>{t('skills.editor.dropFiles')}</p>
      <Button variant="secondary" loading={files.uploading} disabled={disabled && !files.uploading} onClick={() => void files.pick('file')}>{t('skills.editor.uploadFile')}</Button>
      <Button variant="secondary" disabled={disabled} onClick={() => void files.pick('folder')}>{t('skills.editor.uploadFolder')}</Button>
      {canAdd && (
        <NewFile
          disabled={disabled}
          issueOf={(path) => newPathIssue(path, files.files)}
          add={(path) => {
            // Both updates land in the same render, so the new path is already among the files
            // when the selection looks for it.
            files.add(path)
            select(path)
          }}
        />
      )}
      {files.error && <p role="alert" className={styles['problem']}>{t(files.error)}</p>}
    </section>
  )
}

function NewFile({ disabled, issueOf, add }: { disabled: boolean; issueOf: (path: string) => TextKey | undefined; add: (path: string) => void }) {
  const t = useT()
  // Undefined means the form is closed and the button shows; an empty string is an open form with
  // nothing typed yet.
  const [path, setPath] = useState<string>()
  const [issue, setIssue] = useState<TextKey>()
  if (path === undefined) return <Button variant="secondary" disabled={disabled} onClick={() => setPath('')}>{t('skills.editor.newFile')}</Button>
  const confirm = (): void => {
    // An accented letter can be one code point or a letter plus a mark. Composing them first lets
    // paths that look alike also compare alike.
    const wanted = path.normalize('NFC')
    const found = issueOf(wanted)
    // Also clears an earlier issue when none is found.
    setIssue(found)
    if (found) return
    setPath(undefined)
    add(wanted)
  }
  const pressKey = (event: KeyboardEvent): void => {
    // An Enter that ends an input method's composition only picks the characters and must not
    // confirm the path.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // The whole skill isn't saved by it.
    event.preventDefault()
    confirm()
  }
  return (
    <div className={styles['newFile']}>
      <TextField
        autoFocus
        label={t('skills.editor.newPath')}
        placeholder="scripts/check.sh"
        spellCheck={false}
        disabled={disabled}
        value={path}
        {...(issue && { error: t(issue) })}
        onKeyDown={pressKey}
        onChange={({ target }) => {
          setPath(target.value)
          setIssue(undefined)
        }}
      />
      <div>
        <Button variant="secondary" disabled={disabled} onClick={confirm}>{t('skills.editor.addFile')}</Button>
        <Button variant="ghost" onClick={() => setPath(undefined)}>{t('common.cancel')}</Button>
      </div>
    </div>
  )
}
