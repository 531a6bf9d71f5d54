import { MAX_MENTIONS } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

export interface Member {
  id: string
  name: string
}

/**
 * The members that a message names with an at sign, in the order of the text.
 * Picked are those that the person chose from a list while typing, which tells members of one name apart.
 */
export function resolveGroupMentions(members: readonly Member[], text: string, picked: readonly string[] = []): string[] {
  if (picked.some((id) => members.every((member) => member.id !== id))) throw unresolved('mention_not_member')
  // The longest name that fits is the one that was meant.
  const byLength = members.toSorted((a, b) => b.name.length - a.name.length)
  const unused = [...picked]
  const mentioned = new Set<string>()

  const choose = (name: string): string => {
    const candidates = members.filter((member) => member.name === name)
    const pick = unused.findIndex((id) => candidates.some((member) => member.id === id))
    const [id] = pick >= 0 ? unused.splice(pick, 1) : candidates.length === 1 ? candidates.map((member) => member.id) : []
    if (id === undefined) throw unresolved('mention_ambiguous')
    return id
  }

  let at = text.indexOf('@')
  while (at >= 0) {
    let end = at + 1
    if (at === 0 || OPENING.test(text.charAt(at - 1))) {
      const byId = byLength.find(({ id }) => stands(id, text, end))
      const byName = byId ? undefined : byLength.find(({ name }) => stands(name, text, end))
      if (byId) mentioned.add(byId.id)
      else if (byName) mentioned.add(choose(byName.name))
      end += (byId?.id ?? byName?.name ?? '').length
    }
    at = text.indexOf('@', end)
  }
  return [...mentioned]
}

/** Of the members that the person chose from a list while typing, those whose names are still in the text. */
export function pickedMentions(members: readonly Member[], text: string, picks: readonly Member[]): string[] {
  const byLength = members.toSorted((a, b) => b.name.length - a.name.length)
  const named = Array.from(text.matchAll(/@/g), ({ index }) => byLength.find(({ name }) => text.startsWith(name, index + 1))?.name)
  const mentioned = new Set<string>()
  for (const { id, name } of picks) {
    const place = named.indexOf(name)
    if (place < 0 || mentioned.has(id) || members.every((member) => member.id !== id)) continue
    named.splice(place, 1)
    mentioned.add(id)
  }
  return [...mentioned].slice(0, MAX_MENTIONS)
}

/** What may stand before an at sign that names somebody; an address of mail has a letter there. */
const OPENING = /[\s([{，。；：,;:]/

function stands(word: string, text: string, start: number): boolean {
  return word !== '' && text.startsWith(word, start) && /^(?:$|\s|\p{P})/u.test(text.slice(start + word.length, start + word.length + 2))
}

const unresolved = (reason: string): RpcError => new RpcError(RpcErrorCodes.mentionUnresolved, reason)
