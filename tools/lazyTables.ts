import { pathToFileURL } from 'node:url'

import type { Plugin } from 'vite'

/**
 * Lets a built program make the schemas of an area when it first uses one of its methods or events: the joined tables then
 * hold getters, and what the bundler finds behind a `require` runs no sooner than that.
 */
export const lazyTables: Plugin = {
  name: 'lazy-tables',
  enforce: 'pre',
  async transform(code, id) {
    if (!id.endsWith('/contract/tables.generated.ts')) return undefined
    const getters = new Map<string, string>()
    for (const [, tables = '', file = ''] of code.matchAll(/^import \{ (.+) \} from '(.+)'$/gm)) {
      const module = (await import(new URL(file, pathToFileURL(id)).href)) as Record<string, object>
      for (const table of tables.split(', ')) {
        const names = Object.keys(module[table] ?? {}).map((name) => JSON.stringify(name))
        getters.set(table, names.map((name) => `get ${name}() { return require('${file}').${table}[${name}] },`).join('\n'))
      }
    }
    return code.replaceAll(/^import .+\n/gm, '').replaceAll(/^ {2}\.\.\.(\w+),$/gm, (_, table: string) => getters.get(table) ?? '')
  },
}
