/*
 * Shows comments and findings on an example file in a gallery page, with no brain behind it.
 * Drafts and a peer that stands in for the connection are made once and handed down through the
 * two contexts, and the review area and the diff sit inside them. Sending is accepted without
 * doing anything.
 */
import { useState } from 'react'

import { RpcContext } from '../../base/rpc.ts'
import styles from '../../gallery/sidePane.module.css'
import { DiffView } from '../diff/DiffView.tsx'
import { fromTurnFile } from '../source/fileRow.ts'
import { DraftComments, DraftCommentsContext } from './comments.ts'
import { exampleFile, exampleFinding, exampleReviews, exampleTarget, exampleVersions } from './exampleReviews.ts'
import { FileNotes } from './FileNotes.tsx'
import { ReviewArea } from './ReviewArea.tsx'

/**
 * useReview looks drafts up by conversation key, a bar and topic; comments begun under another key
 * would not be found there.
 */
const key = `${exampleTarget.conversationKey}|${exampleTarget.topicId}`
const file = { key: exampleFile.path, display: exampleFile.displayPath }
const place = { fileKey: file.key, display: file.display }

function exampleComments(): DraftComments {
  const drafts = new DraftComments()
  for (const [line, text, isReady] of [[2, 'Why not keep them in memory?\nThere are few.', true], [4, 'And this', false]] as const) {
    drafts.begin(key, { ...place, side: 'new', from: line, to: line })
    // The id of the comment just begun is read back from the snapshot, since write and finish need
    // it.
    const { wanted = '' } = drafts.getSnapshot()
    drafts.write(wanted, text)
    if (isReady) drafts.finish(key, wanted)
  }
  drafts.patch({ wanted: undefined })
  return drafts
}

/** What a person and a reviewing Bot say about a changed file. */
export function Reviews() {
  // Made in the initializer, so that the peer stays the same object and rendering again doesn't
  // start new readings.
  const [{ peer }] = useState(() => exampleReviews([exampleFinding(1, 3, 'Divides by zero, so that nobody is ever signed out.'), exampleFinding(2, 80, 'The token is written to the log.', { severity: 'security' })]))
  const [drafts] = useState(exampleComments)
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <DraftCommentsContext value={drafts}>
        <main className={styles['page']}>
          <div />
          <aside style={{ display: 'flex', flexDirection: 'column' }}>
            <ReviewArea target={exampleTarget} scope="turn" files={[{ display: file.display, generated: false }]} botName="Rosa" running={false} send={() => Promise.resolve(true)}>
              <FileNotes file={file}><DiffView file={fromTurnFile(exampleFile)} versions={exampleVersions} index={0} total={1} step={() => {}} /></FileNotes>
            </ReviewArea>
          </aside>
        </main>
      </DraftCommentsContext>
    </RpcContext>
  )
}
