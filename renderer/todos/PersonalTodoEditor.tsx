import { type FormEvent, useState } from 'react'

import { type PersonalTodo, type PersonalTodoColor, PersonalTodoColors, type PersonalTodoSticker, PersonalTodoStickers } from '#contract/todos/todo.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { actionError, creationError } from '../common/actionError.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { DateField } from '../kit/dates/DateField.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './PersonalTodoEditor.module.css'
import { clockOf, firstDay, localDeadline } from './todoDays.ts'

/**
 * Time limit for one call, in milliseconds: 15 seconds.
 */
const CALL_MS = 15_000

export interface PersonalTodoEditorProps {
  /** Missing for a new one. */
  todo?: PersonalTodo | undefined
  /** The day that a new one begins with. */
  initialDate?: string | undefined
  close: () => void
  /**
   * Awaited before closing, so the dialog stays open until the caller has taken in the result; if
   * it rejects, `close` isn't reached.
   */
  saved: (todo: PersonalTodo) => void | Promise<void>
}

export function PersonalTodoEditor({ todo, initialDate = '', close, saved }: PersonalTodoEditorProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [title, setTitle] = useState(todo?.title ?? '')
  const [date, setDate] = useState(todo ? firstDay(todo) : initialDate)
  // Kept in state while the date is empty: the field then shows nothing and is disabled, and
  // saving ignores it, but a new date brings the time back.
  const [time, setTime] = useState(todo ? clockOf(todo) : '')
  const [end, setEnd] = useState(todo?.endAt ?? '')
  const [color, setColor] = useState<PersonalTodoColor>(todo?.color ?? 'apricot')
  const [sticker, setSticker] = useState<PersonalTodoSticker | null>(todo?.sticker ?? null)
  // Made once for as long as the editor is mounted, so a second try at creating carries the same
  // id as the first. It is also the id of the form, by which the submit button in the footer,
  // outside the form, finds it.
  const [requestId] = useState(() => crypto.randomUUID())
  const hasInvalidEnd = end !== '' && (date === '' || end < date)
  // Whether it was saved can't be known here: sending it again might make a second one.
  const isUncertain = error === 'workspace.createUncertain' || error === 'workspace.actionUncertain'
  // Locks the pickers, colours and stickers. The title is only made read-only when the outcome is
  // uncertain.
  const isLocked = busy || isUncertain
  const cannotSave = !peer || title.trim() === '' || hasInvalidEnd || isUncertain

  const save = (event: FormEvent): void => {
    event.preventDefault()
    // Checked here as well as on the button, since the form's submit event is what starts saving.
    if (cannotSave) return
    void run(async (signal) => {
      // With date and time unchanged the stored `dueAt` is sent back as it is. Building it anew
      // would put in this computer's offset: 09:30+08:00, saved again at +01:00, would move by
      // seven hours though only the title was edited.
      const isUntouched = todo && date === firstDay(todo) && time === clockOf(todo)
      // Three shapes: a date with a time becomes a moment with an offset, a date alone stays a day
      // key such as 2026-03-04 and means the whole day, and no date becomes null.
      const dueAt = isUntouched ? todo.dueAt : date && time ? localDeadline(date, time) : date || null
      const fields = { title: title.trim(), dueAt, color, sticker, endAt: end || null }
      const options = { signal, timeoutMs: CALL_MS }
      const stored = todo
        ? await requirePeer(peer).call('personalTodos.update', { id: todo.id, ...fields }, options)
        : await requirePeer(peer).call('personalTodos.create', { requestId, ...fields }, options)
      await saved(stored)
      close()
    }, todo ? actionError : creationError)
  }
  return (
    <Overlay
      title={t(todo ? 'personalTodos.edit' : 'personalTodos.new')}
      icon={todo ? 'edit' : 'plus'}
      tone="amber"
      busy={busy}
      close={close}
      footer={<Button type="submit" form={requestId} loading={busy} disabled={cannotSave}>{t('common.save')}</Button>}
    >
      <form id={requestId} className={styles['form']} onSubmit={save}>
        <TextField
          data-dialog-initial-focus
          label={t('personalTodos.title')}
          value={title}
          required
          maxLength={500}
          disabled={busy}
          // The words can still be copied.
          readOnly={isUncertain}
          onChange={({ target }) => setTitle(target.value)}
        />
        <div className={styles['days']}>
          <Labelled label={t('personalTodos.date')}>
            <DateField label={t('personalTodos.date')} tone="amber" clearable value={date} disabled={isLocked} onValueChange={setDate} />
          </Labelled>
          <Labelled label={t('personalTodos.time')}>
            <DateField mode="time" label={t('personalTodos.time')} tone="amber" clearable value={date && time} disabled={isLocked || !date} onValueChange={setTime} />
          </Labelled>
          <Labelled label={t('personalTodos.end')}>
            <DateField label={t('personalTodos.end')} tone="amber" clearable min={date} value={end} disabled={isLocked} onValueChange={setEnd} />
          </Labelled>
        </div>
        {hasInvalidEnd && <p role="alert" className={styles['error']}>{t('personalTodos.invalidEnd')}</p>}
        <fieldset disabled={isLocked} className={styles['choices']}>
          <legend>{t('personalTodos.color')}</legend>
          {PersonalTodoColors.map((each) => (
            <button
              key={each}
              type="button"
              aria-label={t(`personalTodos.color.${each}`)}
              title={t(`personalTodos.color.${each}`)}
              aria-pressed={each === color}
              className={styles['swatch']}
              style={{ background: `var(--todo-${each})` }}
              onClick={() => setColor(each)}
            />
          ))}
        </fieldset>
        <fieldset disabled={isLocked} className={styles['choices']}>
          <legend>{t('personalTodos.sticker')}</legend>
          <button type="button" aria-pressed={sticker === null} className={styles['pill']} onClick={() => setSticker(null)}>{t('personalTodos.none')}</button>
          {stickers.map((each) => (
            <button
              key={each}
              type="button"
              aria-label={t(`personalTodos.sticker.${each}`)}
              title={t(`personalTodos.sticker.${each}`)}
              aria-pressed={each === sticker}
              className={styles['pill']}
              onClick={() => setSticker(each)}
            >
              {PersonalTodoStickers[each]}
            </button>
          ))}
        </fieldset>
        {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      </form>
    </Overlay>
  )
}

/**
 * `Object.keys` is typed as plain strings, hence the cast. The order of the record is the order of
 * the buttons.
 */
const stickers = Object.keys(PersonalTodoStickers) as PersonalTodoSticker[]

/** The picker names itself to screen readers. */
const Labelled = ({ label, children }: { label: string; children: React.ReactNode }) => (
  <div className={styles['labelled']}>
    <span aria-hidden>{label}</span>
    {children}
  </div>
)
