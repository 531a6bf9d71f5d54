import { isInstalled, runTool } from './runTool.ts'

/** How to ask what for the time since the last input, and in how many parts of a second it answers. */
interface Source {
  readonly command: readonly [string, ...string[]]
  readonly answer: RegExp
  readonly perSecond: number
}

const mac: Source = { command: ['ioreg', '-c', 'IOHIDSystem', '-d', '4'], answer: /"HIDIdleTime" = (\d+)/, perSecond: 1e9 }

const mutter = 'org.gnome.Mutter.IdleMonitor'
const linux: readonly Source[] = [
  {
    command: ['gdbus', 'call', '--session', '--dest', mutter, '--object-path', '/org/gnome/Mutter/IdleMonitor/Core', '--method', `${mutter}.GetIdletime`],
    answer: /uint64 (\d+)/,
    perSecond: 1000,
  },
  { command: ['xprintidle'], answer: /^(\d+)\s*$/, perSecond: 1000 },
]

/** How long nobody has used the computer, or nothing where the desktop doesn't tell. */
export async function idleSeconds(): Promise<number | undefined> {
  const sources = process.platform === 'darwin' ? [mac] : process.platform === 'linux' ? linux : []
  for (const { command: [program, ...args], answer, perSecond } of sources) {
    if (!isInstalled(program)) continue
    const { code, output } = await runTool(program, args)
    const time = code === 0 ? answer.exec(output)?.[1] : undefined
    if (time !== undefined) return Math.floor(Number(time) / perSecond)
  }
  return undefined
}
