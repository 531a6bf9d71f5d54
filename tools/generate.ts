import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'

import { root } from './run.ts'

/**
 * Writes the registries of what is found by being there, so that nobody keeps a list that everybody edits:
 * the brain's methods, services and tools (a folder each) and the sections of interface texts (a file each).
 */
export function generate(): void {
  generateBrain()
  generateTexts()
}

function generateBrain(): void {
  const folder = join(root, 'main', 'brain')
  const groups = ['methods', 'services', 'tools'].map((group) => ({ group, names: names(folder, `${group}/*/index.ts`, dirname) }))
  const imports = groups.flatMap(({ group, names: found }) =>
    found.map((name) => `import { ${group} as ${identifier(group, name)} } from './${group}/${name}/index.ts'`),
  )
  const tables = groups.map(({ group, names: found }) => {
    const entries = found.map((name) => `  ${JSON.stringify(name)}: ${identifier(group, name)},\n`)
    return `export const ${group} = {\n${entries.join('')}}\n`
  })
  writeGenerated(join(folder, 'registry.generated.ts'), [...imports, '', ...tables].join('\n'))
}

function generateTexts(): void {
  const folder = join(root, 'contract', 'text')
  const found = names(folder, 'sections/*.ts', (file) => file.slice(0, -'.ts'.length))
  const imports = found.map((name) => `import { section as ${identifier('text', name)} } from './sections/${name}.ts'`)
  const list = found.map((name) => `  ${identifier('text', name)},\n`)
  writeGenerated(join(folder, 'sections.generated.ts'), `${imports.join('\n')}\n\nexport const sections = [\n${list.join('')}] as const\n`)
}

const names = (folder: string, pattern: string, part: (file: string) => string): string[] =>
  globSync(pattern, { cwd: folder }).map((file) => basename(part(file))).sort()

const identifier = (group: string, name: string): string => `${group}_${name.replaceAll(/\W/g, '_')}`

/** Left alone when nothing changed, so that no build is stale for it. */
function writeGenerated(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true })
  if (!existsSync(file) || readFileSync(file, 'utf8') !== text) writeFileSync(file, text)
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) generate()
