import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { Duplex } from 'node:stream'

import { sleep } from '../../base/wait.ts'
import { DevTools } from './devTools.ts'

export interface LaunchOptions {
  executable: string
  /** Chromium's own folder: cookies, local storage, caches. */
  profile: string
  headless: boolean
  /** The address of the first window. */
  page: string
  /** Lets a test runner join by a port that stands in the profile's file "DevToolsActivePort". */
  openPort: boolean
  switches: readonly string[]
}

export interface RunningChromium {
  devTools: DevTools
  ended: Promise<void>
  kill: () => void
}

const disabledFeatures = [
  'WebRtcHideLocalIpsWithMdns',
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  // Only the application's own pages are ever loaded: sharing a process, the first is there sooner and all take less memory.
  'IsolateOrigins',
  'SitePerProcess',
]

const enabledFeatures = [
  // Tells the process when a page closes a port.
  'MessagePortCloseEvent',
  // The first page would wait for the network's own process, which has next to nothing to do here.
  'NetworkServiceInProcess2',
]

const commonSwitches = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-quic',
  '--disable-popup-blocking',
  '--renderer-process-limit=1',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  // A minimised or covered page goes on working: its timers and ports carry the application.
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-background-timer-throttling',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  // Chromium itself must not open the key ring.
  '--password-store=basic',
  '--use-mock-keychain',
  `--disable-features=${disabledFeatures.join(',')}`,
  `--enable-features=${enabledFeatures.join(',')}`,
]

/** Chromium refuses its sandbox to the superuser, and would put a bar about that above the page. */
export const superuserSwitches = (): string[] => (process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [])

const PROFILE_WAIT_MS = 10_000

export async function launchChromium(options: LaunchOptions): Promise<RunningChromium> {
  const { profile } = options
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  await profileFree(profile)
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })
  const chromium = spawn(options.executable, [
    ...commonSwitches,
    `--user-data-dir=${profile}`,
    `--app=${options.page}`,
    ...(options.headless ? ['--headless=new'] : []),
    ...(options.openPort ? ['--remote-debugging-port=0'] : []),
    ...superuserSwitches(),
    ...options.switches,
  ], {
    // A group of its own, so that an interrupt in the terminal reaches only us, who end it in order.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((resolve) => {
    chromium.once('exit', () => resolve())
    chromium.once('error', () => resolve())
  })
  const [, , , output, input] = chromium.stdio
  if (!(output instanceof Duplex) || !(input instanceof Duplex)) throw new Error('Chromium could not be started')
  return { devTools: new DevTools(output, input), ended, kill: () => void chromium.kill('SIGKILL') }
}

/** A Chromium that still ends on this profile would take the new one's window and go down with it. */
async function profileFree(profile: string): Promise<void> {
  const until = Date.now() + PROFILE_WAIT_MS
  while (holderAlive(profile) && Date.now() < until) await sleep(50)
}

function holderAlive(profile: string): boolean {
  try {
    const pid = Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1])
    process.kill(pid, 0)
    // The lock of one that was killed stays, and its number may have gone to any other process.
    return process.platform !== 'linux' || readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile)
  } catch {
    return false
  }
}
