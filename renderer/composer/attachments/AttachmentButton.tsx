/*
 * Lets a person pick files through a hidden file input that a visible control clicks. With
 * `organize` the control is a menu of two actions, otherwise it is a plain button that opens the
 * picker directly. Both ways end in the input's change handler, which passes the files to `add`
 * and returns the focus to `field`.
 */
import { type RefObject, useRef, useState } from 'react'

import { Button, IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { PopupMenu } from '../../kit/menu/PopupMenu.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './attachments.module.css'

export interface AttachmentButtonProps {
  disabled: boolean
  add: (files: Iterable<File>) => void
  organize?: (() => void) | undefined
  /** Where the person goes on afterwards. */
  field: RefObject<HTMLElement | null>
}

/** Adds files to the message, and whatever else can be done for it. */
export function AttachmentButton({ disabled, add, organize, field }: AttachmentButtonProps) {
  const t = useT()
  const picker = useRef<HTMLInputElement>(null)
  // Used as the key of the menu: when it changes, React discards the mounted menu together with
  // its state and mounts another.
  const [menu, setMenu] = useState(0)
  const choose = (action: () => void): void => {
    // A new menu is a closed one.
    setMenu((count) => count + 1)
    // The focus moves before the action runs, so an action that moves the focus itself has the
    // last word.
    field.current?.focus()
    action()
  }
  return (
    <span className={styles['add']}>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // The list is copied into an array first, because resetting the value below can empty
          // the input's own list.
          add([...(target.files ?? [])])
          // The same file can be chosen again.
          target.value = ''
          field.current?.focus()
        }}
      />
      {organize ? (
        <PopupMenu key={menu} label={t('attachments.menu')} icon="plus" placement="above" disabled={disabled}>
          <Button variant="ghost" onClick={() => choose(() => picker.current?.click())}><Icon name="file" size={16} />{t('attachments.add')}</Button>
          <Button variant="ghost" onClick={() => choose(organize)}><Icon name="menu" size={16} />{t('chat.compactMenu')}</Button>
        </PopupMenu>
      ) : (
        <IconButton variant="ghost" label={t('attachments.menu')} title={t('attachments.menu')} disabled={disabled} onClick={() => picker.current?.click()}>
          <Icon name="plus" />
        </IconButton>
      )}
    </span>
  )
}
