import { resolve } from 'node:path'

import { ExecError } from '#platform/base/execError.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { shellWord } from '#platform/base/shellWord.ts'
import { existing } from '#platform/sandbox/places.ts'
import type { NetworkRules, SandboxRules } from '#platform/sandbox/sandbox.ts'

import { type CommandLeave, type Leave, noLeave } from '../../tools/wants.ts'
import type { Act, ActOf, Circumstances, Judgement } from './act.types.ts'
import { siteAct } from './acts.ts'
import { exceptionsFor, programsOf } from './exceptions.ts'
import { judge } from './judge.ts'
import { outsideCase } from './outside.ts'
import type { Places } from './places.ts'
import { portsOf, siteName } from './sites.ts'
import type { SshCommand } from './sshCommand.ts'

interface Extras {
  readonly judgement: Judgement
  /** Folders that a command may change, too. */
  readonly opened?: readonly string[]
  /** Told the host and port that a command was kept from. */
  readonly onRefused: (target: string) => void
  /** Sends a draft that the person decided about. */
  readonly dispatch?: Leave['send']
}

/** Leave for what was allowed, and for nothing that has taken its place since. */
export function leaveFor(acts: readonly Act[], places: Places, around: Circumstances, { judgement, opened = [], onRefused, dispatch }: Extras): Leave {
  const files = acts.flatMap((act) => (act.kind === 'read' || act.kind === 'write' ? [act] : []))
  const sites = acts.filter((act) => act.kind === 'site')
  const command = acts.find((act) => act.kind === 'command')
  const send = acts.find((act) => act.kind === 'send')
  return {
    async path(wanted) {
      const path = await realTarget(resolve(places.workplace.primary, wanted))
      // What lies in an allowed folder is allowed with it, unless it is a place of its own.
      const isAllowed = files.some((act) => act.path === path || (isInside(act.path, path) && places.of(path, act.kind) === act.place))
      if (!isAllowed) throw new ExecError('authorization_changed')
      return path
    },
    async command() {
      if (!command || (await realTarget(command.cwd)) !== command.cwd) throw new ExecError('authorization_changed')
      const { cwd } = command
      const record = recordOf(command, judgement, opened)
      if (command.ssh && !command.ssh.refusal) return { ...sshLeave(cwd, command.ssh, places, around), record }
      if (command.docker && !command.docker.refusal && !outsideCase(command, around)) return { cwd, record, rules: undefined, line: `DOCKER_HOST=${shellWord(command.docker.host)} ${command.line}` }
      if (!around.isolation.available || outsideCase(command, around)) return { cwd, record, rules: undefined }
      const excepted = await exceptedPlaces(command, places, around)
      const { network, ...rules } = sandboxRules({ ...command, outsideWrites: [...command.outsideWrites, ...opened, ...excepted] }, sites, places, around)
      return { cwd, record, rules: { ...rules, ...(network && { network: { ...network, onRefused } }) } }
    },
    secrets: acts.flatMap((act) => (act.kind === 'secret' ? [{ name: act.name, revision: act.revision }] : [])),
    // Without a draft it was allowed beforehand, as it stands.
    send: dispatch ?? ((deliver) => (send ? deliver(send.content) : noLeave.send(deliver))),
    web: sites.length === 0 ? noLeave.web : {
      approvedOrigins: sites.flatMap(({ isPublic, origin }) => (isPublic ? [] : [origin])),
      mayVisit(url) {
        const isSame = sites.some(({ host, origin, isPublic }) => (isPublic ? siteName(host) === siteName(url.hostname) : origin === url.origin))
        // A redirect may lead where the Bot could have gone by itself.
        if (!isSame && judge([siteAct(url.href, sites.every(({ onlyReads }) => onlyReads))], around).decision !== 'allow') throw new ExecError('web_blocked', 'domain_denied')
      },
    },
  }
}

const MAX_RECORDED = 16

function recordOf({ analysis: { programs, reads, writes } }: ActOf<'command'>, { explanation, risk, decision }: Judgement, opened: readonly string[]): CommandLeave['record'] {
  const paths = (all: readonly string[]): string[] => all.filter((path) => path.length <= 4096).slice(0, MAX_RECORDED)
  const steps = [...explanation.map(({ code }) => code), ...(decision === 'ask' ? ['approval_user_allowed'] : [])]
  return {
    risk, policySteps: steps.slice(-200), programs: programs.slice(0, MAX_RECORDED), commandReads: paths(reads), commandWrites: paths(writes),
    ...(opened.length > 0 && { writeRoots: paths(opened) }),
  }
}

/** Nothing but that one call runs there, so that it may read the key; and it reaches that host alone. */
function sshLeave(cwd: string, { line, agent, target: { hostname, port, key, knownHosts } }: Extract<SshCommand, { line: string }>, places: Places, { isolation }: Circumstances): CommandLeave {
  const rules: SandboxRules = {
    cwd, writable: [], readable: [key, knownHosts], sockets: agent === undefined ? [] : [agent], hidden: places.hidden, network: { allow: [], local: [`${hostname}:${port}`] },
  }
  // Only macOS lets a sandbox reach the agent. All that the line does elsewhere is to run that one call.
  return { cwd, line, rules: isolation.available && (agent === undefined || process.platform === 'darwin') ? rules : undefined }
}

/** Where the command's programs may write for good, as far as it is still there and still is what it was. */
async function exceptedPlaces(command: ActOf<'command'>, places: Places, { exceptions }: Circumstances): Promise<string[]> {
  const paths = exceptionsFor(exceptions.writes, programsOf(command), ({ path }) => path)
  return (await existing(paths)).filter((path) => paths.includes(path) && places.of(path, 'write') === 'outside')
}

function sandboxRules(command: ActOf<'command'>, sites: readonly ActOf<'site'>[], places: Places, { settings, exceptions }: Circumstances): SandboxRules {
  const { cwd, outsideReads, outsideWrites, usesNetwork, servedPorts } = command
  const { workplace } = places
  const isReadonly = settings.levels.write_file === 'never'
  const isOnline = usesNetwork || settings.levels.web === 'always'
  const network = isOnline ? networkRules(command.line, sites, settings.network) : { allow: [], local: [] }
  const programs = programsOf(command)
  const services = settings.levels.web === 'never' ? [] : exceptionsFor(exceptions.localServices, programs, ({ target }) => target)
  const [sockets = [], ports = []] = [true, false].map((isSocket) => services.filter((target) => target.startsWith('/') === isSocket))
  const local = [...network.local, ...ports, ...servedPorts.map((port) => `127.0.0.1:${port}`)]
  return {
    cwd,
    writable: [...(isReadonly ? [] : workplace.writable), ...outsideWrites],
    readable: [...(isReadonly ? workplace.writable : []), ...workplace.readonly, ...outsideReads, ...places.gitEntries()],
    sockets,
    systemServices: exceptionsFor(exceptions.systemServices, programs, ({ service }) => service),
    hidden: places.hidden,
    // Many programs reach the network without saying so, and fail slowly where there is none.
    ...((isOnline || local.length > 0) && { network: { ...network, local } }),
  }
}

/** Sites that the line names were decided about one by one, so that it gets no others. */
function networkRules(line: string, sites: readonly ActOf<'site'>[], { allowAll, domains }: Circumstances['settings']['network']): NetworkRules & { readonly local: readonly string[] } {
  const [named = [], local = []] = [true, false].map((isPublic) => sites.filter((site) => site.isPublic === isPublic).map(({ host }) => host))
  const below = (hosts: readonly string[]): string[] => hosts.flatMap((host) => [host, `*.${host}`])
  return {
    allow: named.length > 0 ? below(named) : allowAll ? 'public' : below(domains),
    local: local.flatMap((host) => portsOf(line, host).map((port) => `${host}:${port}`)),
  }
}
