import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'

import { root } from './run.ts'

/**
 * Writes the registries of what is found by being there, so that nobody keeps a list that everybody edits:
 * the brain's methods, services, tools and extensions (a folder each), the contract's tables, the sections of interface texts and the
 * steps of the database's schema (a file each), and what the brain may ask of the owner (a table in the contract, a folder
 * that serves it and a client in the brain). Of the pages: screens, dialogs and the settings' pages (a file each).
 */
export function generate(): void {
  generateBrain()
  generateContract()
  generateTexts()
  generateMigrations()
  generateHost()
  generatePlaces()
}

function generateBrain(): void {
  const folder = join(root, 'main', 'brain')
  const groups = ['services', 'tools', 'extensions'].map((group) => ({ group, names: names(folder, `${group}/*/index.ts`, dirname) }))
  const imports = groups.flatMap(({ group, names: found }) =>
    found.map((name) => `import { ${group} as ${identifier(group, name)} } from './${group}/${name}/index.ts'`),
  )
  const tables = groups.map(({ group, names: found }) => {
    const entries = found.map((name) => `  ${JSON.stringify(name)}: ${identifier(group, name)},\n`)
    return `export const ${group} = {\n${entries.join('')}}\n`
  })
  const serving = globSync('methods/*/*.ts', { cwd: folder }).sort().filter((file) => readFileSync(join(folder, file), 'utf8').includes('\nexport const methods = '))
  const namespaces = [...Map.groupBy(serving, (file) => basename(dirname(file)))].map(([namespace, files]) => {
    return `  ${JSON.stringify(namespace)}: () => Promise.all([${files.map((file) => `import('./${file.replaceAll('\\', '/')}')`).join(', ')}]),\n`
  })
  const methods = `/** The files of each namespace that serve methods. */\nexport const methods = {\n${namespaces.join('')}}\n`
  writeGenerated(join(folder, 'registry.generated.ts'), [...imports, '', ...tables, methods].join('\n'))
}

/** The areas of the contract that the brain's core does without. */
const capabilities = new Set([
  'browser', 'builtin', 'changes', 'computer', 'connectors', 'credentials', 'discovery', 'externalAgents', 'images', 'imports', 'knowledge',
  'office', 'plugins', 'providers', 'remote', 'roles', 'routines', 'skills', 'teach', 'teams', 'videos',
])

/** Any file of an area adds a table by exporting it under a name that ends in `Methods` or `Events`. */
function generateContract(): void {
  const folder = join(root, 'contract')
  const files = globSync('*/*.ts', { cwd: folder, exclude: ['{desktop,host,rpc}/**', '**/*.test.ts'] }).sort().map((file) => {
    const exported = readFileSync(join(folder, file), 'utf8').matchAll(/^export const (\w+(?:Methods|Events)) = /gm)
    return { file: file.replaceAll('\\', '/'), tables: Array.from(exported, ([, name = '']) => name), isCore: !capabilities.has(dirname(file)) }
  })
  const found = files.filter(({ tables }) => tables.length > 0)
  const imports = found.map(({ file, tables }) => `import { ${tables.join(', ')} } from './${file}'\n`).join('')
  const constant = (name: string, kind: string, prefix: string, from = found): string => {
    const entries = from.flatMap(({ tables }) => tables.filter((table) => table.endsWith(kind)).map((table) => `  ${prefix}${table},\n`))
    return `\nexport const ${name} = {\n${entries.join('')}}\n`
  }
  const joined = ['Methods', 'Events'].flatMap((kind) => [
    constant(`core${kind}`, kind, '...', found.filter(({ isCore }) => isCore)),
    constant(`capability${kind}`, kind, '...', found.filter(({ isCore }) => !isCore)),
  ])
  writeGenerated(join(folder, 'tables.generated.ts'), imports + joined.join(''))
  writeGenerated(join(folder, 'tablesByName.generated.ts'), imports + constant('tablesOfMethods', 'Methods', '') + constant('tablesOfEvents', 'Events', ''))
}

function generateTexts(): void {
  const folder = join(root, 'contract', 'text')
  const found = names(folder, 'sections/*.ts', withoutExtension)
  const imports = found.map((name) => `import { section as ${identifier('text', name)} } from './sections/${name}.ts'`)
  const list = found.map((name) => `  ${identifier('text', name)},\n`)
  writeGenerated(join(folder, 'sections.generated.ts'), `${imports.join('\n')}\n\nexport const sections = [\n${list.join('')}] as const\n`)
}

function generateMigrations(): void {
  const folder = join(root, 'store', 'migrations')
  const found = names(folder, 'schema/*.ts', withoutExtension)
  checkNumbers(found.map((name) => Number(/^ {2}number: (\d+),$/m.exec(readFileSync(join(folder, 'schema', `${name}.ts`), 'utf8'))?.[1])))
  const imports = found.map((name) => `import { ${name} } from './schema/${name}.ts'\n`)
  writeGenerated(join(folder, 'steps.generated.ts'), `${imports.join('')}\nexport const steps = [\n${found.map((name) => `  ${name},\n`).join('')}]\n`)
}

/**
 * Without gaps, two branches that add a step to one range take the same number, and the one that comes later to main is told
 * here. So within a range every database takes the steps in the same order.
 */
function checkNumbers(numbers: readonly number[]): void {
  for (const number of numbers) {
    if (numbers.filter((other) => other === number).length > 1) throw new Error(`Two steps of the schema have number ${number}: yours takes the next.`)
    const follows = number <= 90 || number % 100 === 0 || numbers.includes(number - 1)
    if (!follows || Number.isNaN(number)) throw new Error(`The schema's step ${number} comes after a gap: take the first free number of its range.`)
  }
}

function generateHost(): void {
  const tables = join(root, 'contract', 'host')
  const areas = names(tables, 'areas/*.ts', withoutExtension)
  writeGenerated(join(tables, 'areas.generated.ts'), [
    ...areas.map((name) => `import { methods as ${identifier('host', name)} } from './areas/${name}.ts'`),
    '',
    `export const hostAreas = {\n${areas.map((name) => `  ${JSON.stringify(name)}: ${identifier('host', name)},\n`).join('')}} as const\n`,
    `export const HostMethods = {\n${areas.map((name) => `  ...${identifier('host', name)},\n`).join('')}} as const\n`,
  ].join('\n'))

  const services = join(root, 'main', 'host')
  const served = names(services, '*/index.ts', dirname)
  const loaders = served.map((name) => `  ${JSON.stringify(name)}: async () => (await import('./${name}/index.ts')).methods,\n`)
  writeGenerated(join(services, 'registry.generated.ts'), `export const services = {\n${loaders.join('')}}\n`)

  const process = join(root, 'main', 'brain', 'process')
  const clients = names(process, 'host/*.ts', withoutExtension).filter((name) => !name.endsWith('.test'))
  writeGenerated(join(process, 'host.generated.ts'), [
    ...clients.map((name) => `import { client as ${identifier('host', name)} } from './host/${name}.ts'`),
    "import type { HostLink } from './hostLink.ts'",
    '',
    `export const hostClients = (link: HostLink) => ({\n${clients.map((name) => `  ...${identifier('host', name)}(link),\n`).join('')}})\n`,
  ].join('\n'))
}

const withoutExtension = (file: string): string => file.slice(0, -'.ts'.length)

/** Each place of the pages is a part of its own, which is loaded when somebody first goes there. */
function generatePlaces(): void {
  const folder = join(root, 'renderer')
  const table = (name: string, kind: string, component: string): string => {
    const files = globSync(`*/**/*.${kind}.tsx`, { cwd: folder }).map((file) => file.replaceAll('\\', '/')).sort()
    const entries = files.map((file) => {
      const load = `async () => ({ default: (await import('../${file}')).${component} })`
      return `  ${JSON.stringify(basename(file, `.${kind}.tsx`))}: lazy(${load}),\n`
    })
    return `export const ${name} = {\n${entries.join('')}}\n`
  }
  const react = `import { lazy } from 'react'\n`
  writeGenerated(join(folder, 'app', 'places.generated.ts'), [react, table('screens', 'screen', 'Screen'), table('dialogs', 'dialog', 'Dialog')].join('\n'))
  writeGenerated(join(folder, 'settings', 'pages.generated.ts'), [react, table('pages', 'settings', 'Page')].join('\n'))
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
