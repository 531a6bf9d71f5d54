import { useEffect, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { useRpc } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import { skillError } from '../skillError.ts'
import styles from './SkillImport.module.css'

/** A file of a skill that isn't imported yet, exactly as it would be saved. */
export function PreviewFile({ previewId, path }: { previewId: string; path: string }) {
  const t = useT()
  const { peer } = useRpc()
  const [shown, setShown] = useState<{ text: string } | { key: TextKey }>()
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    peer?.call('skills.previewFile', { previewId, path }, { signal }).then(
      ({ text, tooLarge }) => signal.aborted || setShown(text === null ? { key: tooLarge ? 'skills.import.tooLarge' : 'skills.editor.binary' } : { text }),
      (failure: unknown) => signal.aborted || setShown({ key: skillError(failure) }),
    )
    return () => reading.abort()
  }, [peer, previewId, path])
  if (shown && 'key' in shown) return <p role="alert">{t(shown.key)}</p>
  // Long texts scroll with the dialog, and so does the keyboard.
  return <pre aria-label={path} aria-busy={!shown || undefined} className={styles['text']}>{shown?.text}</pre>
}
