/*
 * Turns the name of a macOS service into a translated phrase on its purpose. The patterns are
 * tried in order and the first match supplies the text key. A missing or unmatched name yields
 * undefined from one function, which the other replaces with a general text.
 */
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

/**
 * The patterns are anchored, so com.apple.trustd.agent matches the first one and com.apple.trustdx
 * does not.
 */
const services: readonly (readonly [RegExp, TextKey])[] = [
  [/^com\.apple\.trustd(?:\.|$)/, 'permissions.serviceTrust'],
  [/^com\.apple\.system\.opendirectoryd\.libinfo$/, 'permissions.serviceDirectory'],
  [/^com\.apple\.system\.notification_center$/, 'permissions.serviceNotification'],
  [/^com\.apple\.(?:SecurityServer|securityd(?:\..+)?|security\..+|secd)$/, 'permissions.serviceKeychain'],
  [/^com\.apple\.pasteboard(?:\.|$)/, 'permissions.servicePasteboard'],
]

/** What a service of macOS is for, where that is known. */
export function knownSystemServiceLabel(name: string | undefined, t: Translator): string | undefined {
  const known = name === undefined ? undefined : services.find(([names]) => names.test(name))
  return known && t(known[1])
}

export const systemServiceLabel = (name: string | undefined, t: Translator): string => knownSystemServiceLabel(name, t) ?? t('permissions.serviceUnknown')
