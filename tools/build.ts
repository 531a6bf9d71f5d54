import { createHash } from 'node:crypto'
import { cpSync, globSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'

import react from '@vitejs/plugin-react'
import { build, type InlineConfig, type Plugin } from 'vite'

import { generate } from './generate.ts'
import { lazyTables } from './lazyTables.ts'
import { pureSchemas } from './pureSchemas.ts'
import { root } from './run.ts'

const dist = join(root, 'dist')
const stamp = join(dist, 'built')

/** Built here and then put in the place of `dist`, so that nobody meets half a build. */
const fresh = join(root, `.dist-${process.pid}`)
const sources = ['package{,-lock}.json', '{platform,contract,store,main,bridges,renderer,builtin,tools}/**/*']

/** Each of these files becomes a program of its own in `dist/main`, and so does every thread under its own name. */
const programs = { entry: 'main/startup/entry.ts', brain: 'main/brain/process/entry.ts' }

function threads(): Record<string, string> {
  const files = globSync('{platform,store,main}/**/*.thread.ts', { cwd: root })
  const byName = Object.fromEntries(files.map((file) => [basename(file, '.ts'), file]))
  if (Object.keys(byName).length < files.length) throw new Error(`Two threads have the same name: ${files.join(', ')}`)
  return byName
}

export async function buildAll(): Promise<void> {
  generate()
  mkdirSync(fresh, { recursive: true })
  const environment = process.env['NODE_ENV']
  // Tests have one of their own, with which React would be the slower one that helps to find faults, and do all its effects twice.
  process.env['NODE_ENV'] = 'production'
  try {
    // From before the build, so that what changes meanwhile makes it stale.
    writeFileSync(join(fresh, 'built'), '')
    await Promise.all([build(pages), build(processes), ...bridges().map((config) => build(config))])
    copyDocumentAssets()
    writeBundleHash()
    rmSync(dist, { recursive: true, force: true })
    renameSync(fresh, dist)
  } finally {
    rmSync(fresh, { recursive: true, force: true })
    if (environment === undefined) delete process.env['NODE_ENV']
    else process.env['NODE_ENV'] = environment
  }
}

export async function buildIfStale(): Promise<void> {
  const built = statSync(stamp, { throwIfNoEntry: false })?.mtimeMs ?? 0
  const changed = globSync(sources, { cwd: root }).some((file) => statSync(join(root, file)).mtimeMs > built)
  if (changed) await buildAll()
}

const common = { root, configFile: false, logLevel: 'warn' } as const satisfies InlineConfig

/** The first frame waits for the small start-up script, which knows the theme. */
const firstFrame: Plugin = {
  name: 'first-frame',
  transformIndexHtml: { order: 'post', handler: (html) => html.replace('<script type="module"', '$& blocking="render"') },
}

const pages: InlineConfig = {
  ...common,
  root: join(root, 'renderer'),
  base: './',
  plugins: [react(), firstFrame, lazyTables, pureSchemas],
  build: {
    outDir: join(fresh, 'renderer'),
    emptyOutDir: true,
    target: 'esnext',
    modulePreload: { polyfill: false },
    rolldownOptions: { input: { index: join(root, 'renderer', 'index.html'), pdf: join(root, 'renderer', 'pdf', 'index.html'), island: join(root, 'renderer', 'island', 'index.html') } },
  },
}

/** What documents need that were made without their fonts, or by a scanner. Loaded only for those. */
function copyDocumentAssets(): void {
  const library = join(root, 'node_modules', 'pdfjs-dist')
  const assets = join(fresh, 'renderer', 'pdf', 'assets')
  for (const folder of ['cmaps', 'standard_fonts']) cpSync(join(library, folder), join(assets, folder), { recursive: true })
  const decoders = readdirSync(join(library, 'wasm')).filter((file) => /^LICENSE|_nowasm_fallback\.js$/.test(file))
  for (const file of decoders) cpSync(join(library, 'wasm', file), join(assets, 'decoders', file))
}

const processes: InlineConfig = {
  ...common,
  plugins: [lazyTables, pureSchemas],
  // Bundled whole, a process reads a few files at its start instead of hundreds.
  // Only packages with binaries of their own stay outside.
  ssr: { noExternal: true, external: ['@napi-rs/keyring', '@anthropic-ai/sandbox-runtime', 'web-tree-sitter', 'sharp'], target: 'node' },
  build: {
    ssr: true,
    outDir: join(fresh, 'main'),
    target: 'node24',
    minify: false,
    rolldownOptions: { input: { ...programs, ...threads() }, output: { format: 'esm', entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' } },
  },
}

/** A bridge runs in a page without modules, so each half of it becomes one self-contained script. */
function bridges(): InlineConfig[] {
  return globSync('bridges/*/{page,privileged}.ts', { cwd: root }).map((file) => {
    const name = file.replaceAll('\\', '/').slice('bridges/'.length, -'.ts'.length).replace('/', '-')
    return {
      ...common,
      build: {
        outDir: join(fresh, 'bridges'),
        emptyOutDir: false,
        target: 'esnext',
        lib: { entry: join(root, file), formats: ['iife'], name: 'bridge', fileName: () => `${name}.js` },
      },
    }
  })
}

/** Written once here so that no start has to hash the modules to learn which build it is. */
function writeBundleHash(): void {
  const folder = join(fresh, 'main')
  const hash = createHash('sha256')
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.js')).sort()) {
    hash.update(file).update(readFileSync(join(folder, file)))
  }
  writeFileSync(join(folder, 'startup-bundle.sha256'), hash.digest('hex'))
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await (process.argv.includes('--if-stale') ? buildIfStale() : buildAll())
