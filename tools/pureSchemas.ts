import { normalizePath, parseSync, type Plugin, Visitor } from 'vite'

import { root } from './run.ts'

const contract = `${normalizePath(root)}/contract/`

/**
 * Tells the bundler that building a schema of the contract changes nothing else. Each program then leaves out the schemas
 * that it does not use, and its start does not build them.
 */
export const pureSchemas: Plugin = {
  name: 'pure-schemas',
  transform(code, id) {
    if (!id.startsWith(contract) || !id.endsWith('.ts')) return undefined
    const calls = [...callsWhileLoading(code, id)]
    return calls.reduceRight((text, start) => `${text.slice(0, start)}/* @__PURE__ */ ${text.slice(start)}`, code)
  },
}

/** Where the calls begin that a module makes while it loads. All calls of one chain begin together. */
function callsWhileLoading(code: string, id: string): ReadonlySet<number> {
  const calls = new Set<number>()
  let laterUntil = 0
  const runsLater = ({ end }: { end: number }): void => {
    laterUntil = Math.max(laterUntil, end)
  }
  new Visitor({
    ArrowFunctionExpression: runsLater,
    ClassDeclaration: runsLater,
    FunctionDeclaration: runsLater,
    FunctionExpression: runsLater,
    CallExpression({ start }) {
      if (start >= laterUntil) calls.add(start)
    },
  }).visit(parseSync(id, code).program)
  return calls
}
