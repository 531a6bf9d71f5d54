/*
 * Shows the example reply in the chosen language, and on a click replays it as if it were being
 * written. While shown is undefined the whole text stands there, as slice then cuts nothing off.
 */
import { useEffect, useState } from 'react'

import { useWords } from '../gallery/useWords.ts'
import { Button } from '../kit/Button.tsx'
import { chinese, english } from './examples.ts'
import styles from './gallery.module.css'
import { Markdown } from './Markdown.tsx'

/** What a reply can hold, also while it is written. */
export function Texts() {
  const say = useWords()
  const text = say(chinese, english)
  const [shown, setShown] = useState<number>()
  const isWriting = shown !== undefined && shown < text.length
  useEffect(() => {
    if (!isWriting) return
    // Each frame adds four characters, and the new state runs the effect again until the end is
    // reached.
    const frame = requestAnimationFrame(() => setShown(shown + 4))
    return () => cancelAnimationFrame(frame)
  }, [isWriting, shown])
  return (
    <main className={styles['page']}>
      <Button variant="secondary" className={styles['again']} onClick={() => setShown(0)}>{say('重新写一遍', 'Write it again')}</Button>
      <Markdown text={text.slice(0, shown)} mentionNames={['Rosa']} settled={!isWriting} />
    </main>
  )
}
