/*
 * Edits a name in place of its row. There is one way to save, the blur of the input: Enter takes
 * the focus away and so ends in the same save as a click elsewhere. Escape marks the edit as
 * cancelled before closing. When saving fails, the field stays with the typed text and the error
 * beside it.
 */
import { useEffect, useRef, useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { actionError } from '../common/actionError.ts'
import { useAction } from '../common/useAction.ts'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './RenameField.module.css'
import { useFocusBack } from './useFocusBack.ts'

export interface RenameFieldProps {
  /**
   * Both the text to start with and the one compared against, so an unchanged name isn't sent.
   */
  name: string
  /** Gives something once the name was changed. */
  save: (name: string) => Promise<unknown>
  close: () => void
}

/** Stands in the place of a Bot or a group in the list while it gets another name. Leaving it saves, Escape doesn't. */
export function RenameField({ name, save: rename, close }: RenameFieldProps) {
  const t = useT()
  const { busy, error, run } = useAction()
  const [value, setValue] = useState(name)
  // A ref rather than state, because a blur that follows Escape at once has to see it without
  // waiting for another draw.
  const cancelled = useRef(false)
  const field = useRef<HTMLFormElement>(null)
  // Selects the old name once at the start, so typing replaces it.
  useEffect(() => field.current?.querySelector('input')?.select(), [])
  useFocusBack(field)

  const save = async (): Promise<void> => {
    const next = value.trim()
    // Blank or unchanged input closes as if cancelled. The name is trimmed first, so ' Rosa '
    // counts as 'Rosa'.
    if (cancelled.current || !next || next === name) return close()
    // A taken name gets a text of its own, and other failures get the common one.
    const renamed = await run(() => rename(next), (failure) =>
      failure instanceof RpcError && failure.code === RpcErrorCodes.botNameTaken ? 'workspace.nameTaken' : actionError(failure))
    if (renamed) close()
  }
  return (
    <form
      ref={field}
      className={styles['form']}
      onSubmit={(event) => {
        event.preventDefault()
        // Saving here as well would send the name twice, once for the submit and once for the
        // blur.
        field.current?.querySelector('input')?.blur()
      }}
    >
      <TextField
        label={t('workspace.name')}
        hideLabel
        value={value}
        maxLength={200}
        readOnly={busy}
        {...(error && { error: t(error, { name: value.trim() }) })}
        onChange={({ target }) => setValue(target.value)}
        onBlur={() => void save()}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          // Keeps the same Escape from also reaching handlers further out.
          event.stopPropagation()
          cancelled.current = true
          close()
        }}
      />
    </form>
  )
}
