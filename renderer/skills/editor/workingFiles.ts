import { type EditableFile, SKILL_FILE, type SkillFileChange, SkillPackageWritePathSchema } from '#contract/skills/package.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

/** A file of a skill while it is edited. */
export interface WorkingFile extends EditableFile {
  /** Where its bytes are; a new one has none but its text. */
  readonly origin: 'saved' | 'new' | { readonly uploadId: string; readonly path: string }
  /** What the person wrote into it. */
  readonly edited?: string
}

const isSame = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase()

/** Why there can be no new file of this path. */
export function newPathIssue(path: string, files: readonly WorkingFile[]): TextKey | undefined {
  if (!SkillPackageWritePathSchema.safeParse(path).success) return 'skills.editor.pathInvalid'
  const below = (folder: string, other: string): boolean => other.toLowerCase().startsWith(`${folder.toLowerCase()}/`)
  return files.some((file) => isSame(file.path, path) || below(path, file.path) || below(file.path, path)) ? 'skills.editor.pathExists' : undefined
}

/** Uploaded files take the places of those with the same names. */
export const withUpload = (files: readonly WorkingFile[], uploadId: string, uploaded: readonly EditableFile[]): WorkingFile[] => [
  ...files.filter((file) => !uploaded.some(({ path }) => isSame(path, file.path))),
  ...uploaded.filter(({ path }) => !isSame(path, SKILL_FILE)).map((file) => ({ ...file, origin: { uploadId, path: file.path } })),
]

export const withText = (files: readonly WorkingFile[], path: string, text: string): WorkingFile[] =>
  files.map((file) => (file.path === path ? { ...file, edited: text, bytes: new TextEncoder().encode(text).length } : file))

/** What a save has to say of the files; nothing when all are as they were. */
export function fileChanges(files: readonly WorkingFile[], saved: readonly string[]): SkillFileChange[] | undefined {
  const removed = saved.filter((path) => !files.some((file) => isSame(file.path, path))).map((path) => ({ path, remove: true as const }))
  const written = files.flatMap(({ path, edited, origin }): SkillFileChange[] => {
    if (edited !== undefined) return [{ path, text: edited }]
    return typeof origin === 'object' ? [{ path, upload: origin }] : []
  })
  const changes = [...removed, ...written]
  return changes.length > 0 ? changes : undefined
}
