import { cutText } from '#contract/common/text.ts'
import { parseSkillFile } from '#contract/skills/skillFile.ts'

import { importFailure } from './faults.ts'

/** What a skill or command calls itself, and what it says that it does. */
export function skillMetadata(text: string, fallback: string): { name: string; description: string } {
  const { fields, body } = parseSkillFile(text)
  const line = body.split('\n').find((each) => each.trim() !== '')
  const clean = (value: string, length: number): string => cutText(value.replaceAll(/\p{Cc}/gu, ' ').trim(), length)
  return { name: clean(fields.get('name') || fallback, 80), description: clean(fields.get('description') || line || fallback, 1024) }
}

/** A name as skills are told apart by: small letters, digits and hyphens, a letter first. */
export function skillId(name: string): string {
  const plain = name.toLowerCase().replace(/\.[^.]*$/, '').replaceAll(/[^a-z\d-]+/g, '-').replaceAll(/^-+|-+$/g, '').slice(0, 64)
  if (plain === '') throw importFailure()
  return /^[a-z]/.test(plain) ? plain : `command-${plain}`.slice(0, 64)
}
