import { guardConsoleStreams } from './consoleGuard.ts'
import { type Role, roleOf } from './role.ts'

guardConsoleStreams()
const role = roleOf(process.argv.slice(2), process.platform)

if (role === 'owner' || role === 'interface') {
  // Loaded only now, so that no role pays for the code of another.
  void import('./mainRole.ts').then(({ startMainRole }) => startMainRole(role))
} else {
  const complaints: Partial<Record<Role, string>> = {
    'sandbox-doctor': 'veskbot sandbox doctor: startup_failed\n',
    'editor-bridge': 'veskbot acp: protocol_error\n',
  }
  process.stderr.write(complaints[role] ?? '')
  process.exitCode = 1
}
