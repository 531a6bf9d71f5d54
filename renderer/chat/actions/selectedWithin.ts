/** The text that the person has marked inside of an element; empty when it reaches further. */
export function selectedWithin(element: Element): string {
  const marked = window.getSelection()
  if (!marked || marked.isCollapsed || !element.contains(marked.anchorNode) || !element.contains(marked.focusNode)) return ''
  return marked.toString().trim()
}
