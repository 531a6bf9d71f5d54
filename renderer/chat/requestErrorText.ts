import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { failureReasonKey } from '../common/failureText.ts'

/** Refusals that mean something else for a message than for other calls. */
const ofMessages: Readonly<Partial<Record<string, TextKey>>> = {
  busy: 'chat.busy',
  append_full: 'chat.appendFull',
  message_quote_unavailable: 'chat.quoteUnavailable',
  image_reference_required: 'errors.image_input_required',
  image_model_unavailable: 'errors.no_model',
}

/** Why a message did not arrive, as far as this page knows. The message is back in the composer then. */
export function requestErrorText(code: string, name: string, t: Translator): string {
  return t(ofMessages[code] ?? failureReasonKey(code) ?? 'chat.sendUncertain', { name })
}
