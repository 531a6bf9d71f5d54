/*
 * Wraps a message with a toolbar, a context menu and its translation, or with a checkbox while
 * messages are being selected. The actions come from the context; without them, or while the
 * message still streams, the children are shown bare. The menu opens from a right click or from
 * the toolbar's last button, and both go through one handler that fixes place and marked text.
 * Arrow keys move the focus within a toolbar and between those of neighbouring messages, found
 * through data attributes in the DOM.
 */
import { type KeyboardEvent, type MouseEvent, type ReactNode, useRef, useState } from 'react'

import { chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { saidText } from '#contract/execution/question.ts'

import { useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../../kit/menu/ContextMenu.tsx'
import { useTexts } from '../../kit/texts.ts'
import { useMessageState } from '../../messages/scene.ts'
import { type MessageActions, useMessageActions } from './MessageActions.ts'
import styles from './MessageTools.module.css'
import { selectedWithin } from './selectedWithin.ts'
import { TranslationBlock } from './TranslationBlock.tsx'

export interface MessageToolsProps {
  message: Message
  /** The person's message that began the run of a reply. */
  origin?: Message | undefined
  /** The keyboard comes to the newest message first, and from there to the others. */
  isLast: boolean
  children: ReactNode
}

/** Gives a message what can be done with it: beside it for pointer and keyboard, and in a menu at any place of it. */
export function MessageTools({ children, ...props }: MessageToolsProps) {
  const actions = useMessageActions()
  const canAct = actions && props.message.status !== 'streaming'
  return canAct ? <Tools {...props} actions={actions}>{children}</Tools> : children
}

/**
 * All of it is taken at the moment of opening. The marked text is kept here, so the copy entry and
 * its label don't depend on what is still selected later.
 */
interface OpenMenu {
  opener: HTMLElement
  x: number
  y: number
  marked: string
}

function Tools({ message, origin, isLast, actions, children }: MessageToolsProps & { actions: MessageActions }) {
  const { language, t } = useTexts()
  const { quote, forward, retry, selection, translations } = actions
  const retried = retrySource(message, origin)
  const text = saidText(message)
  const { peer } = useRpc()
  const { busy } = useMessageState()
  const root = useRef<HTMLDivElement>(null)
  const more = useRef<HTMLButtonElement>(null)
  const [menu, setMenu] = useState<OpenMenu>()
  // Three states: undefined shows no result, true a success, false a failure. The pointer leaving
  // the toolbar clears it.
  const [copied, setCopied] = useState<boolean>()
  const isOn = useStore(selection, (state) => state.isOn)
  // Compared by id, so a message stays chosen when its object is replaced by a newer one.
  const isChosen = useStore(selection, ({ chosen }) => chosen.some(({ id }) => id === message.id))

  const copy = (copied: string): void => {
    navigator.clipboard.writeText(copied).then(() => setCopied(true), () => setCopied(false))
  }
  const open = (event: MouseEvent): void => {
    // Returning before preventDefault leaves the browser's own menu in place.
    if (!more.current || !root.current || isOn) return
    event.preventDefault()
    // A click on the button, also one made by keyboard, and a context menu event at 0, 0 have no
    // useful pointer position. The menu then goes under the button: with left 200 and bottom 340
    // it opens at 200, 344.
    const byKey = event.type === 'click' || (event.clientX === 0 && event.clientY === 0)
    const { left, bottom } = more.current.getBoundingClientRect()
    setMenu({
      opener: more.current,
      x: byKey ? left : event.clientX,
      y: byKey ? bottom + 4 : event.clientY,
      marked: selectedWithin(root.current),
    })
  }
  // Wraps a menu entry's action so that the menu is closed first. The action still sees the marked
  // text, for it was captured when the entry was rendered.
  const act = (action: () => void) => (): void => {
    setMenu(undefined)
    action()
  }
  // This return has to stay below all hooks, whose order must not change when selecting begins or
  // ends. The inert content lets a click on links or buttons inside the message reach the label
  // and toggle the checkbox instead. Error messages can't be chosen.
  if (isOn) {
    return (
      <label className={styles['choice']} data-chosen={isChosen}>
        <input type="checkbox" checked={isChosen} disabled={message.role === 'error'} onChange={() => selection.toggle(message)} />
        <div inert>{children}</div>
      </label>
    )
  }
  // Only the copy button of the last message can be reached with Tab; the other buttons have
  // tabIndex -1 and get the focus through the arrow keys.
  return (
    <div ref={root} className={styles['message']} data-own={message.role === 'user'} onContextMenu={open}>
      {children}
      <TranslationBlock message={message} translations={translations} />
      <div
        role="toolbar"
        aria-label={t('messages.actions')}
        data-message-tools
        data-open={menu !== undefined}
        className={styles['tools']}
        onKeyDown={moveBetweenMessages}
        onPointerLeave={() => setCopied(undefined)}
      >
        <IconButton variant="ghost" label={t('messages.copy')} title={t('messages.copy')} tabIndex={isLast ? 0 : -1} disabled={!text} onClick={() => copy(text)}>
          <Icon name={copied ? 'check' : 'copy'} size={14} />
        </IconButton>
        <IconButton variant="ghost" label={t('chat.quote')} title={t('chat.quote')} tabIndex={-1} onClick={() => quote(message)}>
          <Icon name="quote" size={14} />
        </IconButton>
        <IconButton ref={more} variant="ghost" label={t('yolo.menu')} title={t('yolo.menu')} aria-haspopup="menu" aria-expanded={menu !== undefined} tabIndex={-1} onClick={open}>
          <Icon name="more" size={14} />
        </IconButton>
        {copied !== undefined && <span role={copied ? 'status' : 'alert'} className={styles['result']}>{t(copied ? 'messages.copied' : 'messages.copyFailed')}</span>}
      </div>
      {menu && (
        <ContextMenu label={t('messages.actions')} opener={menu.opener} x={menu.x} y={menu.y} close={() => setMenu(undefined)}>
          <MenuItem icon="quote" onClick={act(() => quote(message))}>{t('chat.quote')}</MenuItem>
          {retry && retried && <MenuItem icon="refresh" disabled={busy} onClick={act(() => retry(retried))}>{t('messages.retry')}</MenuItem>}
          <MenuItem icon="copy" disabled={!menu.marked && !text} onClick={act(() => copy(menu.marked || text))}>
            {t(menu.marked ? 'messages.copySelection' : 'messages.copy')}
          </MenuItem>
          {message.role !== 'error' && message.content.trim() && (
            <MenuItem icon="globe" disabled={!peer} onClick={act(() => void (peer && translations.translate(peer, message, language)))}>
              {t('messages.translate')}
            </MenuItem>
          )}
          {message.role !== 'error' && <MenuItem icon="send" onClick={act(() => forward(message))}>{t('messages.forward')}</MenuItem>}
          {message.role !== 'error' && <MenuItem icon="check" onClick={act(() => selection.begin(message))}>{t('messages.select')}</MenuItem>}
        </ContextMenu>
      )}
    </div>
  )
}

/** From which of the person's messages the conversation can begin anew. What was added to a run has no beginning of its own. */
function retrySource(message: Message, origin: Message | undefined): Message | undefined {
  // An own message is its own source, and any other falls back to the one that began its run.
  // Without that origin the result is undefined and retry isn't offered.
  const source = message.role === 'user' ? message : origin
  const isSaid = source && !source.routineTrigger && !chatAddition(source) && recordedFact(source, 'systemEvent') === undefined
  return isSaid ? source : undefined
}

/** Up and down lead to the same tool of the message above or below, the others to the next tool. */
function moveBetweenMessages(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget: bar, target, key } = event
  if (!(target instanceof HTMLElement)) return
  const buttons = [...bar.querySelectorAll<HTMLElement>('button')]
  const place = buttons.indexOf(target)
  // In document order, from the nearest ancestor that follows the end. Without such an ancestor
  // the list is empty, and up and down do nothing.
  const bars = [...(bar.closest('[data-follows-end]')?.querySelectorAll<HTMLElement>('[data-message-tools]') ?? [])]
  const along = { ArrowLeft: -1, ArrowRight: 1 }[key]
  const across = { ArrowUp: -1, ArrowDown: 1 }[key]
  // Sideways the focus wraps: from the first of three buttons, left gives (0 - 1 + 3) % 3 = 2, the
  // last. Adding the length keeps the remainder from being negative. Up and down don't wrap:
  // beyond either end the index finds no toolbar and next is undefined.
  const next =
    along === undefined
      ? across !== undefined && bars[bars.indexOf(bar) + across]?.querySelectorAll<HTMLElement>('button')[place]
      : buttons[(place + along + buttons.length) % buttons.length]
  // Other keys, and up or down at the ends, keep what the browser does with them, such as
  // scrolling, because preventDefault comes after this.
  if (!next) return
  event.preventDefault()
  next.focus()
}
