import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'

import { parse as parseToml } from 'smol-toml'
import * as z from 'zod'

import type { DiscoverySourceId } from '#contract/discovery/source.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

/** A server as another tool on this computer has it, in the form that most of them share. */
export interface FoundServer {
  readonly name: string
  readonly server: Readonly<Record<string, unknown>>
  /** Changes with the tool's own file. */
  readonly file: string
}

export interface FoundSource {
  readonly id: DiscoverySourceId
  readonly name: string
  readonly isInstalled: boolean
  readonly servers: readonly FoundServer[]
  readonly plugins: readonly FoundPlugin[]
}

/** A package that another tool has installed. */
export interface FoundPlugin {
  readonly name: string
  readonly path: string
  readonly contains: { readonly mcp: boolean; readonly skills: boolean }
}

const MAX_BYTES = 4 * 1024 * 1024

const record = z.record(z.string(), z.unknown())
const servers = z.record(z.string(), record)
const texts = z.array(z.string())

/** Where each tool keeps its connections, below the person's home. */
const tools: readonly { id: DiscoverySourceId; name: string; files: Readonly<Record<string, (text: string) => Readonly<Record<string, Record<string, unknown>>>>> }[] = [
  { id: 'claude-code', name: 'Claude Code', files: { '.claude.json': (text) => mapOf(JSON.parse(text), 'mcpServers') } },
  { id: 'codex', name: 'Codex', files: { '.codex/config.toml': (text) => mapOf(parseToml(text), 'mcp_servers') } },
  { id: 'cursor', name: 'Cursor', files: { '.cursor/mcp.json': (text) => mapOf(JSON.parse(withoutComments(text)), 'mcpServers') } },
  { id: 'vesk', name: 'vesk', files: {} },
  {
    id: 'opencode', name: 'OpenCode',
    files: Object.fromEntries(['opencode.json', 'opencode.jsonc'].map((name) => [`.config/opencode/${name}`, (text: string) => mapOf(JSON.parse(withoutComments(text)), 'mcp')])),
  },
]

/** Reads what other tools on this computer are connected to. A file that can't be read tells nothing. */
export const readSources = (home: string): Promise<FoundSource[]> => Promise.all(tools.map(async ({ id, name, files }) => {
  const found = await Promise.all(Object.entries(files).map(async ([path, parse]) => {
    const text = await unlessMissing(readFile(join(home, path), 'utf8')).catch(() => undefined)
    if (text === undefined) return undefined
    try {
      return text.length > MAX_BYTES ? [] : Object.entries(parse(text)).map(([server, configuration]) => ({ name: server, server: plainForm(configuration), file: path }))
    } catch {
      return []
    }
  }))
  const plugins = id === 'claude-code' ? await readPlugins(home) : []
  return { id, name, isInstalled: found.some((each) => each !== undefined), servers: found.flatMap((each) => each ?? []), plugins }
}))

const installed = z.looseObject({ installPath: z.string() })
const pluginList = z.looseObject({ plugins: z.record(z.string(), z.union([installed, z.array(installed)])) })

async function readPlugins(home: string): Promise<FoundPlugin[]> {
  const text = await unlessMissing(readFile(join(home, '.claude/plugins/installed_plugins.json'), 'utf8')).catch(() => undefined)
  const { data } = pluginList.safeParse(parsed(text))
  return Promise.all(Object.entries(data?.plugins ?? {}).flatMap(([name, entry]) => [entry].flat().slice(0, 1).map(async ({ installPath: path }) => {
    const has = async (part: string): Promise<boolean> => (await unlessMissing(stat(join(path, part))).catch(() => undefined)) !== undefined
    return { name: name.replace(/@.*$/, ''), path, contains: { mcp: await has('.mcp.json'), skills: (await has('skills')) || (await has('commands')) } }
  })))
}

function parsed(text: string | undefined): unknown {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return undefined
  }
}

const mapOf = (configuration: unknown, key: string): Readonly<Record<string, Record<string, unknown>>> => servers.safeParse(record.parse(configuration)[key]).data ?? {}

/** The few things that decide how a server is started. */
function plainForm({ command, args, env, environment, cwd, url, headers, http_headers: httpHeaders, bearer_token_env_var: tokenName }: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const line = texts.safeParse(command).data
  const [program, ...own] = line ?? []
  const sent = headers ?? httpHeaders
  const withToken = typeof tokenName === 'string' ? { ...record.safeParse(sent).data, Authorization: `Bearer \${${tokenName}}` } : sent
  const fields = url === undefined
    ? { command: line ? program : command, args: line ? own : args, env: env ?? environment, cwd }
    : { url, headers: withToken }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
}

/** Some of these files have comments, which texts such as addresses only seem to have. */
const withoutComments = (text: string): string =>
  text.replaceAll(/("(?:[^"\\]|\\.)*")|\/\/[^\n]*|\/\*[\s\S]*?\*\//g, (_, quoted: string | undefined) => quoted ?? '').replaceAll(/("(?:[^"\\]|\\.)*")|,(?=\s*[}\]])/g, (_, quoted: string | undefined) => quoted ?? '')
