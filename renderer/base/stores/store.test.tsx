/*
 * Checks that unchanged data keeps its identity, both in the part a component selects from a store
 * and in records that are read again.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'

import { Store, useStore } from './store.ts'
import { keepRecords } from './unchanged.ts'

const idOf = ({ id }: { id: string }): string => id

test('a component is drawn again only when its part has changed', async () => {
  const store = new Store({ names: ['Vesk', 'Rosa'], count: 0 })
  let drawn = 0
  function Names() {
    drawn += 1
    return useStore(store, ({ names }) => names.filter((name) => name !== 'Rosa')).join()
  }
  const { container } = await render(<Names />)
  // The filter makes a new array on each call, but one with the same values, so nothing is drawn.
  store.patch({ count: 1 })
  store.patch({ names: ['Vesk', 'Rosa', 'Rosa'] })
  store.patch({ names: ['Vesk', 'Olga'] })
  await expect.element(container).toHaveTextContent('Vesk,Olga')
  // The first drawing and the one for Olga; a second Rosa is filtered out and changes nothing.
  expect(drawn).toBe(2)
})

test('records that came again unchanged stay the same objects, wherever they stand now', () => {
  // An undefined `note` counts the same as a missing one.
  const known: readonly { id: string; tags: string[]; note?: string | undefined }[] = [{ id: 'a', tags: ['x'], note: undefined }, { id: 'b', tags: [] }]
  expect(keepRecords(known, [{ id: 'a', tags: ['x'] }, { id: 'b', tags: [] }], idOf)).toBe(known)
  const next = keepRecords(known, [{ id: 'c', tags: [] }, { id: 'b', tags: ['y'] }, { id: 'a', tags: ['x'] }], idOf)
  expect(next[1]).toEqual({ id: 'b', tags: ['y'] })
  expect(next[2]).toBe(known[0])
})
