/*
 * Adds an entry that opens the memories of the project found for a local folder. The outer
 * component decides whether there is an entry, the inner one looks up the project by path and
 * passes the id to the dialog.
 */
import { useEffect, useState } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { useRpc } from '../base/rpc.ts'
import type { FolderModel } from '../folders/model.ts'
import { PanelEntry } from '../folders/PanelEntry.tsx'
import { useT } from '../kit/texts.ts'

const LOOK_MS = 10_000

/** Leads to what is remembered of the folder that a conversation works in, unless that is the Bot's own or on another computer. */
export function ProjectMemoryFolderMenu({ model: { primary } }: { model: Pick<FolderModel, 'primary'> }) {
  const { id, name, path, location = 'local' } = primary
  // The key mounts a new entry for another path, so an id found for the former folder can't be
  // opened under the new name.
  return id === 'home' || location !== 'local' || !path ? null : <Entry key={path} name={name} path={path} />
}

function Entry({ name, path }: { name: string; path: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { showDialog } = useNavigation()
  // Undefined while looking, which disables the entry; null when there is no project or the lookup
  // failed.
  const [projectId, setProjectId] = useState<string | null>()
  useEffect(() => {
    // Without a peer the entry stays disabled; the effect runs again once there is one.
    if (!peer) return
    const looking = new AbortController()
    const { signal } = looking
    // A rejection after the cleanup's own abort is ignored; a timeout or another failure sets
    // null, so the entry can still be pressed.
    peer.call('memory.project', { path }, { signal, timeoutMs: LOOK_MS }).then(
      (found) => setProjectId(found.projectId),
      () => signal.aborted || setProjectId(null),
    )
    return () => looking.abort()
  }, [peer, path])
  return (
    <PanelEntry
      icon="briefcase"
      label={t('projectMemory.open')}
      disabled={projectId === undefined}
      onClick={() => showDialog({ owner: 'project-memory', key: crypto.randomUUID(), state: { projectId: projectId ?? null, name } })}
    />
  )
}
