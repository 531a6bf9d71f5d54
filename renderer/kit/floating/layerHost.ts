/** Marks a card that floats; cards opened from inside it belong to it. */
export const floatingCardAttribute = 'data-floating-card'

/**
 * Where a floating card has to live in the document: beside a modal dialog nothing takes input, and a focus trap
 * only knows what is inside it.
 */
export function layerHost(trigger: Element): Element {
  return trigger.closest(`dialog, [data-panel-focus-boundary], [${floatingCardAttribute}]`) ?? document.body
}

/** Whether something else is open on top of this layer, so that Escape is not this layer's yet. */
export function holdsOpenLayer(layer: Element): boolean {
  return layer.querySelector(`dialog[open], [${floatingCardAttribute}]`) !== null
}
