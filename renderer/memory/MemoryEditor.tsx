/*
 * Shows a form for the text and category of a memory without keeping either: every edit hands a
 * complete new draft to change and comes back as a prop. The button and the keyboard both save
 * through submit, which alone decides whether the draft may go out.
 */
import type { KeyboardEvent } from 'react'

import { type Memory, MemoryCategorySchema, MemoryTextSchema } from '#contract/memory/memory.ts'

import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { TextArea } from '../kit/TextArea.tsx'
import { useT } from '../kit/texts.ts'
import styles from './memory.module.css'

/**
 * A draft without a category has null, which the list shows as "other". The way back is in the
 * select's change, where a value that the schema refuses becomes null again.
 */
const categories = [...MemoryCategorySchema.options, 'other'] as const

export type MemoryDraft = Pick<Memory, 'text' | 'category'>

export interface MemoryEditorProps {
  /** Kept by whoever shows the editor, which moves with the list around it. */
  draft: MemoryDraft
  change: (draft: MemoryDraft) => void
  busy: boolean
  save: (draft: MemoryDraft) => void
  cancel: () => void
}

/** What is to be remembered, in the person's own words. */
export function MemoryEditor({ draft, change, busy, save, cancel }: MemoryEditorProps) {
  const t = useT()
  const { text, category } = draft
  const isWhole = MemoryTextSchema.safeParse(text).success
  const submit = (): void => {
    // The disabled button is not enough, as Ctrl+Enter calls this directly. Spaces around the text
    // are cut off only here, so they don't vanish while somebody types.
    if (isWhole && !busy) save({ text: text.trim(), category })
  }
  const pressKey = (event: KeyboardEvent): void => {
    // While an input method is composing, Enter and Escape belong to it, for example to accept
    // Chinese characters, and must neither save nor cancel.
    if (event.nativeEvent.isComposing) return
    // If something inside the form has already used Escape, the editor stays open. When it does
    // cancel, the event stops here, so that handlers further out don't act on the same key press.
    if (event.key === 'Escape' && !busy && !event.defaultPrevented) {
      event.preventDefault()
      event.stopPropagation()
      cancel()
    } else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      // Enter alone never gets here and still begins a new line in the text area.
      event.preventDefault()
      submit()
    }
  }
  return (
    <form
      className={styles['editor']}
      onKeyDown={pressKey}
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew.
        event.preventDefault()
        submit()
      }}
    >
      <TextArea
        autoFocus
        label={t('memorySettings.text')}
        rows={3}
        maxLength={16_000}
        value={text}
        disabled={busy}
        onChange={({ currentTarget }) => change({ text: currentTarget.value, category })}
      />
      <AppSelect
        label={t('memorySettings.category')}
        value={category ?? 'other'}
        disabled={busy}
        options={categories.map((value) => ({ value, label: t(`workspace.category.${value}`) }))}
        change={(value) => change({ text, category: MemoryCategorySchema.safeParse(value).data ?? null })}
      />
      <div className={styles['actions']}>
        <Button type="submit" disabled={busy || !isWhole}>{t('common.save')}</Button>
        <Button variant="ghost" disabled={busy} onClick={cancel}>{t('common.cancel')}</Button>
      </div>
    </form>
  )
}
