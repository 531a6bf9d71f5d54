/*
 * Shows the check commands of one folder as a list with buttons, or as a text field while they are
 * being edited. The draft decides between the two: undefined shows the list, a string shows the
 * field, even when it is empty. Leaving the field submits it, so the keys and the cancel button
 * are arranged around when the focus moves. New commands go through store to the save callback,
 * and the field closes only once that has succeeded.
 */
import { type KeyboardEvent, useState } from 'react'

import type { FolderChecks } from '#contract/execution/autoCheckMethods.ts'

import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { useT } from '../kit/texts.ts'
import styles from './autoCheck.module.css'
import { parseCommands } from './parseCommands.ts'

export interface FolderCommandsProps {
  folder: FolderChecks | null
  botName: string
  /** Null forgets what was decided for the folder. */
  save: (commands: string[] | null) => Promise<void>
}

/** Shows the commands that check a folder, and changes them. */
export function FolderCommands({ folder: checks, botName: name, save }: FolderCommandsProps) {
  const t = useT()
  const { busy, error, run } = useAction()
  const [draft, setDraft] = useState<string>()
  const [isInvalid, setInvalid] = useState(false)
  // Both early returns stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!checks) return null
  const { folder, commands } = checks
  if (!folder) return <p className={styles['note']}>{t('autoCheck.folderUnavailable')}</p>

  // Typing and closing both pass here, so a complaint about invalid commands disappears with the
  // next change; undefined closes the field.
  const edit = (text: string | undefined): void => {
    setDraft(text)
    setInvalid(false)
  }
  // Null forgets the decision and an empty list records that the folder is skipped. When saving
  // fails the draft stays, so the typed text is not lost.
  const store = async (next: string[] | null): Promise<void> => {
    const isSaved = await run(async () => {
      await save(next)
      return true
    }, () => 'autoCheck.failed')
    if (isSaved) edit(undefined)
  }
  const submit = (): void => {
    if (draft === undefined || busy) return
    const parsed = parseCommands(draft)
    if (!parsed) setInvalid(true)
    else if (commands?.length && parsed.join('\n') === commands.join('\n')) edit(undefined)
    else void store(parsed)
  }
  // Ctrl or Cmd with Enter only takes the focus away, and onBlur then submits. Calling submit here
  // too would run it twice.
  const pressKey = (event: KeyboardEvent<HTMLTextAreaElement>): void => {
    if (event.key === 'Escape') edit(undefined)
    else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) event.currentTarget.blur()
    else return
    // Reached only for the handled keys; others returned above and keep their normal effect.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div className={styles['commands']}>
      <p title={folder.path} className={styles['folder']}>{folder.home ? t('autoCheck.folderHome', { name }) : folder.name}</p>
      {draft === undefined ? (
        <>
          {commands?.length
            ? <ul>{commands.map((command) => <li key={command}><code>{command}</code></li>)}</ul>
            : <p className={styles['note']}>{commands ? t('autoCheck.folderSkipped') : t('autoCheck.folderUnknown', { name })}</p>}
          <div className={styles['actions']}>
            <Button variant="ghost" disabled={busy} onClick={() => edit(commands?.join('\n') ?? '')}>{t(commands?.length ? 'autoCheck.edit' : 'autoCheck.set')}</Button>
            {commands && <Button variant="ghost" disabled={busy} onClick={() => void store(null)}>{t('autoCheck.clear')}</Button>}
            {commands?.length !== 0 && <Button variant="ghost" disabled={busy} onClick={() => void store([])}>{t('autoCheck.skip')}</Button>}
          </div>
        </>
      ) : (
        <>
          <TextArea
            autoFocus
            data-keeps-escape
            label={t('autoCheck.commandsLabel')}
            description={t('autoCheck.savesOnBlur')}
            error={isInvalid ? t('autoCheck.commandsInvalid') : undefined}
            rows={3}
            spellCheck={false}
            readOnly={busy}
            value={draft}
            onChange={({ target }) => edit(target.value)}
            onKeyDown={pressKey}
            onBlur={submit}
          />
          <div className={styles['actions']}>
            {/* Pressed with the focus still in the field, which would save when it is left. */}
            <Button variant="ghost" disabled={busy} onMouseDown={(event) => event.preventDefault()} onClick={() => edit(undefined)}>{t('autoCheck.cancel')}</Button>
          </div>
        </>
      )}
      <p className={styles['note']}>{t('autoCheck.shared')}</p>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </div>
  )
}
