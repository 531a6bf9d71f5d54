/*
 * Keeps the working list of files for one editing session and offers the actions on it. Edits,
 * additions and removals touch only this local list, while picked or dropped files are first taken
 * in by the peer and then merged under their upload id. When the skill is saved, changes()
 * compares the list with the paths present at the start. Picking and dropping share one busy flag
 * and one error.
 */
import { useState } from 'react'

import { SKILL_DROP_MAX_FILES } from '#contract/host/skillDrop.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { SKILL_ATTACHMENT_MAX_BYTES, type SkillPackageFile } from '#contract/skills/package.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { skillError } from '../skillError.ts'
import { fileChanges, withText, withUpload, type WorkingFile } from './workingFiles.ts'

export type SkillFiles = ReturnType<typeof useSkillFiles>

/** The files beside a skill's instructions while somebody edits it. Nothing of the skill changes before it is saved. */
export function useSkillFiles(botId: string, skillId: string | undefined, saved: readonly SkillPackageFile[]) {
  const { peer, registerSkillDrop } = useRpc()
  const { busy, error, setError, run } = useAction()
  // Fixed at the first render, as removals are worked out against it. A later change of the saved
  // argument alters neither this nor the list below.
  const [savedPaths] = useState(() => saved.map(({ path }) => path))
  const [files, setFiles] = useState<readonly WorkingFile[]>(() => saved.map((file) => ({ ...file, text: file.text ?? false, origin: 'saved' })))

  const upload = async (from: 'file' | 'folder' | 'drop', register?: () => Promise<string | null | undefined>): Promise<void> => {
    const taken = await run(async (signal) => {
      // Registering happens inside run, so the busy flag and the error handling cover it as well.
      const dropId = await register?.()
      // A drop without an id can't be fetched. This also catches the case where no
      // registerSkillDrop is provided and the optional call gives undefined.
      if (register && !dropId) throw new RpcError(RpcErrorCodes.invalidParams, 'skill_files_invalid')
      return requirePeer(peer).call('skills.pickFiles', { botId, from, ...(dropId && { dropId }) }, { signal })
    }, skillError)
    // Merges into the list as it is now, not as it was when the upload began. A failed upload
    // leaves it alone.
    if (taken) setFiles((now) => withUpload(now, taken.uploadId, taken.files))
  }
  return {
    files,
    uploading: busy,
    error,
    changes: () => fileChanges(files, savedPaths),
    edit: (path: string, text: string) => setFiles((now) => withText(now, path, text)),
    // The empty edited text matters: it makes a save write the file even if nothing is ever typed,
    // and it spares the pane from reading it.
    add: (path: string) => setFiles((now) => [...now, { path, bytes: 0, script: false, text: true, origin: 'new', edited: '' }]),
    remove: (path: string) => setFiles((now) => now.filter((file) => file.path !== path)),
    pick: (from: 'file' | 'folder') => upload(from),
    drop: async (dropped: readonly File[]) => {
      const problem = dropProblem(dropped)
      if (problem) setError(problem)
      else await upload('drop', async () => registerSkillDrop?.(dropped))
    },
    /** Null is no text. */
    read: async ({ path, origin }: WorkingFile, signal: AbortSignal): Promise<string | null> => {
      // An uploaded file isn't part of the skill yet, so it is read from its upload under the path
      // it had there.
      const place = typeof origin === 'object' ? { uploadId: origin.uploadId, path: origin.path } : { skillId: skillId ?? '', path }
      return (await requirePeer(peer).call('skills.readFile', place, { signal })).text
    },
  }
}

function dropProblem(dropped: readonly File[]): TextKey | undefined {
  // Asked first, so one oversized file gets the more exact message.
  if (dropped.some(({ size }) => size > SKILL_ATTACHMENT_MAX_BYTES)) return 'skills.error.skill_attachment_too_large'
  const bytes = dropped.reduce((sum, { size }) => sum + size, 0)
  // The sum is held to the same limit as a single file: two files of 60 percent of it each pass
  // the check above and are refused here.
  return dropped.length > SKILL_DROP_MAX_FILES || bytes > SKILL_ATTACHMENT_MAX_BYTES ? 'skills.editor.dropLimit' : undefined
}
