import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { errorCode } from '#platform/base/systemError.ts'
import type { Bounds } from '#platform/shell/api.ts'

import type { Logger } from '../log/logger.ts'

export const MIN_WIDTH = 960
export const MIN_HEIGHT = 640

export interface WindowBounds {
  x?: number
  y?: number
  width: number
  height: number
}

export interface DesktopState {
  bounds: WindowBounds
  closeToTrayHintShown: boolean
  /** Absent until the owner's settings have arrived, so that nobody takes a missing preference for a refusal. */
  openAtLogin?: boolean | undefined
}

/** What the interface process itself remembers of the desktop, in "desktop-state.json". Callers change `state` and save. */
export interface SavedDesktop {
  readonly state: DesktopState
  save(): void
}

export function desktopState(dataDir: string, workAreas: readonly Bounds[], logger: Logger): SavedDesktop {
  const file = join(dataDir, 'desktop-state.json')
  const saved = read(file, logger)
  const state: DesktopState = {
    bounds: restoreBounds(saved?.bounds, workAreas),
    closeToTrayHintShown: saved?.closeToTrayHintShown ?? false,
    openAtLogin: saved?.openAtLogin,
  }
  return {
    state,
    save() {
      const temporary = `${file}.tmp`
      try {
        writeFileSync(temporary, JSON.stringify(state), { mode: 0o600 })
        renameSync(temporary, file)
      } catch {
        // A full disk must not end the application: the window only forgets its place.
        logger.warn('desktop state not saved')
      }
    },
  }
}

function read(file: string, logger: Logger): DesktopState | undefined {
  try {
    const saved: unknown = JSON.parse(readFileSync(file, 'utf8'))
    if (isDesktopState(saved)) return saved
    throw new Error('Not a desktop state')
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') logger.warn('desktop state unreadable or invalid, using defaults')
    return undefined
  }
}

/** Checked by hand: the window can't open before, and should not wait for the schema library too. */
function isDesktopState(value: unknown): value is DesktopState {
  if (!isRecordOf(value, ['bounds', 'closeToTrayHintShown', 'openAtLogin'])) return false
  const { bounds, closeToTrayHintShown, openAtLogin } = value
  return (
    isRecordOf(bounds, ['x', 'y', 'width', 'height']) &&
    isNumber(bounds['width'], MIN_WIDTH) &&
    isNumber(bounds['height'], MIN_HEIGHT) &&
    [bounds['x'], bounds['y']].every((place) => place === undefined || isNumber(place)) &&
    typeof closeToTrayHintShown === 'boolean' &&
    (openAtLogin === undefined || typeof openAtLogin === 'boolean')
  )
}

const isRecordOf = (value: unknown, keys: readonly string[]): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.keys(value).every((key) => keys.includes(key))

const isNumber = (value: unknown, least = -Infinity): boolean => Number.isFinite(value) && Number(value) >= least

/** How much of a window must reach into a display for a person to find and grab it. */
const GRIP = 80

/** The saved size, as far as all displays together can show it, at its place when that can still be seen on one of them. */
export function restoreBounds(saved: WindowBounds | undefined, workAreas: readonly Bounds[]): WindowBounds {
  if (!saved) return { width: 1280, height: 800 }
  const size = {
    width: Math.min(Math.round(saved.width), Math.max(MIN_WIDTH, extent(workAreas.map((area) => [area.x, area.width])))),
    height: Math.min(Math.round(saved.height), Math.max(MIN_HEIGHT, extent(workAreas.map((area) => [area.y, area.height])))),
  }
  const { x, y } = saved
  if (x === undefined || y === undefined) return size
  const visible = workAreas.some(
    (area) => x + saved.width > area.x + GRIP && x < area.x + area.width - GRIP && y >= area.y && y < area.y + area.height - GRIP,
  )
  return visible ? { ...size, x: Math.round(x), y: Math.round(y) } : size
}

const extent = (sides: readonly (readonly [start: number, length: number])[]): number =>
  Math.max(...sides.map(([start, length]) => start + length)) - Math.min(...sides.map(([start]) => start))
