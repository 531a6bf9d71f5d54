import { guardConsoleStreams } from './consoleGuard.ts'
import { roleOf } from './role.ts'

guardConsoleStreams()
const role = roleOf(process.argv.slice(2), process.platform)

if (role === 'owner' || role === 'interface') {
  // Loaded only now, so that no role pays for the code of another.
  void import('./mainRole.ts').then(({ startMainRole }) => startMainRole(role))
} else {
  const { startHelperRole } = await import('./helperRole.ts')
  process.exitCode = await startHelperRole(role)
}
