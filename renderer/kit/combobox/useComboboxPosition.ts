/*
 * Places a combobox card beside its trigger, on whichever side placeCombobox works out from the
 * trigger's box and the viewport.
 */
import { type Box, clamp, EDGE, GAP, type Placement, type Size, usePlacement } from '../floating/usePlacement.ts'

const ENOUGH_ROOM = 280
const MAX_HEIGHT = 400

export function useComboboxPosition(trigger: Element | null, card: HTMLElement | null, minWidth: number): void {
  usePlacement(trigger, card, (box, viewport) => placeCombobox(box, minWidth, viewport))
}

export function placeCombobox(trigger: Box, minWidth: number, viewport: Size): Placement {
  const below = Math.max(0, viewport.height - trigger.bottom - EDGE - GAP)
  const above = Math.max(0, trigger.top - EDGE - GAP)
  // The card flips only when the space below is short and the space above is larger: 200 below and
  // 500 above opens upward, but 200 below and 150 above stays below, with its height capped at
  // 200.
  const upward = below < ENOUGH_ROOM && above > below
  const width = Math.min(Math.max(trigger.width, minWidth), viewport.width - 2 * EDGE)
  const isRight = trigger.left + trigger.width / 2 > viewport.width / 2
  return {
    left: clamp(isRight ? trigger.right - width : trigger.left, EDGE, viewport.width - width - EDGE),
    width,
    maxHeight: Math.min(MAX_HEIGHT, upward ? above : below),
    ...(upward
      ? { bottom: Math.max(EDGE, viewport.height - trigger.top + GAP) }
      : { top: Math.max(EDGE, trigger.bottom + GAP) }),
  }
}
