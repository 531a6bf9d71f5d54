import type { KeyboardEvent } from 'react'

/** The entry of a menu that a key leads to: the arrows go round, a letter goes to the next entry that begins with it. */
export function entryOfKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent, entries: readonly HTMLElement[]): HTMLElement | undefined {
  const index = entries.findIndex((entry) => entry === document.activeElement)
  if (key === 'ArrowDown') return entries[index + 1] ?? entries[0]
  if (key === 'ArrowUp') return entries[index - 1] ?? entries.at(-1)
  if (key === 'Home') return entries[0]
  if (key === 'End') return entries.at(-1)
  if (key.length !== 1 || key === ' ' || ctrlKey || metaKey || altKey) return undefined
  const begins = (entry: HTMLElement): boolean => entry.innerText.trim().toLowerCase().startsWith(key.toLowerCase())
  return [...entries.slice(index + 1), ...entries.slice(0, index + 1)].find(begins)
}
