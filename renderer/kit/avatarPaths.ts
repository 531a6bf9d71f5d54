/**
 * Turns a body shape, a kind of eyes and a state into SVG path strings. `avatarPaths` looks up the
 * outline and the place of the eyes, shifts them by the state's gaze and writes them either as
 * lines to stroke or as areas to fill. The lists of names also make the types, so a shape or state
 * added to its list needs an entry in the matching table before the types check.
 */
interface Shape {
  readonly outline: string
  readonly eyeY: number
  /** Of each eye from the middle. */
  readonly eyeOffset: number
}

/** In the order in which pickers show them. */
export const avatarShapes = [
  'blob', 'pill', 'drop', 'pebble', 'flower', 'cloud', 'ghost', 'cat', 'hex', 'circle', 'bean', 'tri',
] as const
export type AvatarShape = (typeof avatarShapes)[number]

/** Bodies in a box of 100 by 100. */
const shapes: Readonly<Record<AvatarShape, Shape>> = {
  blob: { outline: 'M50 6 C80 6 94 20 94 50 C94 80 80 94 50 94 C20 94 6 80 6 50 C6 20 20 6 50 6 Z', eyeY: 42, eyeOffset: 13 },
  pill: { outline: 'M50 6 C72 6 82 20 82 40 V62 C82 82 70 94 50 94 C30 94 18 82 18 62 V40 C18 20 28 6 50 6 Z', eyeY: 40, eyeOffset: 12 },
  drop: { outline: 'M50 6 C64 26 88 44 88 64 C88 84 72 94 50 94 C28 94 12 84 12 64 C12 44 36 26 50 6 Z', eyeY: 60, eyeOffset: 13 },
  pebble: {
    outline: 'M30 14 C46 4 78 6 88 26 C98 46 92 76 74 88 C56 98 22 94 12 76 C2 58 12 26 30 14 Z',
    eyeY: 44,
    eyeOffset: 14,
  },
  flower: {
    outline:
      'M50 6 A20 20 0 0 1 72 28 A20 20 0 0 1 94 50 A20 20 0 0 1 72 72 A20 20 0 0 1 50 94 A20 20 0 0 1 28 72 A20 20 0 0 1 6 50 A20 20 0 0 1 28 28 A20 20 0 0 1 50 6 Z',
    eyeY: 46,
    eyeOffset: 12,
  },
  cloud: {
    outline: 'M28 84 C14 84 6 74 6 62 C6 50 15 42 26 42 C27 26 38 16 52 16 C66 16 76 26 78 38 C88 38 94 48 94 60 C94 74 84 84 72 84 Z',
    eyeY: 54,
    eyeOffset: 14,
  },
  ghost: {
    outline: 'M14 50 C14 24 30 8 50 8 C70 8 86 24 86 50 V90 L76 82 L66 90 L56 82 L50 88 L44 82 L34 90 L24 82 L14 90 Z',
    eyeY: 42,
    eyeOffset: 13,
  },
  cat: {
    outline: 'M14 30 L22 6 L40 22 H60 L78 6 L86 30 C92 44 92 60 88 72 C82 88 68 94 50 94 C32 94 18 88 12 72 C8 60 8 44 14 30 Z',
    eyeY: 52,
    eyeOffset: 14,
  },
  hex: { outline: 'M50 6 L88 28 V72 L50 94 L12 72 V28 Z', eyeY: 46, eyeOffset: 13 },
  circle: { outline: 'M50 6 A44 44 0 1 1 49.9 6 Z', eyeY: 44, eyeOffset: 14 },
  bean: { outline: 'M10 46 C10 26 26 16 48 16 C72 16 92 24 92 46 C92 68 74 84 50 84 C26 84 10 66 10 46 Z', eyeY: 40, eyeOffset: 14 },
  tri: {
    outline: 'M22 10 C30 6 40 8 48 14 L88 46 C96 52 96 62 88 68 L36 92 C26 96 14 90 14 78 L12 24 C12 18 16 12 22 10 Z',
    eyeY: 44,
    eyeOffset: 12,
  },
}

/**
 * These count only while the state has no eyes of its own: `blocked` and `done` ignore the choice.
 */
export const avatarEyes = ['marks', 'dot', 'oval', 'pixel', 'sleepy'] as const
export type AvatarEyes = (typeof avatarEyes)[number]

export const avatarStates = ['idle', 'thinking', 'working', 'waiting', 'blocked', 'done'] as const
export type AvatarState = (typeof avatarStates)[number]

/** Where the eyes look, by what the Bot is doing. */
const gazes: Readonly<Record<AvatarState, readonly [dx: number, dy: number]>> = {
  idle: [0, 0],
  thinking: [0, -5],
  working: [5, 1],
  waiting: [0, 2],
  blocked: [0, 0],
  done: [0, 0],
}

/**
 * One result uses either `filled` or `stroked` for both eyes; `strokeWidth` is 0 when they are
 * filled.
 */
export interface AvatarPaths {
  body: string
  filled: string
  stroked: string
  strokeWidth: number
}

export function avatarPaths(shape: AvatarShape, eyes: AvatarEyes, state: AvatarState): AvatarPaths {
  const { outline, eyeY, eyeOffset } = shapes[shape]
  const [dx, dy] = gazes[state]
  // Draws the left eye, then the right. For `blob` while `working` they lie at x = 50 - 13 + 5 =
  // 42 and 50 + 13 + 5 = 68, both at y = 42 + 1 = 43. The opposite `lean` makes them mirror each
  // other.
  const both = (draw: (x: number, y: number, lean: number) => string): string =>
    `${draw(50 - eyeOffset + dx, eyeY + dy, -2)} ${draw(50 + eyeOffset + dx, eyeY + dy, 2)}`
  const stroked = (strokeWidth: number, path: string): AvatarPaths => ({ body: outline, filled: '', stroked: path, strokeWidth })
  const filled = (path: string): AvatarPaths => ({ body: outline, filled: path, stroked: '', strokeWidth: 0 })

  // Has to come before the choice by `eyes`, which would otherwise win over the state.
  if (state === 'blocked') {
    return stroked(6, both((x, y) => `M${x - 5} ${y - 5} L${x + 5} ${y + 5} M${x + 5} ${y - 5} L${x - 5} ${y + 5}`))
  }
  // An arch: the ends lie 3 below the middle and the control point 7 above, so the curve peaks 2
  // above.
  if (state === 'done') return stroked(6, both((x, y) => `M${x - 6} ${y + 3} Q${x} ${y - 7} ${x + 6} ${y + 3}`))
  // Needs no default: under strict null checks, a kind without a case is a type error, as the
  // function could then end without a result.
  switch (eyes) {
    // The tops stand 4 units farther out than the bottoms.
    case 'marks': return stroked(7, both((x, y, lean) => `M${x + lean} ${y - 7} L${x - lean} ${y + 5}`))
    case 'sleepy': return stroked(5, both((x, y) => `M${x - 6} ${y} Q${x} ${y + 5} ${x + 6} ${y}`))
    // Starts half a side to the left and above, which centres the square of 9.
    case 'pixel': return filled(both((x, y) => `M${x - 4.5} ${y - 4.5} h9 v9 h-9 Z`))
    case 'dot': return filled(both((x, y) => ellipse(x, y, 5.5, 5.5)))
    case 'oval': return filled(both((x, y) => ellipse(x, y, 4.5, 7)))
  }
}

/**
 * Two half arcs, there and back, because SVG draws nothing for an arc that ends where it starts.
 */
const ellipse = (x: number, y: number, rx: number, ry: number): string =>
  `M${x - rx} ${y} A${rx} ${ry} 0 1 1 ${x + rx} ${y} A${rx} ${ry} 0 1 1 ${x - rx} ${y} Z`
