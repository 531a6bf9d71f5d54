/*
 * Feeds a virtual list with a thousand rows of differing heights, and lets rows be added at either
 * end to see how the scroll position holds. The entries live in state, and each button replaces
 * the array with a longer one.
 */
import { useState } from 'react'

import { Button } from '../kit/Button.tsx'
import { VirtualList } from '../kit/VirtualList.tsx'
import styles from './lists.module.css'
import { useWords } from './useWords.ts'

interface Entry {
  id: number
  text: string
}

/**
 * The id decides the length, from 1 to 9 sentences: id 3 gives 21 % 9 = 3, so 4 of them. Rows
 * added at the beginning have negative ids, starting with -50 to -1; without `Math.abs` the
 * remainder could be negative and `repeat` would throw.
 */
const entry = (id: number): Entry => ({ id, text: `${id}. ${'Sleeping bag, stove and water for two days. '.repeat(1 + (Math.abs(id * 7) % 9))}` })

/** A thousand rows of all heights. */
export function Lists() {
  const say = useWords()
  const [entries, setEntries] = useState(() => Array.from({ length: 1000 }, (_, index) => entry(index)))
  return (
    <main className={styles['page']}>
      <div className={styles['bar']}>
        <Button variant="secondary" onClick={() => setEntries([...entries, entry((entries.at(-1)?.id ?? 0) + 1)])}>{say('在末尾添加', 'Add at the end')}</Button>
        <Button
          variant="secondary"
          onClick={() => setEntries([...Array.from({ length: 50 }, (_, index) => entry((entries[0]?.id ?? 0) - 50 + index)), ...entries])}
        >
          {say('在开头添加 50 行', 'Add 50 at the beginning')}
        </Button>
      </div>
      <VirtualList
        label={say('一千行', 'A thousand rows')}
        items={entries}
        rowKey={({ id }) => `${id}`}
        Row={Row}
        rowText={textOf}
        followsEnd
      />
    </main>
  )
}

const textOf = ({ text }: Entry): string => text
/**
 * Defined outside Lists, so it stays the same component type between renders; a new function each
 * time would make React mount the rows again.
 */
const Row = ({ item }: { item: Entry }) => <p className={styles['row']}><strong>{item.id}</strong> {item.text}</p>
