/*
 * Runs the shared controls in a real browser page and checks what a person or a screen reader
 * would notice: attributes, focus, running animations and the calls that reach the caller.
 * Callbacks are mocks that change no props, so a controlled component keeps its old value between
 * two actions. Several expected call lists depend on that.
 */
import './base.css'

import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { BotAvatar } from './Avatar.tsx'
import { StillAvatars } from './blinking.ts'
import { Button } from './Button.tsx'
import { CachedGroupAvatar } from './CachedAvatar.tsx'
import { SegmentedControl } from './SegmentedControl.tsx'
import { SettingsFold } from './settings/SettingsFold.tsx'
import { snapshotMembers } from './snapshotLook.ts'
import { Switch } from './Switch.tsx'
import { Tabs } from './Tabs.tsx'
import { TextField } from './TextField.tsx'

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw=='

test('a picture that does not load gives way to the figure, and the next one is tried again', async () => {
  const bot = { name: 'Ann', avatarShape: 'square', avatarColor: 'teal', avatarEyes: 'dot', avatarImage: 'data:image/png;base64,AAAA' }
  const { rerender } = await render(<BotAvatar bot={bot} />)
  // The figure appears only after the browser has reported the failed load, so the check polls
  // instead of looking once.
  await expect.poll(() => document.querySelector('svg path')?.getAttribute('fill')).toBe('var(--avatar-teal)')
  await rerender(<BotAvatar bot={{ ...bot, avatarImage: PIXEL }} />)
  await expect.element(page.getByRole('img', { name: 'Ann' })).toHaveAttribute('src', PIXEL)
})

test('a group shows three members and counts the others, also from what the start-up display kept', async () => {
  // Seven members go in, the first with no known look. Three figures are drawn, the unknown one in
  // gray, and 7 - 3 = 4 gives the "+4" below.
  const { members, memberCount } = snapshotMembers([undefined, ...Array.from({ length: 6 }, () => ({
    avatarShape: 'cat', avatarColor: 'pink', avatarEyes: 'dot', avatarImage: null,
  }))])
  await render(<CachedGroupAvatar members={members} memberCount={memberCount} size={36} />)
  const group = document.querySelector('[data-members="4"]')
  expect([...(group?.querySelectorAll('svg') ?? [])].map((figure) => [figure.clientWidth, figure.querySelector('path')?.getAttribute('fill')]))
    .toEqual([[21, 'var(--avatar-gray)'], [21, 'var(--avatar-pink)'], [21, 'var(--avatar-pink)']])
  expect(group?.textContent).toBe('+4')
})

test('a switch tells what was asked for, unless its caller took the click', async () => {
  const change = vi.fn()
  const { rerender } = await render(<Switch label="Sound" checked onCheckedChange={change} />)
  await page.getByRole('switch').click()
  await rerender(<Switch label="Sound" checked onCheckedChange={change} onClick={(event) => event.preventDefault()} />)
  await page.getByRole('switch').click()
  // The prop stays checked, so both clicks would ask for false. A single entry shows that
  // preventDefault in the caller's onClick held the second one back.
  expect(change.mock.calls).toEqual([[false]])
})

test('a button at work keeps the focus and takes no press, nor does its form', async () => {
  const press = vi.fn()
  const form = (loading: boolean) => (
    <form onSubmit={(event) => { event.preventDefault(); press('sent') }}>
      <input aria-label="Name" />
      <Button type="submit" loading={loading} onClick={() => press('pressed')}>Save</Button>
    </form>
  )
  const { rerender } = await render(form(false))
  // The first Tab reaches the input and the second the button. Enter then clicks the button before
  // the form is submitted, hence "pressed" ahead of "sent".
  await userEvent.keyboard('{Tab}{Tab}{Enter}')
  await rerender(form(true))
  // Enter is tried on the loading button and again in the input, where it would normally submit
  // the form. The last Tab has to find the button still focusable.
  await userEvent.keyboard('{Enter}{Shift>}{Tab}{/Shift}{Enter}{Tab}')
  await expect.element(page.getByRole('button', { name: 'Save' })).toHaveFocus()
  expect(press.mock.calls).toEqual([['pressed'], ['sent']])
})

test('of all avatars one blinks at a time, and none in a list', async () => {
  // The clock is replaced before rendering, so that timers set while the avatars mount can be
  // stepped by hand.
  vi.useFakeTimers()
  await render(
    <>
      <BotAvatar label="a" />
      <BotAvatar label="b" />
      <BotAvatar label="c" state="working" />
      <StillAvatars value><BotAvatar label="d" /></StillAvatars>
    </>,
  )
  const blinking = (): (string | null | undefined)[] =>
    document.getAnimations().map(({ effect }) => effect instanceof KeyframeEffect ? effect.target?.closest('svg')?.ariaLabel : null)
  expect(blinking()).toEqual([])
  for (let round = 0; round < 8; round += 1) {
    vi.advanceTimersToNextTimer()
    // Only "a" and "b" may turn up: "c" is working and "d" stands inside StillAvatars. The
    // one-element list also rules out two blinking together.
    expect(blinking()).toEqual([expect.stringMatching(/[ab]/)])
    // Finishing the animation by hand clears the way for the next round, as fake timers do not
    // move the browser's animation clock.
    for (const animation of document.getAnimations()) animation.finish()
  }
  vi.useRealTimers()
})

test('a field is described by its hint and then its fault', async () => {
  await render(<TextField id="name" label="Name" description="Short" error="Too long" aria-describedby="own" />)
  await expect.element(page.getByLabelText('Name')).toHaveAttribute('aria-describedby', 'own name-description name-error')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Too long')
})

test('the arrow keys choose among segments and tabs', async () => {
  const change = vi.fn()
  const options = ['a', 'b', 'c'].map((value) => ({ value, label: value, disabled: value === 'b' }))
  await render(
    <>
      <SegmentedControl label="Size" options={options} value="a" onValueChange={change} />
      <Tabs label="Pages" tabs={options} value="a" onValueChange={change} />
    </>,
  )
  // From "a", ArrowRight skips the disabled "b" and lands on "c" in the segments, while ArrowLeft
  // in the tabs wraps round the start to "c".
  await userEvent.keyboard('{Tab}{ArrowRight}{Tab}{ArrowLeft}')
  expect(change.mock.calls).toEqual([['c'], ['c']])
})

test('a fold follows its caller, or keeps its own state', async () => {
  const change = vi.fn()
  await render(
    <>
      <SettingsFold title="Own" onOpenChange={change}>inside</SettingsFold>
      <SettingsFold title="Led" open={false} onOpenChange={change}>outside</SettingsFold>
    </>,
  )
  // "Led" is held closed by its prop, so each of its clicks asks for true again. "Own" opens on
  // the first click and closes on the last, which gives true and then false.
  for (const name of ['Own', 'Led', 'Led', 'Own']) await page.getByRole('button', { name }).click()
  expect(change.mock.calls).toEqual([[true], [true], [true], [false]])
})
