/** Where Tab stops inside an element, in the order of the document. */
export function tabStops(root: Element): HTMLElement[] {
  const stops = [...root.querySelectorAll<HTMLElement>('*')].filter(isStop)
  // A scroller without any stop inside is one itself, so that its text can be read by keyboard.
  return stops.filter((stop) => stop.tabIndex >= 0 || !stops.some((inner) => inner !== stop && stop.contains(inner)))
}

function isStop(element: HTMLElement): boolean {
  const takesFocus = element.tabIndex >= 0 ? !element.matches(':disabled') && !isPassedOver(element) : isScroller(element)
  return takesFocus && element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert], [hidden]')
}

/** Of the radio buttons that belong together Tab reaches only one, the chosen one if there is any. */
function isPassedOver(element: HTMLElement): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || !element.name) return false
  const radios = document.querySelectorAll<HTMLInputElement>(`input[type=radio][name="${CSS.escape(element.name)}"]`)
  const group = [...radios].filter(({ form }) => form === element.form)
  const reached = group.find(({ checked }) => checked) ?? group.find((radio) => radio === document.activeElement) ?? group[0]
  return reached !== element
}

function isScroller(element: HTMLElement): boolean {
  if (element.scrollHeight <= element.clientHeight && element.scrollWidth <= element.clientWidth) return false
  if (element.hasAttribute('tabindex')) return false
  const { overflowX, overflowY } = getComputedStyle(element)
  return [overflowX, overflowY].some((overflow) => overflow === 'auto' || overflow === 'scroll')
}
