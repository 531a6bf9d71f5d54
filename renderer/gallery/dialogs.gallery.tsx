/*
 * Opens the two kinds of dialog from two buttons and fills them with controls that open further
 * layers: a date field, a select, a menu and a second dialog on top of the first. Dialogs decides
 * which one is mounted and passes down a single `close`. Editor keeps its own field values and
 * adds the question about discarding, so closing can come from either level.
 */
import { useState } from 'react'

import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { DateField } from '../kit/dates/DateField.tsx'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { PopupMenu } from '../kit/menu/PopupMenu.tsx'
import { TextField } from '../kit/TextField.tsx'
import { Exhibit, Exhibition } from './Exhibit.tsx'
import { MenuEntries } from './MenuEntries.tsx'
import { useWords } from './useWords.ts'

/** A dialog with everything inside that opens something of its own. */
export function Dialogs() {
  const say = useWords()
  // One value instead of two flags, so the editor and the panel can never be open together;
  // `undefined` means that neither is. The dialogs are mounted only while they are named here.
  const [open, setOpen] = useState<'editor' | 'panel'>()
  // Handed to whichever dialog is open. Clearing the value unmounts the dialog, and its state goes
  // with it.
  const close = (): void => setOpen(undefined)
  return (
    <Exhibition>
      <Exhibit name="Overlay and AppDialog">
        <Button id="editor" variant="secondary" onClick={() => setOpen('editor')}>{say('新建待办', 'New to-do')}</Button>
        <Button id="panel" variant="secondary" onClick={() => setOpen('panel')}>{say('关于你', 'About you')}</Button>
      </Exhibit>
      {open === 'editor' && <Editor close={close} />}
      {open === 'panel' && (
        <AppDialog title={say('关于你', 'About you')} mark={{ icon: 'user', tone: 'pink' }} close={close}>
          <p style={{ marginBottom: 8 }}>{say('Bot 会记住你告诉它的事。', 'Bots remember what you tell them.')}</p>
          <Disclosure title={say('它们记得什么', 'What they remember')}>
            <p>{say('还没有内容。', 'Nothing yet.')}</p>
          </Disclosure>
        </AppDialog>
      )}
    </Exhibition>
  )
}

/**
 * Mounted afresh each time it is opened, so date, zone and the open question start over and
 * nothing carries across from the last time. Save simply closes, as there is nothing in the
 * gallery to save to.
 */
function Editor({ close }: { close: () => void }) {
  const say = useWords()
  const [date, setDate] = useState('')
  // Must be the `value` of one of the options given to the select below, which are short names
  // here and not the time zone identifiers that the pickers page uses.
  const [zone, setZone] = useState('shanghai')
  // True while the question lies over the editor. The question is drawn inside the editor's own
  // Overlay, so the two form a stack. Its own `close` and Keep editing only set this back to false
  // and leave the fields as they were, while its Discard calls the outer `close`, which takes both
  // layers away at once.
  const [asks, setAsks] = useState(false)
  return (
    <Overlay
      title={say('新建待办', 'New to-do')}
      icon="check"
      tone="amber"
      close={close}
      footer={
        <>
          <Button variant="ghost" onClick={() => setAsks(true)}>{say('放弃', 'Discard')}</Button>
          <Button onClick={close}>{say('保存', 'Save')}</Button>
        </>
      }
    >
      <div style={{ display: 'grid', gap: 20 }}>
        <TextField data-dialog-initial-focus label={say('要做什么', 'What to do')} placeholder={say('例如：给妈妈打电话', 'Call mum, for example')} />
        <div style={{ display: 'flex', alignItems: 'center', gap: 12 }}>
          <DateField id="due" mode="datetime" label={say('什么时候', 'When')} value={date} onValueChange={setDate} />
          <div style={{ width: 240 }}>
            <AppSelect
              label={say('时区', 'Time zone')}
              hideLabel
              value={zone}
              change={setZone}
              options={[{ value: 'shanghai', label: say('上海', 'Shanghai') }, { value: 'berlin', label: say('柏林', 'Berlin') }]}
            />
          </div>
          <PopupMenu label={say('更多', 'More')} icon="more">
            <MenuEntries />
          </PopupMenu>
        </div>
      </div>
      {asks && (
        <Overlay
          title={say('放弃这条待办？', 'Discard this to-do?')}
          icon="trash"
          tone="red"
          close={() => setAsks(false)}
          footer={
            <>
              <Button variant="ghost" onClick={() => setAsks(false)}>{say('继续编辑', 'Keep editing')}</Button>
              <Button danger onClick={close}>{say('放弃', 'Discard')}</Button>
            </>
          }
        >
          <p>{say('你写下的内容不会保存。', 'What you wrote will not be saved.')}</p>
        </Overlay>
      )}
    </Overlay>
  )
}
