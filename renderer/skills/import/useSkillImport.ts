/*
 * Carries one import from the choice to its end. choose fetches a preview, and its previewId is
 * what confirm and leave send back to finish or drop it. The two longer calls go through run,
 * which gives the view busy and error.
 */
import { useState } from 'react'

import type { SkillImportDetails } from '#contract/skills/package.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { skillError } from '../skillError.ts'

export type SkillImporting = ReturnType<typeof useSkillImport>

/** A skill of somebody else's, from the moment that the person picks it until the Bot has it or they leave it. */
export function useSkillImport(botId: string) {
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  const [preview, setPreview] = useState<SkillImportDetails>()
  const [renamed, setRenamed] = useState<string>()

  const choose = async (from: 'file' | 'folder'): Promise<void> => {
    setRenamed(undefined)
    // When run gives nothing back, an earlier preview stays as it was.
    const picked = await run((signal) => requirePeer(peer).call('skills.preview', { botId, from }, { signal }), skillError)
    if (picked) setPreview(picked)
  }
  const leave = (): void => {
    // Not waited for, and a failure is ignored, because the view lets go of the preview either
    // way.
    if (preview) peer?.call('skills.cancelPreview', { previewId: preview.previewId }).catch(() => {})
    setPreview(undefined)
    setError(undefined)
  }
  const confirm = async (): Promise<void> => {
    if (!preview) return
    // After a failure that is certain the preview stays, so the person can confirm again.
    const skill = await run(() => requirePeer(peer).call('skills.import', { previewId: preview.previewId }), (failure) => {
      // Another try could bring it in twice.
      if (isUncertain(failure)) setPreview(undefined)
      return isUncertain(failure) ? 'skills.import.uncertain' : skillError(failure)
    })
    if (!skill) return
    setPreview(undefined)
    // The skill can be saved under another name than the preview had. Only then is renamed set,
    // and the next choose clears it.
    if (skill.name !== preview.document.name) setRenamed(skill.name)
  }
  return { preview, renamed, busy, error, choose, leave, confirm }
}
