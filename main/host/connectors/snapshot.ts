/*
 * Turns a source into a Snapshot: the text to show and install, the files that go with it, and a
 * digest over both. takeSnapshot settles the real path, then either takes the text of a JSON file
 * or lets a PackageReader go through a folder. The reader's steps add to shared lists of files,
 * configuration names, skills and components, so their order in read matters: the bundle is made
 * once the skills and components are complete, and the digest comes last. A reader serves one read
 * only, as nothing empties those lists.
 */
import { createHash } from 'node:crypto'
import { readdir, realpath } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path'

import * as z from 'zod'

import { ClaudePluginBundleSchema, PLUGIN_CONFIG_MAX_BYTES, type PluginBundle, type PluginComponent, type PluginSkill, unsupportedClaudePluginComponents } from '#contract/plugins/bundle.ts'
import { implicitPluginConfigKeys, normalizePluginConfigField, type PluginConfigField } from '#contract/plugins/configField.ts'
import { isExcludedPluginEntry, type PackageManifest, parseClaudePluginManifest, pluginText, type PortableApplication, PortableVeskBotApplicationSchema } from '#contract/plugins/packageManifest.ts'
import { looksLikeCredentialValue } from '#contract/secrets/credential.ts'
import { isInside } from '#platform/base/isInside.ts'

import { Collection } from './collection.ts'
import { importFailure, linkFailure } from './faults.ts'
import { relocateServers } from './relocate.ts'
import { chunksOf, type Content, exists, readSafe, refuseLinks, status } from './safeFiles.ts'
import { skillId, skillMetadata } from './skillMetadata.ts'

/** What an import would bring, exactly: whoever shows it and whoever installs it goes by the same digest. */
export interface Snapshot {
  /**
   * For a package, the bundle as JSON with its relocated servers; for a JSON source, the file's
   * own text without a byte order mark.
   */
  readonly text: string
  readonly digest: string
  /** By their paths in the package. */
  readonly files: ReadonlyMap<string, Content>
  /** Those that were read to know what the package is, and are not installed. */
  readonly configNames: ReadonlySet<string>
}

export interface Source {
  readonly path: string
  readonly kind: 'plugin' | 'json'
  /** For a package that has no name. */
  readonly fallbackName: string
  /** It is a copy of ours, which lies where we put it. */
  readonly isOwn: boolean
}

/** Where an installation's files and its own data will lie. */
export interface Places {
  readonly root: string
  readonly data: string
}

const record = z.record(z.string(), z.unknown())
/**
 * The first one that exists decides; the others are not read, even when it turns out to be
 * invalid.
 */
const MANIFESTS = ['.codex-plugin/plugin.json', '.claude-plugin/plugin.json', 'plugin.json']

export async function takeSnapshot(source: Source, places: Places, signal: AbortSignal, progress: () => void): Promise<Snapshot> {
  signal.throwIfAborted()
  if (!source.isOwn) await refuseLinks(source.path)
  // Later checks compare real paths with this root, so it has to be free of links itself.
  const path = await realpath(source.path)
  if (source.kind === 'json') {
    const text = withoutMark(await readSafe(dirname(path), path, PLUGIN_CONFIG_MAX_BYTES, signal))
    // Called only for its failure: the text has to be a JSON object, but is kept as written.
    objectOf(text)
    return { text, digest: createHash('sha256').update(text).digest('hex'), files: new Map(), configNames: new Set() }
  }
  return new PackageReader(path, source.fallbackName, signal, progress).read(places)
}

const withoutMark = (bytes: Buffer): string => bytes.toString('utf8').replace(/^\uFEFF/, '')

function objectOf(text: string): Record<string, unknown> {
  try {
    return record.parse(JSON.parse(text))
  } catch {
    throw importFailure()
  }
}

/** Reads one package, from its manifest to the files that its servers and skills need. */
class PackageReader {
  readonly #root: string
  readonly #fallbackName: string
  readonly #signal: AbortSignal
  readonly #files: Collection
  readonly #configNames = new Set<string>()
  readonly #components: PluginComponent[] = []
  readonly #skills: PluginSkill[] = []

  constructor(root: string, fallbackName: string, signal: AbortSignal, progress: () => void) {
    this.#root = root
    this.#fallbackName = fallbackName
    this.#signal = signal
    this.#files = new Collection(root, signal, progress)
  }

  /**
   * The settings are taken from the servers as the package wrote them, and relocation follows,
   * since it replaces the root and data placeholders with installed places. Files required by the
   * servers join the collection before the digest is taken over it.
   */
  async read(places: Places): Promise<Snapshot> {
    const manifest = await this.#manifest()
    const application = await this.#application()
    await this.#readSkills()
    const servers = application ? applicationServer(application) : await this.#servers(manifest)
    const config = this.#settings(manifest, servers)
    await this.#tellUnsupported(manifest, application !== undefined)
    // Parts that are unsupported count as components too, so a package with only such parts passes
    // here.
    if (!manifest && !application && this.#components.length === 0) throw importFailure('manifest_not_found')
    const bundle = this.#bundle(manifest, application, config)
    // Added before the digest, so the generated list of skills is covered by it like any other
    // file.
    this.#files.add('.veskbot-plugin.json', Buffer.from(JSON.stringify({ schemaVersion: 1, name: bundle.name, skills: bundle.skills })))
    const { servers: mcpServers, required } = await relocateServers(servers, this.#root, places)
    for (const name of required) await this.#files.require(name)
    // The bundle was made with empty mcpServers, which the relocated ones replace here. As these
    // can contain installed paths, the same package can get another digest for other places.
    const text = JSON.stringify({ ...bundle, mcpServers })
    if (Buffer.byteLength(text) > PLUGIN_CONFIG_MAX_BYTES) throw importFailure('file_too_large')
    return { text, digest: await digestOf(text, this.#files.all, this.#signal), files: this.#files.all, configNames: this.#configNames }
  }

  async #manifest(): Promise<PackageManifest | undefined> {
    for (const name of MANIFESTS) {
      if (!(await exists(join(this.#root, name)))) continue
      try {
        return parseClaudePluginManifest(await this.#configuration(name))
      } catch (error) {
        // Only a manifest of the wrong shape becomes an import failure here; cancellation, links
        // and the like keep their own error.
        throw error instanceof z.ZodError ? importFailure() : error
      }
    }
    return undefined
  }

  async #application(): Promise<PortableApplication | undefined> {
    const path = join(this.#root, 'veskbot.json')
    if (!(await exists(path))) return undefined
    const about = objectOf(withoutMark(await readSafe(this.#root, path, PLUGIN_CONFIG_MAX_BYTES, this.#signal)))
    // A veskbot.json of some other format is not an error: the package is then read as a plain
    // plugin.
    if (about['format'] !== 'veskbot-application') return undefined
    const application = PortableVeskBotApplicationSchema.parse(about)
    this.#files.add('veskbot.json', Buffer.from(JSON.stringify(application)))
    this.#configNames.add('veskbot.json')
    return application
  }

  /** A file that says what the package is. */
  async #configuration(name: string): Promise<Record<string, unknown>> {
    const path = resolve(this.#root, name)
    const own = relative(this.#root, path)
    // The name may come from the manifest, so it must stay within the root, name something below
    // it and touch no excluded entry; only its first part is judged as a top-level one.
    if (!isInside(this.#root, path) || own === '' || own.split(sep).some((part, index) => isExcludedPluginEntry(part, index === 0))) throw importFailure()
    if (!(await exists(path))) throw importFailure('manifest_not_found')
    const bytes = await readSafe(this.#root, path, PLUGIN_CONFIG_MAX_BYTES, this.#signal)
    this.#files.add(own, bytes)
    this.#configNames.add(own)
    return objectOf(withoutMark(bytes))
  }

  async #readSkills(): Promise<void> {
    for (const { name, isDirectory } of await this.#entries('skills')) {
      const file = join(this.#root, 'skills', name, 'SKILL.md')
      if (isDirectory && !isExcludedPluginEntry(name, false) && (await exists(file))) await this.#addSkill(file, 'skill', name)
    }
    const single = join(this.#root, 'SKILL.md')
    // The root's own SKILL.md counts only when the skills folder gave nothing. A skill held back
    // for a secret has left a component, so it also rules this out.
    if (this.#skills.length === 0 && this.#components.length === 0 && (await exists(single))) await this.#addSkill(single, 'skill', basename(this.#root))
    for (const { name, isDirectory } of await this.#entries('commands')) {
      // "Review.MD" gives the fallback name "Review"; folders below commands are not entered.
      if (!isDirectory && /\.md$/i.test(name)) await this.#addSkill(join(this.#root, 'commands', name), 'command', name.slice(0, -extname(name).length))
    }
  }

  async #entries(folder: string): Promise<{ name: string; isDirectory: boolean }[]> {
    const path = join(this.#root, folder)
    if (!(await exists(path))) return []
    if ((await status(path)).isSymbolicLink()) throw linkFailure(folder)
    const entries = await readdir(path, { withFileTypes: true })
    const link = entries.find((entry) => entry.isSymbolicLink())
    // One link fails the whole import rather than being skipped; sockets and other special entries
    // are left out below.
    if (link) throw linkFailure(`${folder}/${link.name}`)
    return entries.filter((entry) => entry.isDirectory() || entry.isFile()).map((entry) => ({ name: entry.name, isDirectory: entry.isDirectory() }))
  }

  async #addSkill(path: string, kind: 'skill' | 'command', fallback: string): Promise<void> {
    const bytes = await readSafe(this.#root, path, PLUGIN_CONFIG_MAX_BYTES, this.#signal)
    const text = bytes.toString('utf8')
    const own = relative(this.#root, path)
    const shown = own.replaceAll(sep, '/')
    if (looksLikeCredentialValue(text)) {
      // A skill that seems to contain a credential is reported but does not fail the import, and
      // its files are not collected here.
      this.#components.push({ kind, name: fallback, path: shown, status: 'unsupported', reason: 'secret' })
      return
    }
    const id = skillId(fallback)
    // Ids come from the folder or file name, so "My Skill" and "my-skill" both give "my-skill" and
    // are refused, as are a skill and a command of one name.
    if (this.#skills.some((skill) => skill.id === id)) throw importFailure()
    const about = skillMetadata(text, fallback)
    this.#skills.push({ id, kind, path: shown, ...about })
    this.#components.push({ kind, name: about.name, path: shown, status: 'import' })
    // A skill hands over its whole folder, which for a SKILL.md in the root is the package itself;
    // a command is a single file.
    if (kind === 'skill') await this.#files.collect(dirname(path))
    else this.#files.add(own, bytes)
  }

  async #servers(manifest: PackageManifest | undefined): Promise<Record<string, unknown>> {
    const all: Record<string, unknown> = {}
    const merge = (servers: unknown, component: Pick<PluginComponent, 'name' | 'path'>): void => {
      for (const [name, server] of Object.entries(record.parse(servers))) {
        // Two sources may not define the same server; neither silently wins.
        if (Object.hasOwn(all, name)) throw importFailure('mcp_duplicate')
        all[name] = server
      }
      this.#components.push({ kind: 'mcp', ...component, status: 'import' })
    }
    const fromFile = async (name: string): Promise<void> => {
      const configuration = await this.#configuration(name)
      merge(configuration['mcpServers'] ?? configuration, { name, path: name })
    }
    const hasOwn = await exists(join(this.#root, '.mcp.json'))
    if (hasOwn) await fromFile('.mcp.json')
    const named = manifest?.mcpServers
    if (typeof named === 'object') merge(named, { name: 'plugin.json mcpServers' })
    if (typeof named !== 'string') return all
    if (isAbsolute(named) || named.includes('${')) throw importFailure()
    const path = resolve(this.#root, named)
    if (!isInside(this.#root, path)) throw importFailure('path_outside_plugin')
    // Skipped when the manifest names the .mcp.json that was read already, as a second reading
    // would meet its own servers as duplicates.
    if (!hasOwn || path !== join(this.#root, '.mcp.json')) await fromFile(named)
    return all
  }

  #settings(manifest: PackageManifest | undefined, servers: Readonly<Record<string, unknown>>): PluginConfigField[] {
    const declared = Object.entries(manifest?.userConfig ?? {}).map(([key, declaration]): PluginConfigField => {
      const field = readField(key, declaration)
      const options = optionsOf(declaration)
      return {
        ...field, title: pluginText(declaration['title']) ?? key, description: pluginText(declaration['description']) ?? key,
        ...(options && !field.sensitive && { options }),
      }
    })
    const implicit = [...implicitPluginConfigKeys(servers, new Set(declared.map(({ key }) => key)))]
    // Nothing is known of an undeclared key but its name, so it becomes a required, sensitive
    // text.
    const fields = [...declared, ...implicit.map((key): PluginConfigField => ({ key, type: 'string', title: key, description: '', sensitive: true, required: true }))]
    for (const { title } of fields) this.#components.push({ kind: 'setting', name: title, status: 'import' })
    return fields
  }

  async #tellUnsupported(manifest: PackageManifest | undefined, isApplication: boolean): Promise<void> {
    const experimental = record.safeParse(manifest?.['experimental']).data ?? {}
    for (const { path, kind, reason, field } of unsupportedClaudePluginComponents) {
      if (kind === 'veskbot' && isApplication) continue
      const isDeclared = [manifest ?? {}, experimental].some((about) => Object.hasOwn(about, field))
      if (isDeclared || (await exists(join(this.#root, path)))) this.#components.push({ kind, name: path, path, status: 'unsupported', reason })
    }
    for (const kind of ['skill', 'command'] as const) {
      // Skills and commands are found by their place in the package, so manifest fields that list
      // them are only reported.
      if (manifest?.[`${kind}s`] !== undefined) this.#components.push({ kind, name: `plugin.json ${kind}s`, status: 'unsupported', reason: 'not-supported' })
    }
  }

  /**
   * An application's id and card description win over the manifest; an empty manifest name falls
   * through to the fallback and then to the folder's name. A missing version becomes 0.0.0, which
   * versionDeclared tells apart from a stated one.
   */
  #bundle(manifest: PackageManifest | undefined, application: PortableApplication | undefined, config: PluginConfigField[]): PluginBundle {
    return ClaudePluginBundleSchema.parse({
      veskbotClaudePlugin: 1,
      name: application?.id ?? (manifest?.name || this.#fallbackName || basename(this.#root)),
      version: manifest?.version ?? '0.0.0',
      versionDeclared: manifest?.version !== undefined,
      description: application?.card.description.zh ?? manifest?.description ?? 'Imported Claude Code plugin',
      application: application !== undefined,
      ...(application && { applicationId: application.id, applicationCard: application.card }),
      mcpServers: {}, skills: this.#skills, config, components: this.#components,
    })
  }
}

/** Its settings are filled in by nobody but the package itself. */
const applicationServer = ({ id, server: { entry, env, networkDomains } }: PortableApplication): Record<string, unknown> =>
  ({ [id]: { command: 'node', args: [`\${CLAUDE_PLUGIN_ROOT}/${entry}`], env, networkDomains } })

function readField(key: string, declaration: unknown): PluginConfigField {
  try {
    return normalizePluginConfigField(key, declaration)
  } catch {
    throw importFailure()
  }
}

const value = z.union([z.string(), z.number(), z.boolean()])

function optionsOf({ options, enum: values }: Readonly<Record<string, unknown>>): PluginConfigField['options'] {
  // Entries without a usable value or label drop out one by one; an options array, even one left
  // empty, keeps enum from being used.
  if (Array.isArray(options)) {
    return options.flatMap((option) => {
      const { data } = z.looseObject({ value, label: z.unknown() }).safeParse(option)
      const label = pluginText(data?.label)
      return data && label !== undefined ? { value: data.value, label } : []
    })
  }
  // An enum of 1 and "a" gives the labels "1" and "a". A value of false or 0 survives, because ??
  // replaces only a missing result.
  return Array.isArray(values) ? values.flatMap((each) => value.safeParse(each).data ?? []).map((each) => ({ value: each, label: String(each) })) : undefined
}

async function digestOf(text: string, files: ReadonlyMap<string, Content>, signal: AbortSignal): Promise<string> {
  const hash = createHash('sha256').update(text)
  // Sorting makes the digest independent of the order in which files were added.
  for (const [name, content] of [...files].sort(([a], [b]) => a.localeCompare(b))) {
    // The zero bytes mark where name and content end; without them "ab" holding "c" and "a"
    // holding "bc" would hash alike.
    hash.update(name).update('\0')
    for await (const chunk of chunksOf(content, signal)) hash.update(chunk)
    hash.update('\0')
  }
  return hash.digest('hex')
}
