import { Script } from 'node:vm'

import { AjvJsonSchemaValidator } from '@modelcontextprotocol/client/validators/ajv'

type Schema = Readonly<Record<string, unknown>>
type Validator = ReturnType<AjvJsonSchemaValidator['getValidator']>

/** Far more than any honest schema needs. */
const CHECK_MS = 500

const validators = new WeakMap<Schema, Validator | undefined>()
const script = new Script('work()')

/**
 * What is wrong with a value by a tool's own schema; nothing when it fits. Nor when the schema can't be read or takes too
 * long, as one can that was written to keep this process busy: its server knows better then.
 */
export function faultIn(value: unknown, schema: Schema): string | undefined {
  try {
    // Each schema has a validator of its own, since two servers may give theirs the same "$id".
    if (!validators.has(schema)) validators.set(schema, inTime(() => new AjvJsonSchemaValidator().getValidator(schema)))
    const validate = validators.get(schema)
    return validate && inTime(() => validate(value).errorMessage)
  } catch {
    validators.set(schema, undefined)
    return undefined
  }
}

/** What work gives that is broken off, wherever it is, when it takes too long. */
function inTime<Result>(work: () => Result): Result | undefined {
  let result: Result | undefined
  script.runInNewContext({ work: () => void (result = work()) }, { timeout: CHECK_MS })
  return result
}
