/*
 * Checks one program's name and arguments against fixed patterns and adds warnings, network flags
 * and host names to the shared Findings. Arguments are taken as plain texts, without regard to
 * which option they belong to. Nothing is returned or taken back, so a single match holds for the
 * whole command, and a warning also keeps it from being `readonly`.
 */
import type { Findings } from './findings.ts'
import { downloaders, installers, networked, systemPrograms } from './programs.ts'

const PRIVILEGED = /^(?:sudo|doas|su|pkexec|run0|setcap|nsenter|chroot)$/
const CONTAINERS = /^(?:docker|docker-compose|podman|nerdctl)$/
const STAYING = /^(?:nohup|setsid|disown|at|batch|screen|tmux)$/
/**
 * Tested on the first argument alone: `list-units` only looks, `restart` doesn't.
 */
const LOOKING = /^(?:-l|--?h(?:elp)?|--version|cat|find|get|info|is-.+|list.*|print|read|show.*|status)$/
/**
 * `.` and `.*` are here because, as patterns for `pkill`, they match every name, that of the first
 * process included.
 */
const FIRST_PROCESS = /^(?:init|systemd|launchd|\.\*?)$/

const GIT_ACTION = /^(?:clone|fetch|pull|push|ls-remote|submodule|reset)$/

/** Adds what deserves a second look, and where the program goes in the network. */
export function findDangers(name: string, args: readonly string[], findings: Findings): void {
  const { warnings } = findings
  const action = args.find((arg) => !arg.startsWith('-')) ?? ''
  if (PRIVILEGED.test(name)) warnings.add('privilege_escalation')
  if (CONTAINERS.test(name)) warnings.add('docker_access')
  if (STAYING.test(name)) warnings.add('command_background_confirmation')
  if (/^(?:shutdown|reboot|halt|poweroff|telinit)$/.test(name)) warnings.add('shutdown')
  if (/^systemctl$/.test(name) && /^(?:poweroff|reboot|halt|suspend|hibernate|kexec)$/.test(action)) warnings.add('shutdown')
  const isSystem = systemPrograms.has(name) || name.startsWith('mkfs')
  if (isSystem && args.length > 0 && !LOOKING.test(args[0] ?? '')) warnings.add('system_settings')

  // In `kill -9 -1` the `-1` is at position 1 and means every process. In `kill -1 5` it comes
  // first and is the signal, so only `5` is a target.
  const targets = args.filter((arg, index) => !arg.startsWith('-') || (name === 'kill' && index > 0 && arg === '-1'))
  if (name === 'kill' && targets.some((target) => target === '1' || target === '-1')) warnings.add('kill_init')
  if (/^(?:pkill|killall)$/.test(name) && targets.some((target) => FIRST_PROCESS.test(target))) warnings.add('kill_init')
  if (name === 'killall5' || (/^(?:pkill|killall)$/.test(name) && targets.length === 0)) warnings.add('killall_without_target')

  // `pacman` names its actions by options such as `-S`, which `action` skips.
  const installing = name === 'pacman' ? (args[0] ?? '') : action
  if (installers.get(name)?.test(installing) || (name === 'yarn' && args.length === 0)) {
    warnings.add('command_install_confirmation')
    findings.network = true
  }
  if (networked.has(name)) findings.network = true
  if (downloaders.has(name)) findings.downloads = true
  if (name === 'git') findGitDangers(args, findings)
  for (const arg of args) {
    const host = hostIn(arg, networked.has(name) || name === 'git')
    if (host) findings.domains.add(host.toLowerCase())
  }
}

function findGitDangers(args: readonly string[], findings: Findings): void {
  const { warnings } = findings
  const action = args.find((arg) => GIT_ACTION.test(arg))
  if (action && action !== 'reset') findings.network = true
  // A refspec with `+` in front forces and one with `:` deletes, so `git push origin +main` counts
  // just as `git push -f` does.
  if (action === 'push' && args.some((arg) => /^(?:-[a-z]*[fd]|--force|--mirror|--delete|[+:])/.test(arg))) warnings.add('force_push')
  const isRemote = args.some((arg) => /^(?:origin|upstream|refs\/remotes)\/|@\{u/.test(arg))
  if (action === 'reset' && args.includes('--hard') && isRemote) warnings.add('hard_remote_reset')
}

/** Programs for the network also take a name alone, as in "example.com/a" or "me@example.com:a". */
function hostIn(arg: string, takesNames: boolean): string | undefined {
  const url = /\b(?:https?|ftp|wss?|ssh|git):\/\/(?:[^/\s@]*@)?(\[[^\]]+\]|[^/:\s?#'"]+)/i.exec(arg)
  const name = takesNames ? /^(?:[\w.-]+@)?([a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}|\d+(?:\.\d+){3})(?::|\/|$)/i.exec(arg) : undefined
  return url?.[1] ?? name?.[1]
}
