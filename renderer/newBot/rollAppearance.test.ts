/*
 * Checks the roll at its limits: with a single look left it must be found, with that one already
 * current another must come although it is taken, and with all taken a shape of the kit still
 * comes back.
 */
import { expect, test } from 'vitest'

import { avatarShapes } from '../kit/avatarPaths.ts'
import { avatarColors } from '../kit/tones.ts'
import { rollAppearance } from './rollAppearance.ts'

test('a new Bot gets a look of its own as long as there is one, and always another one when asked again', () => {
  const all = avatarShapes.flatMap((avatarShape) => avatarColors.map((avatarColor) => ({ avatarShape, avatarColor })))
  const free = { shape: 'ghost', color: 'teal' } as const
  const others = all.filter(({ avatarShape, avatarColor }) => avatarShape !== free.shape || avatarColor !== free.color)
  expect(rollAppearance(others)).toEqual(free)
  expect(rollAppearance(others, free)).not.toEqual(free)
  expect(all).toContainEqual({ avatarShape: rollAppearance(all).shape, avatarColor: expect.any(String) })
})
