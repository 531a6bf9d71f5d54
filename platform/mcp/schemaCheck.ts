import { AjvJsonSchemaValidator } from '@modelcontextprotocol/client/validators/ajv'

/** What is wrong with a value; nothing when it fits. */
type Check = (value: unknown) => string | undefined

const checks = new WeakMap<object, Check | undefined>()
const provider = new AjvJsonSchemaValidator()

/**
 * The check that a tool's own schema makes; none where the schema can't be read, as its server knows better then. Nor where
 * it has patterns: whoever wrote them may have made one that keeps this process busy for ever.
 */
export function checkOf(schema: Readonly<Record<string, unknown>>): Check | undefined {
  if (!checks.has(schema)) checks.set(schema, compile(schema))
  return checks.get(schema)
}

function compile(schema: Readonly<Record<string, unknown>>): Check | undefined {
  if (/"(?:pattern"\s*:\s*"|patternProperties")/.test(JSON.stringify(schema))) return undefined
  try {
    const validate = provider.getValidator(schema)
    return (value) => validate(value).errorMessage
  } catch {
    return undefined
  }
}
