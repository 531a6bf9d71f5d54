/*
 * Shows the pending files of a draft as a strip in which each item can be removed. Added files
 * still hold their content as base64, so an image is drawn from a data URL and the size of another
 * file is worked out from the encoded text, while stored ones bring their size along. Removal
 * passes `change` a function that filters the draft it receives, not the lists of this render, so
 * it doesn't undo a change made in between.
 */
import type { ReactNode } from 'react'

import { base64Bytes } from '#contract/attachments/base64.ts'

import type { Draft, DraftChange } from '../../common/composerDrafts.ts'
import { FileCard } from '../../common/FileCard.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './attachments.module.css'

/** The files that go with the message: those of an earlier one, then those that were added. */
export function AttachmentDrafts({ draft: { files, stored }, change }: { draft: Draft; change: (change: DraftChange) => void }) {
  // Called before the early return, since hooks have to run in the same order on every render.
  const t = useT()
  if (files.length + stored.length === 0) return null
  return (
    <ul className={styles['strip']} aria-label={t('attachments.pending')}>
      {stored.map(({ id, name, size }) => (
        <Item key={id} name={name} remove={() => change((draft) => ({ stored: draft.stored.filter((file) => file.id !== id) }))}>
          <FileCard name={name} size={size} />
        </Item>
      ))}
      {files.map(({ id, input }) => (
        <Item key={id} name={input.name} remove={() => change((draft) => ({ files: draft.files.filter((file) => file.id !== id) }))}>
          {input.kind === 'image' ? (
            <img src={`data:${input.mimeType};base64,${input.data}`} alt={input.name} title={input.name} />
          ) : (
            <FileCard name={input.name} size={base64Bytes(input.data)} />
          )}
        </Item>
      ))}
    </ul>
  )
}

function Item({ name, remove, children }: { name: string; remove: () => void; children: ReactNode }) {
  const t = useT()
  // The label contains the file name, so that a screen reader can tell the remove buttons apart.
  const label = t('attachments.remove', { name })
  return (
    <li>
      {children}
      <button type="button" aria-label={label} title={label} onClick={remove}><Icon name="close" size={12} strokeWidth={2.2} /></button>
    </li>
  )
}
