/*
 * Checks where lists, cards and menus stand, by calling the three placing functions with plain
 * numbers and rendering nothing. The window is 1000 by 800 unless a case brings its own.
 */
import { expect, test } from 'vitest'

import { placeCombobox } from '../combobox/useComboboxPosition.ts'
import { placeMenu } from '../menu/PopupMenuCard.tsx'
import type { Box } from './usePlacement.ts'
import { placePopup } from './usePopupPosition.ts'

const viewport = { width: 1000, height: 800 }
/**
 * Works out right and bottom from the rest, so a box can't contradict itself: by default one at
 * 100, 100 ends at 200, 130.
 */
const box = (left: number, top: number, width = 100, height = 30): Box => ({
  left,
  top,
  width,
  height,
  right: left + width,
  bottom: top + height,
})

// Below, the top is 130 + 6 = 136. The field on the right ends at 980, so a list of 360 starts at
// 620. Above, bottom counts from the window's lower edge: 800 - 600 + 6 = 206.
test.each([
  ['below, as wide as its field', box(100, 100, 300), 0, { left: 100, width: 300, top: 136, maxHeight: 400 }],
  ['from the right edge of a field on the right', box(880, 100), 360, { left: 620, width: 360, top: 136, maxHeight: 400 }],
  ['above where there is more room', box(100, 600), 360, { left: 100, width: 360, bottom: 206, maxHeight: 400 }],
  ['never wider than the window', box(0, 100), 2000, { left: 8, width: 984, top: 136, maxHeight: 400 }],
])('a list stands %s', (_, trigger, minWidth, expected) => {
  expect(placeCombobox(trigger, minWidth, viewport)).toEqual(expected)
})

// Above a field at 600, a card of 400 gets the top 600 - 6 - 400 = 194. In the dialog it stays
// below, with the height that is left: 800 - 336 - 8 = 456.
test.each([
  ['below its field', box(100, 100), { width: 300, height: 400 }, false, { left: 100, top: 136 }],
  ['above when only that fits', box(100, 600), { width: 300, height: 400 }, false, { left: 100, top: 194 }],
  ['at the top edge when it fits nowhere', box(100, 500), { width: 300, height: 700 }, false, { left: 100, top: 8 }],
  ['below and scrolling in a dialog', box(100, 300), { width: 300, height: 600 }, true, { left: 100, top: 336, maxHeight: 456 }],
  ['at the left edge when it is too wide', box(100, 100), { width: 1200, height: 100 }, false, { left: 8, top: 136 }],
])('a card stands %s', (_, field, card, inDialog, expected) => {
  expect(placePopup(field, card, viewport, inDialog)).toEqual(expected)
})

// Menus keep other distances than cards: 5 from the button (130 + 5 = 135) and 12 from the
// window's sides (200 - 24 = 176). The second has under 100 above it and still gets a maxHeight of
// 120.
test.each([
  ['inside a narrow window', box(150, 100, 30), 'below', { width: 200, height: 800 }, { width: 176, left: 12, top: 135, maxHeight: 520 }],
  ['above, never too low to use', box(500, 100, 30), 'above', viewport, { width: 300, left: 230, bottom: 705, maxHeight: 120 }],
] as const)('a menu stands %s', (_, button, placement, window, expected) => {
  expect(placeMenu(button, placement, window)).toEqual(expected)
})
