/*
 * Looks up the role in a table of starters, which import their module only when called, and turns
 * the outcome into an exit code. A role without an entry in the complaints fails with code 1
 * alone.
 */
import type { Role } from './role.ts'

type HelperRole = Exclude<Role, 'owner' | 'interface'>

/** Runs a role that has no data folder and no window, and gives its exit code. */
export async function startHelperRole(role: HelperRole): Promise<number> {
  try {
    // Awaited here so that a rejected start reaches the catch below and not the caller.
    return await start[role]()
  } catch {
    process.stderr.write(complaints[role] ?? '')
    return 1
  }
}

const unavailable = (): never => {
  throw new Error('This role is not there yet')
}

const start: Record<HelperRole, () => Promise<number>> = {
  'sandbox-doctor': async () => (await import('./sandboxDoctor.ts')).startSandboxDoctor(),
  async 'sandbox-probe'() {
    await (await import('./sandboxProbe.ts')).probeChromiumSandbox()
    return 0
  },
  'browser-native-host': async () => unavailable(),
  'editor-bridge': async () => unavailable(),
}

const complaints: Partial<Record<HelperRole, string>> = {
  'sandbox-doctor': 'veskbot sandbox doctor: startup_failed\n',
  'editor-bridge': 'veskbot acp: protocol_error\n',
}
