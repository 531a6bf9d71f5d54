import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { safeAuditText } from '../safeText.ts'

/** An empty text leaves it to the words that the entry was stored with. */
export type Wording = TextKey | ((detail: AuditDetail, t: Translator, stored: string) => string)
export type Wordings = Readonly<Partial<Record<AuditKind, Wording>>>

/** Chooses by the entry's reason. */
export const byReason = (keys: Readonly<Partial<Record<string, TextKey>>>, other: TextKey, vars: (detail: AuditDetail) => object = () => ({})): Wording => (detail, t) => {
  const { reasonCode = '' } = detail
  return t((Object.hasOwn(keys, reasonCode) && keys[reasonCode]) || other, { ...vars(detail) })
}

/** For entries that most often bring words of their own. */
export const unlessStored = (key: TextKey): Wording => (_, t, stored) => safeAuditText(stored) || t(key)

export const orDash = (text: string | undefined): string => safeAuditText(text) || '—'
