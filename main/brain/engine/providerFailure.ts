import type { ProviderFailure } from '#contract/chat/usage.ts'
import { ModelFailure } from '#platform/models/failure.ts'

import type { Redactor } from '../../log/redactor.ts'

const MAX_LENGTH = 300

/** What a provider said when it failed, for the person to read: without the data or the page that it sent along, and without keys. */
export function providerFailure(error: unknown, redactor: Redactor): ProviderFailure | undefined {
  if (!(error instanceof ModelFailure)) return undefined
  const said = redactor.redact(error.detail).replace(/[{<].*/s, '').replaceAll(/\s+/g, ' ').trim()
  return { status: error.status, detail: said.slice(0, MAX_LENGTH).toWellFormed() }
}
