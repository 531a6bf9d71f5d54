import { type ClipboardEvent, type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'

import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { saidText } from '#contract/execution/question.ts'

import type { Readable } from '../base/stores/store.ts'
import { hasDraft, useComposerDraft, useComposerDrafts } from '../common/composerDrafts.ts'
import type { Member } from '../common/groupMentions.ts'
import { IconButton } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { AttachmentButton } from './attachments/AttachmentButton.tsx'
import { AttachmentDrafts } from './attachments/AttachmentDrafts.tsx'
import { AttachmentDropOverlay } from './attachments/AttachmentDropOverlay.tsx'
import { AttachmentIssues } from './attachments/AttachmentIssues.tsx'
import { useAttachmentDrop } from './attachments/useAttachmentDrop.ts'
import { useAttachments } from './attachments/useAttachments.ts'
import styles from './Composer.module.css'
import { CommandMenu } from './commands/CommandMenu.tsx'
import type { CommandScope } from './commands/useCommandList.ts'
import { useCommandMenu } from './commands/useCommandMenu.ts'
import { shouldSend } from './history/inputHistory.ts'
import { useInputHistory } from './history/useInputHistory.ts'
import { MentionMenu } from './mentions/MentionMenu.tsx'
import { type MentionScope, useMentionMenu } from './mentions/useMentionMenu.ts'
import { type ModeControl, ModeSwitch } from './mode/ModeSwitch.tsx'
import { SendOptions } from './SendOptions.tsx'
import { RunStatusNotice } from './status/RunStatusNotice.tsx'
import type { NextReply } from './suggestion/nextReply.ts'
import { NextReplyField } from './suggestion/NextReplyField.tsx'
import { useNextReply } from './suggestion/useNextReply.ts'

export interface ComposerProps {
  name: string
  /** Under which `composerDrafts` keeps the text, the files and the quoted message. */
  draftKey: string
  /** What was said so far: it changes with every piece of a reply, so the composer looks into it only when it needs to. */
  conversation: Readable<{ messages: readonly Message[]; conversationId?: string | undefined }>
  /** The model can look at pictures. */
  acceptsImages: boolean
  /** A reply is being written; what is sent now is added to it. */
  running: boolean
  /** How that reply can take it, if not in both ways. */
  additionModes?: readonly ChatAdditionMode[] | undefined
  /** A message can be taken. Until then writing goes on, and only sending waits. */
  ready: boolean
  /** Whether the Bot acts or only plans, where that can be chosen. */
  mode?: ModeControl | undefined
  /** Whose commands a slash offers; the same object until that changes. */
  commands?: CommandScope | undefined
  /** Whom an at sign offers, where several listen. */
  mentions?: MentionScope | undefined
  /** What the person could want to say next. */
  nextReply?: NextReply | undefined
  /** Sends the draft; without a mode as the conversation does by itself. */
  onSend: (mode?: ChatAdditionMode) => void
  /** Ends that reply; missing where several Bots work, who are stopped by themselves. */
  onStop?: (() => void) | undefined
  /** Shortens what the model has to read of the conversation. */
  onOrganize?: (() => void) | undefined
  /** Stands left below the field. */
  controls?: ReactNode
  /** When the Bot takes up what is sent now, where that isn't at once. */
  hint?: string | undefined
  /** Leads to where another model is chosen. */
  openModels?: (() => void) | undefined
}

const NO_COMMANDS: CommandScope = { owners: [], readOnly: false }
const BOTH: readonly ChatAdditionMode[] = ['steer', 'followUp']

/** Where a message is written, to one Bot or to many. */
export function Composer({
  name, draftKey, conversation, acceptsImages, running, additionModes = BOTH, ready, mode, commands = NO_COMMANDS, mentions, nextReply, onSend, onStop, onOrganize, controls, hint,
  openModels,
}: ComposerProps) {
  const t = useT()
  const box = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const drafts = useComposerDrafts()
  const [draft, change] = useComposerDraft(draftKey)
  const attachments = useAttachments(draftKey, acceptsImages)
  /** The draft is to be sent as soon as it can be taken, unless the person goes on with it. */
  const [waits, setWaits] = useState(false)
  const addFiles = (files: Iterable<File>): void => {
    setWaits(false)
    void attachments.add(files)
  }
  const dropTarget = useAttachmentDrop(box, addFiles)
  const history = useInputHistory(conversation, (text) => change({ text }))
  const { replyTo } = draft
  useEffect(() => {
    // Whoever quotes a message wants to say something to it.
    if (replyTo) field.current?.focus()
  }, [replyTo])
  const isEmpty = !hasDraft(draft)
  const canSend = ready && !attachments.reading
  const isWaiting = !canSend && !isEmpty && waits

  const edit = (text: string, picked?: Member): void => {
    history.leave()
    setWaits(false)
    change(({ picks = [] }) => ({ text, ...(picked && { picks: [...picks, picked] }) }))
  }
  const menu = useCommandMenu({ scope: commands, text: draft.text, edit, field, disabled: !canSend })
  const naming = useMentionMenu({
    scope: canSend ? mentions : undefined,
    text: draft.text,
    pick: (text, { id, name }) => edit(text, { id, name }),
    field,
  })
  const { suggestion, ...next } = useNextReply({
    text: draft.text,
    edit,
    field,
    reply: canSend && isEmpty && !running && !replyTo ? nextReply : undefined,
    completion: canSend && draft.files.length + draft.stored.length === 0 ? menu.completion : undefined,
  })

  const send = (addition?: ChatAdditionMode): void => {
    if (isEmpty) return
    setWaits(!canSend)
    if (!canSend) return
    history.leave()
    onSend(addition)
    field.current?.focus()
  }
  const stop = (): void => {
    onStop?.()
    // The button goes with what it stops.
    field.current?.focus()
  }
  const sendWaiting = useEffectEvent(() => {
    // With its conversation, the draft may have moved here only now.
    if (!waits || attachments.issues.length > 0 || !hasDraft(drafts.read(draftKey))) return
    setWaits(false)
    onSend()
  })
  useEffect(() => {
    if (canSend) queueMicrotask(sendWaiting)
  }, [canSend])

  const pressKey = (event: KeyboardEvent<HTMLTextAreaElement>): void => {
    if (menu.pressKey(event) || naming.pressKey(event) || next.pressKey(event) || history.pressKey(event) || !shouldSend(event)) return
    event.preventDefault()
    send()
  }
  const paste = (event: ClipboardEvent): void => {
    const { files } = event.clipboardData
    if (files.length === 0) return
    event.preventDefault()
    addFiles(files)
  }

  return (
    <>
      <RunStatusNotice conversation={conversation} />
      <AttachmentIssues {...attachments} openModels={openModels} />
      <div ref={box} className={styles['box']}>
        {menu.menu && <CommandMenu id={menu.id} menu={menu.menu} showsOwners={commands.owners.length > 1} />}
        {mentions && naming.menu && <MentionMenu id={naming.id} menu={naming.menu} scope={mentions} />}
        {draft.replyTo && (
          <div className={styles['quote']}>
            <Icon name="quote" size={14} />
            <span>{t('chat.replyingTo', { text: saidText(draft.replyTo) })}</span>
            <CloseButton label={t('chat.dropReply')} onClick={() => change({ replyTo: undefined })} />
          </div>
        )}
        <AttachmentDrafts draft={draft} change={change} />
        <NextReplyField suggestion={suggestion} typed={draft.text}>
          <textarea
            ref={field}
            className={styles['input']}
            rows={1}
            autoFocus
            aria-label={t('chat.placeholder', { name })}
            aria-describedby={suggestion?.id}
            aria-controls={menu.menu ? menu.id : naming.menu && naming.id}
            aria-activedescendant={menu.activeId ?? naming.activeId}
            placeholder={suggestion ? '' : t('chat.placeholder', { name })}
            value={draft.text}
            onChange={({ target }) => {
              next.dismiss()
              edit(target.value)
              naming.write(target.value, target.selectionStart)
            }}
            onKeyDown={pressKey}
            onSelect={({ currentTarget }) => naming.move(currentTarget.selectionStart)}
            onBlur={naming.dismiss}
            onCompositionStart={() => next.setComposing(true)}
            onCompositionEnd={() => next.setComposing(false)}
            onPaste={paste}
          />
        </NextReplyField>
        <div className={styles['tools']}>
          <AttachmentButton disabled={attachments.reading} add={addFiles} organize={onOrganize} field={field} />
          {mode && <ModeSwitch {...mode} />}
          <span className={styles['space']} />
          {running && (
            <>
              {!isEmpty && <SendOptions modes={additionModes} disabled={!canSend} send={send} />}
              {onStop && (
                <IconButton variant="pill" label={t('chat.stop')} title={t('chat.stop')} disabled={!ready} onClick={stop}>
                  <Icon name="stop" size={14} fill="currentColor" />
                </IconButton>
              )}
            </>
          )}
          <IconButton variant="circle" label={t('chat.send')} disabled={isEmpty || isWaiting} onClick={() => send()}>
            <Icon name="send" strokeWidth={2.2} />
          </IconButton>
        </div>
      </div>
      <div className={styles['below']}>
        {controls}
        <p role="status" className={styles['hint']}>
          {attachments.reading ? t('attachments.reading') : isWaiting ? t('chat.waitingToSend') : ((!isEmpty && hint) || t('chat.inputHint'))}
        </p>
      </div>
      <AttachmentDropOverlay target={dropTarget} />
    </>
  )
}
