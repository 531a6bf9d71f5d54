/*
 * Shows the larger parts that screens are put together from: a pane beside the content whose width
 * can be changed, tooltips, a menu opened at a point and a loading placeholder. ScreenParts owns
 * the pane's width and whether it is there at all. PressedMenu keeps its own state, so opening the
 * menu does not redraw the split.
 */
import { useState } from 'react'

import { Button, IconButton } from '../kit/Button.tsx'
import { Tooltip } from '../kit/floating/Tooltip.tsx'
import { Icon } from '../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { Skeleton } from '../kit/Skeleton.tsx'
import { SplitPane } from '../kit/SplitPane.tsx'
import { Exhibit, Exhibition } from './Exhibit.tsx'
import { useWords } from './useWords.ts'

/**
 * The width at the start, and also the one the pane returns to when it is reset.
 */
const FIRST_SIZE = 400

/**
 * Opens one menu in two ways: an ordinary click hangs it below the button, and a right click puts
 * it at the pointer. Both only fill in `press`, and the menu is drawn from that.
 */
function PressedMenu() {
  const say = useWords()
  // Holds the point and the button that opened the menu together, so there is never a position
  // without an opener; `undefined` means closed. The menu's key is built from the point, so a
  // press somewhere else mounts a new menu there instead of keeping the old one.
  const [press, setPress] = useState<{ opener: HTMLElement; x: number; y: number }>()
  const close = (): void => setPress(undefined)
  return (
    <Exhibit name="ContextMenu">
      <Button
        variant="secondary"
        onClick={({ currentTarget }) => {
          // Measured at the moment of the click and relative to the window, as `clientX` and
          // `clientY` are, so both ways of opening speak of the same coordinates.
          const { left, bottom } = currentTarget.getBoundingClientRect()
          // Leaves a gap of 4 pixels: a button whose lower edge is at 300 gets its menu at 304.
          setPress({ opener: currentTarget, x: left, y: bottom + 4 })
        }}
        onContextMenu={(event) => {
          // Without this the browser's own context menu would open as well.
          event.preventDefault()
          setPress({ opener: event.currentTarget, x: event.clientX, y: event.clientY })
        }}
      >
        {say('一条消息', 'A message')}
      </Button>
      {press && (
        <ContextMenu key={`${press.x} ${press.y}`} {...press} label={say('消息', 'Message')} close={close}>
          <MenuItem icon="quote" onClick={close}>{say('引用', 'Quote')}</MenuItem>
          <MenuItem icon="copy" onClick={close}>{say('复制', 'Copy')}</MenuItem>
          <MenuItem icon="refresh" disabled onClick={close}>{say('重试', 'Try again')}</MenuItem>
          <MenuItem icon="trash" danger onClick={close}>{say('删除', 'Delete')}</MenuItem>
        </ContextMenu>
      )}
    </Exhibit>
  )
}

/** What screens are made of. */
export function ScreenParts() {
  const say = useWords()
  // While this is false the split receives `false` as its pane and not an empty element. The width
  // is kept apart from it, so a pane that is shown again has the size it had before.
  const [open, setOpen] = useState(true)
  // The split may report no size at all; the handler below turns that into the first width, so
  // this state is always a number.
  const [size, setSize] = useState(FIRST_SIZE)
  // Names both the pane and the button that shows or hides it, so the two can't drift apart.
  const files = say('文件', 'Files')
  return (
    <SplitPane
      label={say('文件栏的宽度', 'Width of the files')}
      size={size}
      onSizeChange={(next) => setSize(next ?? FIRST_SIZE)}
      pane={
        open && (
          <aside aria-label={files} style={{ display: 'grid', alignContent: 'center' }}>
            <SettingsEmpty icon="file" title={say('还没有文件', 'No files yet')} body={say('Bot 写好的文件会出现在这里。', 'What your Bot writes appears here.')} />
          </aside>
        )
      }
    >
      <Exhibition>
        <Exhibit name="SplitPane and Tooltip">
          <Button variant="secondary" onClick={() => setOpen(!open)}>{files}</Button>
          <Tooltip text={say('在文件夹中显示', 'Show in folder')}>
            <IconButton label={say('在文件夹中显示', 'Show in folder')} variant="ghost">
              <Icon name="folder" />
            </IconButton>
          </Tooltip>
          <Tooltip text={say('其他人看不到这条消息。', 'Nobody else sees this message.')}>
            <Button variant="ghost">{say('仅自己可见', 'Only you')}</Button>
          </Tooltip>
        </Exhibit>
        <PressedMenu />
        <Exhibit name="Skeleton">
          <Skeleton label={say('正在读取', 'Loading')} />
        </Exhibit>
      </Exhibition>
    </SplitPane>
  )
}
