/*
 * Turns the state and results of shell commands into sentences for a model, both for commands that
 * it waits for and for those in the background. Two helpers carry the background part: one
 * shortens a command to a single line, the other words its end, and the same pair serves the state
 * listing and the message that begins a run. Nothing is kept here between calls. Long output is
 * never repeated in full by the state listing, which names the log path of an ended command
 * instead.
 */
import type { CommandEnd } from '#platform/sandbox/sandbox.ts'
import type { StoredBackgroundCommand } from '#store/runs/backgroundCommandsRepo.ts'

interface RunningCommand {
  readonly id: string
  readonly ports: readonly number[]
}

/**
 * One decimal below ten seconds, none from there on: 1500 gives "1.5 s" and 12345 gives "12 s".
 * The choice is made before rounding, so 9999 still gives "10.0 s".
 */
const seconds = (ms: number): string => `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`

/**
 * Keeps listings to one short line per command.
 */
const brief = (line: string): string => {
  const [first = ''] = line.split('\n', 1)
  // The ellipsis marks either kind of loss: a first line over 100 characters, or further lines
  // that were dropped. A single line of 100 characters stays whole, one of 101 becomes 99 and the
  // ellipsis, and a short first line with others after it keeps its text and gains the ellipsis.
  return first.length > 100 || first !== line ? `${first.slice(0, 99)}…` : first
}

/**
 * Returns a phrase that continues "The background command …". The status is tested first, so a
 * stop reason counts only for a command that did not exit by itself.
 */
function howItEnded({ status, exitCode, stopReason }: Pick<StoredBackgroundCommand, 'status' | 'exitCode' | 'stopReason'>): string {
  if (status === 'exited') return `ended with exit code ${exitCode}`
  if (stopReason === 'time_limit') return 'was stopped because its time was up'
  if (stopReason === 'exposed') return 'was stopped because other computers could reach it: let it listen on 127.0.0.1 only'
  return stopReason === 'user' ? 'was stopped by the person' : 'ended without an exit code'
}

/** What a model learns about the commands that it runs. */
export const commands = {
  /** Stands in a log whose middle had to go. */
  logGap: '\n[… the log was too long: what came here is gone …]\n',
  // A null exit code is told as an end from outside, since there is no number to show.
  ended: ({ exitCode, durationMs }: Pick<CommandEnd, 'exitCode' | 'durationMs'>): string =>
    `[${exitCode === null ? 'The command was ended from outside' : `Exit code ${exitCode}`} after ${seconds(durationMs)}]`,
  timedOut: (ms: number): string =>
    `[The command took longer than ${seconds(ms)} and was stopped. Give it more time, or start it with background_command if it is to stay.]`,
  stopped: '[The command was stopped]',
  blocked: '[The sandbox may be the reason: it opens the working folders and allowed sites only. If the command can do its work in no other way, call again with outside_sandbox, and the person is asked.]',
  omitted: (logPath: string): string => `[The middle of the output is left out here. All of it is in ${logPath}: read or search that file as you need.]`,

  // Ports are optional: with none, the sentence goes straight from the id to the log path.
  running: ({ id, ports }: RunningCommand, logPath: string): string =>
    `[It runs in the background as ${id}${ports.length > 0 ? `, on ${ports.map((port) => `http://localhost:${port}`).join(', ')}` : ''}. All that it prints is in ${logPath}. You will be told when it ends.]`,
  promoted: 'The person moved the command to the background, where it goes on.',
  noRoom: 'Too many commands run in the background already. Stop one that is no longer needed.',
  paused: 'Commands of an earlier start could not be ended yet, so none can be left running now. The person can check again in the settings.',
  unknown: 'No command with this id runs in the background here.',
  nothingNew: '[Nothing new was printed]',

  // Running commands come first, then ended ones, a line each. With neither, the result is an
  // empty string.
  state: ({ running, ended }: { readonly running: readonly (RunningCommand & { readonly command: { readonly line: string } })[]; readonly ended: readonly StoredBackgroundCommand[] }): string => [
    ...running.map(({ id, ports, command }) =>
      `Runs in the background as ${id}: ${brief(command.line)}${ports.length > 0 ? ` (${ports.map((port) => `http://localhost:${port}`).join(', ')})` : ''}`),
    ...ended.map((command) => `The background command ${brief(command.command)} ${howItEnded(command)}. Its output is in ${command.logPath}.`),
  ].join('\n'),
  /** Begins a run, so it also has to make sense to a person who reads it. */
  finished: (command: StoredBackgroundCommand, output: string): string =>
    `The background command ${brief(command.command)} ${howItEnded(command)}. Its output is in ${command.logPath}.${output ? ` Last it printed:\n${output}` : ''}`,
  restarted: (stopped: number): string => `${stopped} background command${stopped === 1 ? '' : 's'} ended because the application was started again.`,
}
