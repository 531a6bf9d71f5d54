export type Role = 'sandbox-doctor' | 'sandbox-probe' | 'browser-native-host' | 'editor-bridge' | 'owner' | 'interface'

/** In the order in which they are looked for. */
const switches: readonly (readonly [flag: string, role: Role, platform?: NodeJS.Platform])[] = [
  ['--sandbox-doctor', 'sandbox-doctor'],
  ['--veskbot-sandbox-probe', 'sandbox-probe', 'linux'],
  ['--veskbot-browser-native-host', 'browser-native-host'],
  ['--acp', 'editor-bridge'],
  ['--veskbot-background', 'owner'],
]

/** What this process is to be; without a switch it shows the window. */
export function roleOf(argv: readonly string[], platform: NodeJS.Platform): Role {
  const found = switches.find(([flag, , only]) => argv.includes(flag) && (only ?? platform) === platform)
  return found?.[1] ?? 'interface'
}
