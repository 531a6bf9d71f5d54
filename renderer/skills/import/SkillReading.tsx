/*
 * Puts a skill's file list beside the text of the selected file. The selected path is held here: a
 * press in SkillFileList changes it, and PreviewFile then reads that file under the same
 * previewId.
 */
import { type ReactNode, useState } from 'react'

import { type EditableFile, SKILL_FILE } from '#contract/skills/package.ts'

import { useT } from '../../kit/texts.ts'
import { FilesBeside } from '../files/FilesBeside.tsx'
import { SkillFileList } from '../files/SkillFileList.tsx'
import { PreviewFile } from './PreviewFile.tsx'

/** Every file of a skill that nobody has learned yet, the instructions first. */
export function SkillReading({ previewId, files, children }: { previewId: string; files: readonly EditableFile[]; children?: ReactNode }) {
  const t = useT()
  const [selected, select] = useState<string>(SKILL_FILE)
  // The key makes a fresh PreviewFile for each path, so the text or error of one file never stands
  // under the name of the next while that is still loading.
  return (
    <FilesBeside
      files={
        <>
          {children}
          <SkillFileList label={t('skills.detail.files')} files={files} selected={selected} onSelect={select} />
        </>
      }
    >
      <PreviewFile key={selected} previewId={previewId} path={selected} />
    </FilesBeside>
  )
}
