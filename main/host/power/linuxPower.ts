import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

import type { PowerSupply } from '#contract/routines/power.ts'

const MAX_SUPPLIES = 32
const MAX_ATTRIBUTE_LENGTH = 100
const EXTERNAL = new Set(['Mains', 'USB', 'USB_C', 'USB_PD'])

/** What the computer runs on, as the kernel reports it; "unknown" when its reports contradict each other. */
export async function linuxPower(signal: AbortSignal, folder = '/sys/class/power_supply'): Promise<PowerSupply> {
  const supplies = await readdir(folder)
  if (supplies.length > MAX_SUPPLIES) return 'unknown'
  const attribute = async (supply: string, name: string): Promise<string> => {
    const text = await readFile(join(folder, supply, name), { encoding: 'utf8', signal })
    if (text.length > MAX_ATTRIBUTE_LENGTH) throw new Error('power_attribute_too_large')
    return text.trim()
  }
  /** The battery of a mouse or a headset says nothing about the computer. Most drivers give no scope. */
  const isPeripheral = (supply: string): Promise<boolean> =>
    attribute(supply, 'scope').then((scope) => scope === 'Device', () => false)
  let fed = false
  let discharging = false
  for (const supply of supplies) {
    const type = await attribute(supply, 'type')
    if (EXTERNAL.has(type)) fed ||= await attribute(supply, 'online') === '1'
    else if (type === 'Battery' && !await isPeripheral(supply)) {
      const status = await attribute(supply, 'status')
      fed ||= status === 'Charging'
      discharging ||= status === 'Discharging'
    }
  }
  if (fed && discharging) return 'unknown'
  return fed ? 'ac' : discharging ? 'battery' : 'unknown'
}
