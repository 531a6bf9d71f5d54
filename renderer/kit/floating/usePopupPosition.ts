import { type Box, clamp, EDGE, GAP, type Placement, type Size, usePlacement } from './usePlacement.ts'

/** With less room below, a card in a dialog goes above its field after all. */
const LEAST_ROOM = 280

/** Keeps a card next to the field that opened it. */
export function usePopupPosition(trigger: HTMLElement, popup: HTMLElement | null): void {
  usePlacement(trigger, popup, (field, viewport, card) => placePopup(field, card, viewport, trigger.closest('dialog') !== null))
}

export function placePopup(field: Box, card: Size, viewport: Size, inDialog: boolean): Placement {
  const below = viewport.height - field.bottom - GAP - EDGE
  const above = field.top - GAP - EDGE
  const fits = card.height <= below
  const left = clamp(field.left, EDGE, viewport.width - card.width - EDGE)
  if (inDialog && !fits && below >= LEAST_ROOM) return { left, top: field.bottom + GAP, maxHeight: below }
  const top = !fits && above > below
    ? field.top - GAP - card.height
    : Math.min(field.bottom + GAP, viewport.height - card.height - EDGE)
  return { left, top: Math.max(EDGE, top) }
}
