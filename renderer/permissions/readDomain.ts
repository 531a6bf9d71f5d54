import { DomainSchema } from '#contract/permissions/network.ts'

/** The host name that a person typed, as it is stored; nothing for what is no plain host name. */
export function readDomain(text: string): string | undefined {
  const typed = text.trim()
  if (!typed || /[:/\\?#@\s]/.test(typed)) return undefined
  return DomainSchema.safeParse(URL.parse(`https://${typed}`)?.hostname).data
}
