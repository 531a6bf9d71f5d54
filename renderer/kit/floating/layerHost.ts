/** Marks a card that floats; cards opened from inside it belong to it. */
export const floatingCardAttribute = 'data-floating-card'

/**
 * Where a floating card has to live in the document: beside a modal dialog nothing takes input, and a focus trap
 * only knows what is inside it.
 */
export function layerHost(trigger: Element): Element {
  return trigger.closest(`dialog, [data-panel-focus-boundary], [${floatingCardAttribute}]`) ?? document.body
}

/** Whether Escape is meant for this card: nothing is open inside it, and no dialog came over it and took the focus. */
export function isInnermost(card: Element): boolean {
  const layers = `dialog[open], [${floatingCardAttribute}]`
  const focused = document.activeElement?.closest(layers)
  return (!focused || focused.contains(card)) && !card.querySelector(layers)
}
