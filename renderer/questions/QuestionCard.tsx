/*
 * Shows a Bot's question with its options and, unless the options are fixed, a field for an own
 * answer. The choice lives in `selected`, the own text in a draft stored per message, and both
 * feed `send`. A successful answer or dismissal sets `ended`, which swaps the form for a short
 * settled note. A failed call changes neither the choice nor the text, so the person can try
 * again.
 */
import { useId, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { UserQuestionPause } from '#contract/execution/question.ts'

import card from '../approvals/ApprovalCard.module.css'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useComposerDraft } from '../common/composerDrafts.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { useKeptFocus } from '../kit/useKeptFocus.ts'
import styles from './QuestionCard.module.css'
import { userQuestionError } from './questionError.ts'
import { shownQuestion, soundsLikePermission } from './shownQuestion.ts'

/**
 * Stands in `selected` where an option id would otherwise be, so an option with this same id would
 * be ticked together with the own answer.
 */
const CUSTOM = 'custom'
const MAX_ANSWER = 2000
/**
 * Three days, 259,200,000 milliseconds.
 */
const OLD_MS = 3 * 24 * 60 * 60_000

export interface QuestionCardProps {
  /** The reply that stopped to ask. */
  message: Pick<Message, 'id' | 'status' | 'createdAt'>
  pause: UserQuestionPause
  /** There an old question can be put away. */
  inbox?: boolean
}

/** What a Bot wants to know before it goes on. */
export function QuestionCard({ message: { id, status, createdAt }, pause, inbox = false }: QuestionCardProps) {
  const t = useT()
  const { peer } = useRpc()
  // Gives the radios of each card a group of their own; with a shared name, choosing in one card
  // would clear another.
  const name = useId()
  const frame = useKeptFocus<HTMLElement>()
  const { busy, error, run } = useAction()
  // Taken once at mounting, so the age of a question does not change from one render to the next
  // while the card is open.
  const [openedAt] = useState(Date.now)
  const [selected, setSelected] = useState<string>()
  // An answer in the person's own words is kept like any other text that isn't sent yet.
  const [{ text: own }, change] = useComposerDraft(JSON.stringify(['question', id]))
  // Undefined while the question is open, `{ answer }` once it was answered here, and an empty
  // object once it was put away.
  const [ended, setEnded] = useState<{ answer?: string }>()
  const question = shownQuestion(pause, t)
  // The answer stored in the pause wins over the one remembered here, which bridges the time until
  // the pause itself carries it.
  const answer = pause.answer?.text ?? ended?.answer

  if (ended || pause.answer) {
    return (
      <section {...frame} role="status" className={card['frame']} data-settled data-inbox={inbox || undefined}>
        <p className={styles['prompt']}>{question.prompt}</p>
        <p className={card['hint']}>{answer ? t('execution.questionAnswered', { answer }) : t('workspace.inboxDismissed')}</p>
      </section>
    )
  }
  const option = question.options.find((candidate) => candidate.id === selected)
  // An answer needs a finished message, no running call, and either a known option or own text
  // that is more than spaces.
  const canAnswer = !busy && status === 'done' && (option !== undefined || (selected === CUSTOM && own.trim() !== ''))
  const send = async (): Promise<void> => {
    // `option` is undefined when the own answer is selected, so exactly one of the two reply forms
    // is sent.
    const reply = option ? { optionId: option.id } : { custom: own.trim() }
    const sent = await run(() => requirePeer(peer).call('execution.question.answer', { messageId: id, reply }), userQuestionError)
    // Leaves the draft and the choice in place after a failure; the reason appears through
    // `error`.
    if (!sent) return
    // Clears the draft also when an option was sent, since the question is settled and its text
    // has no further use.
    change({ text: '' })
    // `own` still holds the text of the render that created this function, so clearing the draft
    // just before does not empty it.
    setEnded({ answer: option?.label ?? own.trim() })
  }
  const dismiss = async (): Promise<void> => {
    if (await run(() => requirePeer(peer).call('execution.question.dismiss', { messageId: id }), userQuestionError)) setEnded({})
  }
  // Only in the inbox, and only after more than three full days. A `createdAt` that cannot be
  // parsed gives NaN, which compares as false, so the question then counts as recent.
  const isOld = inbox && !pause.fixedOptions && openedAt - Date.parse(createdAt) > OLD_MS
  return (
    <section {...frame} className={card['frame']} data-inbox={inbox || undefined} aria-label={question.prompt}>
      {!inbox && (
        <header className={card['header']}>
          <Icon name="message" size={16} />
          <h3>{t('execution.questionTitle')}</h3>
        </header>
      )}
      <p className={styles['prompt']}>{question.prompt}</p>
      <fieldset className={styles['options']} disabled={busy || status !== 'done'}>
        <legend>{t('execution.questionChoose')}</legend>
        {question.options.map(({ id: optionId, label, description }) => (
          <label key={optionId} className={styles['option']}>
            <input type="radio" name={name} checked={selected === optionId} onChange={() => setSelected(optionId)} />
            <span>
              <strong>{label}</strong>
              {optionId === question.recommendedId && !pause.fixedOptions && <Chip tone="ok">{t('execution.questionRecommended')}</Chip>}
              <small>{description}</small>
            </span>
          </label>
        ))}
        {!pause.fixedOptions && (
          <div className={styles['option']}>
            <input type="radio" name={name} aria-label={t('execution.questionCustom')} checked={selected === CUSTOM} onChange={() => setSelected(CUSTOM)} />
            <textarea
              rows={1}
              maxLength={MAX_ANSWER}
              aria-label={t('execution.questionCustom')}
              placeholder={t('execution.questionCustom')}
              value={own}
              // Whoever only passes it by keyboard, on the way to the button, keeps what they chose.
              onClick={() => setSelected(CUSTOM)}
              onChange={({ target }) => {
                // Typing chooses the own answer, so the text being written is also the one that
                // would be sent.
                setSelected(CUSTOM)
                change({ text: target.value })
              }}
            />
          </div>
        )}
      </fieldset>
      {soundsLikePermission(question) && <p className={card['hint']}>{t('execution.questionPermissionNote')}</p>}
      <footer className={card['footer']}>
        <div className={card['answers']}>
          <Button disabled={!canAnswer && !busy} loading={busy} onClick={() => void send()}>{t('execution.questionContinue')}</Button>
          {isOld && <Button variant="ghost" disabled={busy || status !== 'done'} onClick={() => void dismiss()}>{t('workspace.inboxDismissQuestion')}</Button>}
        </div>
        {error && <p className={card['state']}><span role="alert">{t(error)}</span></p>}
      </footer>
    </section>
  )
}
