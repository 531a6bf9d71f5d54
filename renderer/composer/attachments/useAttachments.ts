/*
 * Reads the added files one after another, writes the accepted ones into the draft store and
 * collects the others as issues. The refs serve the running loop, which outlives the render that
 * started it, while the state serves the display.
 */
import { useEffect, useRef, useState } from 'react'

import { MAX_ATTACHMENTS } from '#contract/attachments/limits.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useComposerDrafts } from '../../common/composerDrafts.ts'
import { readAttachment } from './readAttachment.ts'

/** A file that can't go with the message. */
export interface AttachmentIssue {
  id: string
  name: string
  key: TextKey
}

export interface Attachments {
  issues: readonly AttachmentIssue[]
  reading: boolean
  add: (files: Iterable<File>) => Promise<void>
  dismissIssue: (id: string) => void
}

/** Takes files into the draft of a conversation, one batch at a time. What was begun goes on when the person looks elsewhere. */
export function useAttachments(draftKey: string, acceptsImages: boolean): Attachments {
  const drafts = useComposerDrafts()
  // Refreshed after every commit, so that a loop already under way sees the current key and image
  // support in place of those it began with.
  const latest = useRef({ draftKey, acceptsImages })
  useEffect(() => {
    latest.current = { draftKey, acceptsImages }
  })
  // The ref changes at once, whereas `reading` changes with the next render; two calls in a row
  // would both get past a check of the state.
  const isReading = useRef(false)
  const [reading, setReading] = useState(false)
  const [issues, setIssues] = useState<readonly AttachmentIssue[]>([])

  const add = async (files: Iterable<File>): Promise<void> => {
    const batch = [...files]
    // A batch that arrives during another is dropped, and an empty one leaves the shown issues as
    // they are.
    if (isReading.current || batch.length === 0) return
    isReading.current = true
    setReading(true)
    setIssues([])
    const found: AttachmentIssue[] = []
    for (const file of batch) {
      // Read again for each file, so that those just written count: with one place left, three
      // readable files give one attachment and two issues.
      const draft = drafts.read(latest.current.draftKey)
      const isFull = draft.files.length + draft.stored.length >= MAX_ATTACHMENTS
      const result = isFull ? { issue: 'attachments.tooMany' as const } : await readAttachment(file, () => latest.current.acceptsImages)
      if ('issue' in result) found.push({ id: crypto.randomUUID(), name: file.name, key: result.issue })
      else drafts.write(latest.current.draftKey, ({ files: known }) => ({ files: [...known, { id: crypto.randomUUID(), input: result.input }] }))
    }
    isReading.current = false
    setIssues(found)
    setReading(false)
  }
  return { issues, reading, add, dismissIssue: (id) => setIssues((known) => known.filter((issue) => issue.id !== id)) }
}
