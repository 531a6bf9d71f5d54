/*
 * Turns folders into display text, with the home folder named by a translation instead of its own
 * name.
 */
import type { Translator } from '#contract/text/translator.ts'

import type { FolderEntry, FolderModel } from './model.ts'

export const folderName = ({ id, name }: FolderEntry, { homeLabel = 'folders.home' }: FolderModel, t: Translator): string =>
  id === 'home' ? t(homeLabel) : name

/** Names all the folders in one short line. */
export function folderLabel(model: FolderModel, t: Translator): string {
  const name = folderName(model.primary, model, t)
  // The primary is not counted: two read-only and one writable folder give 3.
  const count = model.readonly.length + (model.writable?.length ?? 0)
  return count === 0 ? name : t('folders.label', { name, count })
}
