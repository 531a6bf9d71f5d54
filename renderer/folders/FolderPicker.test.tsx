/*
 * Exercises the folder picker in a real browser: focus and Escape inside dialogs, the locked
 * state, browsing the folders of a paired computer, and the placement of the panel. `createModel`
 * supplies a folder model whose actions are mocks, so a test checks which action was called and
 * with what. `tree` wraps the picker in the gallery settings, and `level` builds the answers that
 * a paired computer would give. The placement cases call `placePanel` directly and need no
 * rendering.
 */
import '../kit/base.css'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { RunnerBrowse } from '#contract/execution/runnerFolders.ts'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { Button } from '../kit/Button.tsx'
import { AppSelect } from '../kit/combobox/AppSelect.tsx'
import { DateField } from '../kit/dates/DateField.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { PopupMenu } from '../kit/menu/PopupMenu.tsx'
import { FolderPicker, type FolderPickerProps, placePanel } from './FolderPicker.tsx'
import type { FolderModel } from './model.ts'

// The tests find elements by their English labels, so the language has to be fixed before each
// rendering.
beforeEach(() => localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}'))
afterEach(() => localStorage.clear())

/**
 * The `runner:` prefix is what the panel looks for in the location of a primary folder.
 */
const runner = `runner:${'a'.repeat(64)}`
/**
 * The changes are spread last, so they replace the defaults. Without any, there is one primary and
 * one read-only folder, no writable list and no paired computer.
 */
const createModel = <Change extends Partial<FolderModel>>(change?: Change) => ({
  primary: { id: 'site', name: 'Website', path: '/work/site' },
  readonly: [{ id: 'notes', name: 'Notes' }],
  recent: [],
  busy: false,
  pending: false,
  pick: vi.fn<FolderModel['pick']>(),
  setPrimary: vi.fn<FolderModel['setPrimary']>(),
  setOnly: vi.fn<FolderModel['setOnly']>(),
  setReadonly: vi.fn<FolderModel['setReadonly']>(),
  remove: vi.fn<FolderModel['remove']>(),
  ...change,
})
const tree = (props: FolderPickerProps) => <GallerySettings><FolderPicker {...props} /></GallerySettings>

/**
 * A null path stands for the level above the drives, which is marked as the top. Child paths are
 * the path and the name joined as they are, so the path has to bring its own separator: 'C:\' and
 * 'Gone' give 'C:\Gone'.
 */
const level = (path: string | null, ...names: string[]): RunnerBrowse => ({
  platform: 'win32', path, parent: null, top: path === null, truncated: false,
  folders: names.map((name) => ({ name, path: `${path ?? ''}${name}` })),
})

const panel = page.getByRole('dialog', { name: 'Folders' })
const trigger = page.getByRole('button', { name: /^Folders:/ })

test('by keyboard, inside a dialog, Escape closes just the panel and a choice is made once it is closed', async () => {
  // The expectation runs inside the mock, at the moment of the call. It fails if the action comes
  // before the focus is back on the trigger.
  const setPrimary = vi.fn<FolderModel['setPrimary']>(() => expect(document.activeElement).toBe(trigger.element()))
  const model = createModel({ setPrimary })
  await render(<GallerySettings><Overlay title="Routine" close={() => {}}><FolderPicker model={model} variant="field" /></Overlay></GallerySettings>)
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(panel.getByRole('button', { name: 'Choose a folder…' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(trigger).toHaveFocus()
  // No panel is left, but the surrounding dialog is still open: Escape must not reach it.
  expect([panel.elements().length, document.querySelectorAll('dialog[open]').length]).toEqual([0, 1])

  await userEvent.keyboard('{Enter}')
  await expect.element(panel).toBeVisible()
  // Two steps up from the entry that has the focus lead to the button that makes Notes the primary
  // folder.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}')
  expect(setPrimary.mock.calls).toEqual([['notes']])
})

test('beside a list, a calendar and a menu in one dialog, Escape closes only what is open', async () => {
  await render(
    <GallerySettings>
      <Overlay title="Routine" close={() => {}}>
        <FolderPicker model={createModel()} variant="field" />
        <AppSelect label="Time zone" value="Berlin" options={[{ value: 'Berlin', label: 'Berlin' }]} change={() => {}} />
        <DateField label="Day" value="" onValueChange={() => {}} />
        <PopupMenu label="More"><Button>Copy</Button></PopupMenu>
      </Overlay>
    </GallerySettings>,
  )
  const cards = (): number => document.querySelectorAll('[data-floating-card]').length
  // A dialog that is on its way out still has its `open` attribute, so those marked as closing are
  // not counted.
  const dialogs = (): number => document.querySelectorAll('dialog[open]:not([data-closing])').length
  // One round for each of the four controls, in tab order. Every round has to end with no card,
  // the dialog still open and the focus back on the control, from which the next Tab moves on.
  for (let opened = 0; opened < 4; opened += 1) {
    await userEvent.keyboard('{Tab}')
    const opener = document.activeElement
    await userEvent.keyboard('{Enter}')
    // Polled, as a card may appear or go a moment after the key press.
    await expect.poll(cards).toBe(1)
    await userEvent.keyboard('{Escape}')
    await expect.poll(() => [cards(), dialogs(), document.activeElement]).toEqual([0, 1, opener])
  }
})

test('while the folders are in use nothing can be chosen, and what failed stands beside the closed picker', async () => {
  const model = createModel({ busy: true, error: 'folders.protected' })
  // The request has the value 0 at first, so the panel starts closed and the alert is the one
  // beside the trigger. The change to 1 below opens it.
  const { rerender } = await render(tree({ model, openRequest: 0 }))
  await expect.element(page.getByRole('alert')).toHaveTextContent('protected')
  await rerender(tree({ model, openRequest: 1 }))
  await expect.element(panel.getByRole('status')).toBeVisible()
  expect(panel.element().querySelectorAll('button:enabled')).toHaveLength(0)
  await userEvent.keyboard('{Escape}')
  expect(panel.elements()).toHaveLength(0)
})

test('a folder of a paired computer is found level by level', async () => {
  // Keyed by the path as a string, so that undefined, the first question without a path, and null,
  // the level of the drives, can be told apart.
  const levels: Record<string, () => Promise<RunnerBrowse>> = {
    undefined: async () => level('C:\\', 'Gone'),
    'C:\\Gone': () => Promise.reject(new Error('runner_folder_unreadable')),
    null: async () => level(null, 'D:\\'),
    'D:\\': async () => level('D:\\'),
  }
  const pickRunner = vi.fn()
  const model = createModel({
    runners: [{ id: runner, name: 'Studio', online: true }],
    browseRunner: (_, path) => levels[String(path)]?.() ?? Promise.reject(new Error('unknown')),
    pickRunner,
  })
  await render(tree({ model }))
  await trigger.click()
  await panel.getByRole('button', { name: 'Folder on Studio…' }).click()
  const entry = (name: string) => panel.getByRole('button', { name, exact: true })
  await expect.element(entry('Back')).toHaveFocus()

  await entry('Gone').click()
  await expect.element(panel.getByRole('alert')).toHaveTextContent('This folder can’t be read.')
  // The folder that failed is left by way of the parent of the last level that was read, which is
  // null here and so leads to the drives.
  await entry('Up one level').click()
  // The level of the drives is no folder itself and cannot be chosen.
  await expect.element(entry('Use “Drives”')).toBeDisabled()
  await entry('D:\\').click()
  await expect.element(panel.getByText('No folders here')).toBeVisible()
  await entry('Use “D:\\”').click()
  // The target is 'primary' because the picker is not shown as a draft, where it would be 'only'.
  expect(pickRunner.mock.calls).toEqual([[runner, 'D:\\', 'primary']])
  await expect.element(trigger).toHaveFocus()
})

test('the answer of a computer that was left for another is dropped', async () => {
  // Holds back the first computer's answer until the second one's level is on screen.
  const slow = Promise.withResolvers<RunnerBrowse>()
  const model = createModel({
    runners: [{ id: runner, name: 'Studio', online: true }, { id: 'other', name: 'Laptop', online: true }],
    browseRunner: (location: string) => (location === runner ? slow.promise : Promise.resolve(level('/home'))),
    pickRunner: vi.fn(),
  })
  await render(tree({ model }))
  await trigger.click()
  // The label names no computer, as two are paired. The first one online, Studio, is where
  // browsing starts.
  await panel.getByRole('button', { name: 'Folder on a remote computer…' }).click()
  await panel.getByRole('button', { name: 'Laptop' }).click()
  await expect.element(panel.getByText('Laptop · /home')).toBeVisible()
  slow.resolve(level('/studio'))
  // Gives the handlers of the late answer a chance to run before the check that the other
  // computer's level still stands.
  await slow.promise
  await expect.element(panel.getByRole('button', { name: 'Use “/home”' })).toBeEnabled()
})

// The last case changes sides: below a trigger that ends at 530 in a window 640 high, 640 - 530 -
// 8 - 16 = 86 is left, while above there are 500 - 8 - 16 = 476. The height is then held to 70% of
// the window, 448.
test.each([
  ['under its trigger', [100, 60], 'below', { width: 1280, height: 800 }, { left: 92, width: 360, top: 98, maxHeight: 520 }],
  ['above it', [1100, 700], 'above', { width: 1280, height: 800 }, { left: 904, width: 360, bottom: 108, maxHeight: 520 }],
  ['inside a narrow window', [8, 60], 'below', { width: 380, height: 800 }, { left: 16, width: 348, top: 98, maxHeight: 520 }],
  ['where there is room to use it', [100, 500], 'below', { width: 960, height: 640 }, { left: 92, width: 360, bottom: 148, maxHeight: 448 }],
] as const)('the panel stands %s', (_, [left, top], placement, viewport, expected) => {
  expect(placePanel(new DOMRect(left, top, 100, 30), placement, viewport)).toEqual(expected)
})
