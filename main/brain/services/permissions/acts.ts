/*
 * Turns what a tool call says it wants into a list of acts, each with the category under which it
 * is judged. Paths are resolved against the primary working folder and followed to their real
 * target before their place is looked up. A command line is analyzed and gives one command act
 * plus a site act for each host that it doesn't serve itself. An address that isn't acceptable
 * throws, and then no acts come back at all.
 */
import { stat } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { dirname, resolve } from 'node:path'

import type { Category } from '#contract/permissions/category.ts'
import type { PermissionsSettings } from '#contract/permissions/settings.ts'
import type { ToolPolicy } from '#contract/tools/definition.ts'
import { ExecError } from '#platform/base/execError.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { analyzeCommand } from '#platform/commandLine/analyze.ts'
import { programPlaces } from '#platform/sandbox/places.ts'
import { checkedUrl, hostOf } from '#platform/web/target.ts'

import type { WantedCommand, Wants } from '../../tools/wants.ts'
import type { Act, ActOf } from './act.types.ts'
import { digestOf } from './digestOf.ts'
import { dockerCommandOf } from './dockerCommand.ts'
import { programsOf } from './exceptions.ts'
import type { Places } from './places.ts'
import { categoryOf } from './rules.ts'
import { portsOf } from './sites.ts'
import { sshCommandOf } from './sshCommand.ts'
import type { SshPlaces } from './sshHosts.ts'

interface CommandSettings extends Pick<PermissionsSettings, 'sshHosts' | 'dockerRuntime'> {
  /** Asked only for a command that goes to a host. */
  readonly sshPlaces: () => SshPlaces
}

/** Finds out what a call would really touch: links are followed, and commands are read. */
export async function actsOf({ category, operation }: ToolPolicy, wants: Wants, places: Places, settings: CommandSettings): Promise<Act[]> {
  const { reads = [], writes = [], urls = [], search, command, secrets = [], paidModel, connection, send } = wants
  const own = categoryOf(category)
  // The place is looked up for the real target and not for the wanted path, so a link in the
  // working folder that leads elsewhere is judged by where it leads.
  const path = async (kind: 'read' | 'write', wanted: string): Promise<Act> => fileAct(kind, await realTarget(resolve(places.workplace.primary, wanted)), own, places)
  const acts: Act[] = [
    ...(await Promise.all([...reads.map((each) => path('read', each)), ...writes.map((each) => path('write', each))])),
    ...urls.map((url) => siteAct(url, operation === 'read')),
    ...(search?.urls ?? []).map((url): Act => ({ ...siteAct(url, true), query: search?.query ?? '' })),
    ...(command ? await commandActs(command, places, { ...settings, usesSecrets: secrets.length > 0 }) : []),
    ...secrets.map((secret): Act => ({ kind: 'secret', category: 'run_command', ...secret })),
  ]
  // Paid models fall under web whatever the tool's own category is.
  if (paidModel) acts.push({ kind: 'paidModel', category: 'web', provider: paidModel.provider, model: paidModel.id })
  if (connection) acts.push({ kind: 'connection', category: own, ...connection })
  if (send) acts.push({ kind: 'send', category: 'send_out', targetDigest: digestOf(send.target), ...send })
  // What a tool doesn't tell anything about is decided by its kind.
  return acts.some((act) => act.category === own) ? acts : [{ kind: 'action', category: own }, ...acts]
}

function fileAct(kind: 'read' | 'write', path: string, own: Category, places: Places): Act {
  const place = places.of(path, kind)
  // The place outranks the tool: listing a folder of AI settings is read_ai_config and not
  // list_dir. For a write this value goes unused, as the category is then write_file everywhere.
  const reading = place === 'aiConfig' ? 'read_ai_config' : own === 'list_dir' ? 'list_dir' : 'read_file'
  return { kind, category: kind === 'write' ? 'write_file' : reading, path, place, root: places.rootOf(path) }
}

export function siteAct(text: string, onlyReads: boolean): ActOf<'site'> {
  const url = URL.parse(text)
  // Only http and https pass, and an address that carries a user name or password is refused, as
  // is text that doesn't parse.
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) throw new ExecError('web_blocked', 'unsupported_url')
  return { kind: 'site', category: 'web', origin: url.origin, host: hostOf(url), isPublic: isPublic(text), onlyReads }
}

/**
 * `checkedUrl` tells its verdict by throwing. Here that becomes a plain false, so such a site
 * still gets its act and is marked as not public.
 */
function isPublic(url: string): boolean {
  try {
    checkedUrl(url)
    return true
  } catch {
    return false
  }
}

async function commandActs({ line, cwd: wantedFolder = '.', isBackground = false, usesNetwork = false, servedPorts = [], outside }: WantedCommand, places: Places, { sshHosts = {}, sshPlaces, dockerRuntime, usesSecrets }: CommandSettings & { readonly usesSecrets: boolean }): Promise<Act[]> {
  const cwd = await realTarget(resolve(places.workplace.primary, wantedFolder))
  const analysis = await analyzeCommand(line, { cwd, home: homedir() })
  // A command may talk to a server that it starts itself. With 3000 as the served port, a line
  // that reaches localhost:3000 names no site; if it reaches localhost:5432 too, not every port is
  // served and localhost stays in the list.
  const isServed = (host: string): boolean => /^(?:localhost|127\.0\.0\.1)$/.test(host) && portsOf(line, host).every((port) => servedPorts.includes(Number(port)))
  const domains = analysis.domains.filter((host) => !isServed(host))
  const [reads, writes] = await Promise.all([analysis.reads, analysis.writes].map((paths) => Promise.all(paths.map(async (path) => realTarget(path.replace(/\/\*$/, ''))))))
  const system = [...programPlaces(process.env.PATH ?? ''), '/dev', '/proc', ...TEMPORARY]
  const isSystem = (path: string): boolean => system.some((folder) => isInside(folder, path))
  // Narrower than `isSystem` on purpose of writing: folders of programs may be read without being
  // listed as outside, but a write into them is still listed.
  const isTemporary = (path: string): boolean => ['/dev', ...TEMPORARY].some((folder) => isInside(folder, path))
  const [readAt, writtenAt] = [[cwd, ...(reads ?? [])].map((path) => ({ path, place: places.of(path, 'read') })), (writes ?? []).map((path) => ({ path, place: places.of(path, 'write') }))]
  const outsideWrites = writtenAt.filter(({ path, place }) => place === 'outside' && !isTemporary(path)).map(({ path }) => path)
  // `closed` depends on the direction: AI settings count when read, read-only and skill places
  // when written. `removesRoot` holds when a working folder lies within a deleted path, so
  // deleting /home/a counts for the root /home/a/work. `usesNetwork` stays false when the only
  // hosts found are served by the command itself, but is true when the analysis sees network use
  // and can name no host.
  const command: ActOf<'command'> = {
    kind: 'command', category: 'run_command', line, cwd, root: places.rootOf(cwd), analysis,
    outsideReads: unique(readAt.filter(({ path, place }) => place === 'outside' && !isSystem(path)).map(({ path }) => path)),
    outsideWrites: unique(await Promise.all(outsideWrites.map(existingPart))),
    closed: unique([...readAt.filter(({ place }) => place === 'closed' || place === 'aiConfig'), ...writtenAt.filter(({ place }) => place === 'closed' || place === 'readonly' || place === 'skill')].map(({ path }) => path)),
    removesRoot: analysis.deletes.some((path) => [...places.workplace.writable, ...places.workplace.readonly].some((root) => isInside(path.replace(/\/\*$/, ''), root))),
    isBackground,
    usesNetwork: usesNetwork || (analysis.network && (analysis.domains.length === 0 || domains.length > 0)),
    servedPorts,
    outside,
    ssh: await sshCommandOf(analysis, sshHosts, sshPlaces),
    docker: await dockerCommandOf(analysis, { runtime: dockerRuntime, usesSecrets }),
  }
  // For other hosts this is false, and spreading false adds no field. For localhost with port 5432
  // the target is "localhost:5432".
  const serviceAt = (host: string) => /^(?:localhost|127\.0\.0\.1)$/.test(host) && { service: { ...programsOf(command), targets: portsOf(line, host).map((port) => `${host}:${port}`) } }
  // The analysis gives bare host names, so https is put in front to build the act. A command's
  // sites are never marked as only read.
  return [command, ...domains.map((host): Act => ({ ...siteAct(`https://${host}`, false), ...serviceAt(host) }))]
}

/** Every command has its own in the sandbox. */
const TEMPORARY = ['/tmp', tmpdir()]

/** What is there can be opened for a command; for what it is to create, the folder around has to be. */
async function existingPart(path: string): Promise<string> {
  // Climbs until something exists: for /data/new/a.txt with only /data there, it gives /data. The
  // root is its own parent, which ends the loop.
  let current = path
  while ((await unlessMissing(stat(current))) === undefined && dirname(current) !== current) current = dirname(current)
  return current
}

/**
 * Keeps the first of equal texts and their order.
 */
const unique = (texts: readonly string[]): string[] => [...new Set(texts)]
