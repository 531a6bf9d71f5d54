/*
 * Rewrites the server definitions of a package so that paths into the package point to where it
 * will be installed. relocateServers passes each command, argument and marked env or header value
 * to relocated, which checks the path against the present folder and gives back the future one. On
 * the way, the paths found inside the package are gathered in one shared set, which the caller
 * gets beside the servers.
 */
import { isAbsolute, join, relative, resolve } from 'node:path'

import * as z from 'zod'

import { PLUGIN_CONFIG_MAX_BYTES } from '#contract/plugins/bundle.ts'
import { hasPluginCommandSubstitution, isExcludedPluginEntry } from '#contract/plugins/packageManifest.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { isInside } from '#platform/base/isInside.ts'

import { importFailure } from './faults.ts'
import { exists } from './safeFiles.ts'
import type { Places } from './snapshot.ts'

const ROOT = /\$\{(?:CLAUDE_)?PLUGIN_ROOT\}/g
const DATA = /\$\{(?:CLAUDE_)?PLUGIN_DATA\}/g
/**
 * Has no g flag, unlike the two above, because test() on a global pattern would remember its
 * position between calls.
 */
const ANY = /\$\{(?:CLAUDE_)?PLUGIN_(?:ROOT|DATA)\}/

const servers = z.record(z.string(), z.record(z.string(), z.unknown()))

/** Makes servers start from the installation's own copy of the package, and tells which of its files they need. */
export async function relocateServers(given: unknown, root: string, places: Places): Promise<{ servers: Record<string, unknown>; required: ReadonlySet<string> }> {
  const { data } = servers.safeParse(given)
  if (!data) throw importFailure()
  const required = new Set<string>()
  const place = (value: unknown): Promise<unknown> => relocated(value, root, places, required)
  const entries = await Promise.all(Object.entries(data).map(async ([name, server]) => {
    const { command, args, env, headers } = server
    if (typeof command === 'string' && hasPluginCommandSubstitution(command)) throw new RpcError(RpcErrorCodes.pluginImportInvalid, 'connector_command_substitution_unsupported')
    const named = async (values: unknown): Promise<unknown> => {
      const { data: map } = z.record(z.string(), z.unknown()).safeParse(values)
      if (!map) return values
      // Only text with a placeholder counts as a path here, so a value such as "./x" stays as
      // written, whereas a command is always looked at.
      return Object.fromEntries(await Promise.all(Object.entries(map).map(async ([key, value]) => [key, typeof value === 'string' && ANY.test(value) ? await place(value) : value])))
    }
    return [name, {
      ...server,
      ...(command !== undefined && { command: await place(command) }),
      ...(Array.isArray(args) && { args: await Promise.all(args.map(async (argument: unknown) => placeArgument(argument, place))) }),
      ...(env !== undefined && { env: await named(env) }), ...(headers !== undefined && { headers: await named(headers) }),
    }] as const
  }))
  const placed = Object.fromEntries(entries)
  if (Buffer.byteLength(JSON.stringify(placed)) > PLUGIN_CONFIG_MAX_BYTES) throw importFailure('file_too_large')
  return { servers: placed, required }
}

/** The path in "--config=./a.json". */
async function placeArgument(argument: unknown, place: (value: unknown) => Promise<unknown>): Promise<unknown> {
  if (typeof argument !== 'string') return argument
  // "--config=./a.json" has its "=" at 8, so start is 9 and "./a.json" is placed; without "="
  // start is 0 and the whole argument is.
  const start = argument.indexOf('=') + 1
  return argument.slice(0, start) + String(await place(argument.slice(start)))
}

async function relocated(value: unknown, root: string, places: Places, required: Set<string>): Promise<unknown> {
  if (typeof value !== 'string') return value
  // Function replacers keep a "$" in a folder name from being read as a replacement pattern.
  const source = value.replaceAll(ROOT, () => root)
  const installed = value.replaceAll(ROOT, () => places.root).replaceAll(DATA, () => places.data)
  if (value.search(DATA) >= 0) return installed
  const target = resolve(root, source)
  const own = relative(root, target)
  const isOwn = isInside(root, target)
  if ((isOwn || !isAbsolute(source)) && refersToExcluded(isOwn ? own : source)) throw importFailure()
  if (!(await exists(target))) {
    // A text such as "node" or "-y" that names no file here stays as it is, but "./run.js" or a
    // text with the root placeholder has to exist.
    if (/^\.\.?\//.test(value) || source !== value) throw importFailure()
    return installed
  }
  if (!isOwn && isAbsolute(source)) {
    // An absolute path outside, such as "/usr/bin/env", stays, but not one that became absolute
    // only through the placeholder, as "${PLUGIN_ROOT}/../x" does.
    if (!isAbsolute(value)) throw importFailure()
    return value
  }
  // An empty text and a single dot name the package itself.
  if (value === '') return value
  if (!isOwn || own === '') throw importFailure('path_outside_plugin')
  required.add(own)
  return join(places.root, own)
}

const refersToExcluded = (value: string): boolean =>
  [value, value.slice(value.indexOf('=') + 1)].some((path) => path.split(/[/\\]/).filter((part) => part !== '' && part !== '.').some((part, index) => isExcludedPluginEntry(part, index === 0)))
