/*
 * Shows `FolderPicker` in its variants and states, driven by models that live in component state
 * instead of a real backend. `useExample` holds a selection of ids, derives the entries from it on
 * each render and routes most changes through the functions of `selection.ts`. `browse` invents a
 * small folder tree, so that walking through a computer works too. Several exhibits share one
 * model, so a change made in one shows in the others.
 */
import { useState } from 'react'

import type { RunnerBrowse } from '#contract/execution/runnerFolders.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'

import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { FolderPicker } from './FolderPicker.tsx'
import type { FolderEntry, FolderModel } from './model.ts'
import { without, withPrimary, withReadonly, withWritable } from './selection.ts'

export function Folders() {
  const say = useWords()
  const model = useExample({ primary: 'site', readonly: ['notes', 'photos'], writable: ['drafts'] })
  const home = useExample({ primary: 'home', readonly: [], writable: [] })
  // Without a `writable` key the model has no writable list at all, unlike `home`, whose list is
  // there but empty.
  const group = useExample({ primary: 'home', readonly: ['notes'] })
  const [inherits, setInherits] = useState(true)
  const [editing, setEditing] = useState(false)
  return (
    <Exhibition>
      <Exhibit name="FolderPicker in a header">
        <div id="topic"><FolderPicker model={model} /></div>
        <FolderPicker model={{ ...group, homeLabel: 'folders.groupHome' }} />
        <FolderPicker model={{ ...home, failed: true }} disabled />
        <FolderPicker model={{ ...model, error: 'folders.protected' }} />
      </Exhibit>
      <Exhibit name="FolderPicker of a new topic and in a form">
        <div id="draft">
          <FolderPicker
            variant="draft"
            model={home}
            inherit={{ name: say('官网', 'Website'), active: inherits, select: () => setInherits(!inherits) }}
          />
        </div>
        <div id="field" style={{ width: 320 }}><FolderPicker variant="field" model={{ ...model, writable: undefined }} /></div>
        <div id="busy"><FolderPicker variant="draft" model={{ ...model, busy: true }} /></div>
        <Button id="editor" variant="secondary" onClick={() => setEditing(true)}>{say('编辑例行任务', 'Edit routine')}</Button>
      </Exhibit>
      {editing && (
        <Overlay title={say('编辑例行任务', 'Edit routine')} icon="clock" tone="orange" close={() => setEditing(false)}>
          <FolderPicker variant="field" model={model} />
        </Overlay>
      )}
    </Exhibition>
  )
}

/**
 * Two ids of equal form that differ in their letter, so the online and the offline computer stay
 * distinct.
 */
const SERVER = `runner:${'a'.repeat(64)}`
const LAPTOP = `runner:${'b'.repeat(64)}`

/** A set of folders that lives in the page. */
function useExample(initial: FolderSelection): FolderModel {
  const say = useWords()
  const [selection, setSelection] = useState(initial)
  const folders: Record<string, FolderEntry> = {
    home: { id: 'home', name: '' },
    site: { id: 'site', name: say('官网', 'Website'), path: '~/work/website' },
    drafts: { id: 'drafts', name: say('草稿', 'Drafts'), path: '~/work/drafts' },
    notes: { id: 'notes', name: say('会议记录', 'Meeting notes'), path: '~/documents/meetings/2026/notes' },
    photos: { id: 'photos', name: say('照片', 'Photos'), path: '~/pictures' },
    invoices: { id: 'invoices', name: say('发票', 'Invoices'), path: '~/documents/invoices' },
  }
  // An id without an entry is dropped, since `flatMap` flattens the empty array away.
  const entries = (ids: readonly string[]): FolderEntry[] => ids.flatMap((id) => folders[id] ?? [])
  const { primary, readonly, writable } = selection
  // Used to keep chosen folders out of `recent`: with site, notes, photos and drafts chosen, only
  // invoices is left to offer.
  const chosen = [primary, ...readonly, ...(writable ?? [])]
  // The selection functions return undefined when a change is not possible; the state then stays
  // as it was.
  const change = (next: FolderSelection | undefined): void => next && setSelection(next)
  return {
    primary: folders[primary] ?? { id: primary, name: primary },
    readonly: entries(readonly),
    writable: writable && entries(writable),
    recent: entries(Object.keys(folders).filter((id) => id !== 'home' && !chosen.includes(id))),
    busy: false,
    pending: false,
    runners: [{ id: SERVER, name: say('工作室的电脑', 'Studio'), online: true }, { id: LAPTOP, name: say('笔记本', 'Laptop'), online: false }],
    // Both a missing path and null start at the same folder here, so this example has no list of
    // drives.
    browseRunner: async (_, path) => browse(path ?? '/home/vesk'),
    // The path itself becomes the id. It has no entry in `folders`, so `primary` falls back to an
    // entry that shows the path as its name.
    pickRunner: (_, path) => setSelection({ ...selection, primary: path }),
    // Stands in for the system dialog: whatever the target, the answer is the invoices folder as
    // primary.
    pick: () => change(withPrimary(selection, 'invoices')),
    pickWritable: () => change(withWritable(selection, 'invoices')),
    setPrimary: (id) => change(withPrimary(selection, id)),
    // Empties the writable list but keeps it present where there was one, so the model goes on
    // offering writable folders.
    setOnly: (id) => setSelection({ primary: id, readonly: [], ...(writable && { writable: [] }) }),
    setReadonly: (id) => change(withReadonly(selection, id)),
    remove: (id) => setSelection(without(selection, id)),
  }
}

function browse(path: string): RunnerBrowse {
  // `/home/vesk` gives `/home`. For `/home` the slice is empty, so the parent becomes `/`.
  const parent = path.slice(0, path.lastIndexOf('/')) || '/'
  // Ends the tree at a fixed depth: `/home/vesk/documents` splits into 4 parts and still has
  // folders, while one level deeper gives 5 and an empty list.
  const names = path.split('/').length > 4 ? [] : ['documents', 'projects', 'website']
  return {
    platform: 'linux',
    path,
    parent,
    top: path === '/',
    folders: names.map((name) => ({ name, path: `${path === '/' ? '' : path}/${name}` })),
    truncated: false,
  }
}
