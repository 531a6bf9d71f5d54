import * as z from 'zod'

import { SafeSecretSchema } from '#contract/providers/values.ts'

/** What an imported connector's value begins with before it is encrypted. The rest is JSON, so it may hold any text. */
export const connectorValuePrefix = '\0veskbot-connector-value:'

const importedName = /^IMPORT_[0-9A-F]{32}_/

const wrappedSchema = z.union([
  z.string().transform((value) => ({ value, configuration: false })),
  /** The person lets configuration be seen: it is no secret. */
  z.strictObject({ value: z.string(), configuration: z.boolean() }),
])
type ConnectorValue = z.output<typeof wrappedSchema>

const isImported = (scope: string, name: string): boolean => scope === 'user-secret' && importedName.test(name)

/** The text to encrypt for a value. One that isn't from an imported connector has to be safe as it is. */
export function encodedValue(scope: string, name: string, value: ConnectorValue): string {
  return isImported(scope, name) ? connectorValuePrefix + JSON.stringify(value) : SafeSecretSchema.parse(value.value)
}

/** The value that a decrypted text stands for. */
export const decodedValue = (scope: string, name: string, plain: string): string => decoded(scope, name, plain).value

export function decoded(scope: string, name: string, plain: string): ConnectorValue {
  if (!isImported(scope, name) || !plain.startsWith(connectorValuePrefix)) {
    return { value: SafeSecretSchema.parse(plain), configuration: false }
  }
  try {
    return wrappedSchema.parse(JSON.parse(plain.slice(connectorValuePrefix.length)))
  } catch {
    // The first error could quote the secret.
    throw new Error('Saved connector value unavailable')
  }
}
