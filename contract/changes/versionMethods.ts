/*
 * Describes the requests that look at one file between two versions: its diff, a run of its lines,
 * or the picture on one side. Each spreads the same fields into a strict object, then checks the
 * target first and the version pair second.
 */
import * as z from 'zod'

import type { MethodTable } from '../rpc/tables.ts'
import {
  ChangesDiffSchema,
  ChangesImageSideSchema,
  ChangesLinesSchema,
  INVALID_VERSION_PAIR,
  isVersionPair,
  MAX_READ_LINES,
  VersionPairFields,
} from './diff.ts'
import { changedPath } from './status.ts'
import { ChangesTargetFields, INVALID_CHANGES_TARGET, isChangesTarget } from './target.ts'

/**
 * Plain fields rather than a schema, so that a method can add its own beside them. The rules that
 * span several fields don't come along: each method has to chain both refinements itself.
 */
const version = { ...ChangesTargetFields, path: changedPath, ...VersionPairFields }

/** What became of one file. */
export const ChangesVersionMethods = {
  'changes.diff': {
    params: z.strictObject(version).refine(isChangesTarget, INVALID_CHANGES_TARGET).refine(isVersionPair, INVALID_VERSION_PAIR),
    result: ChangesDiffSchema,
  },
  /** Lines of the newer version, from the first one on; none asks only how many there are. */
  'changes.lines': {
    params: z
      .strictObject({ ...version, from: z.int().min(1), count: z.int().min(0).max(MAX_READ_LINES) })
      .refine(isChangesTarget, INVALID_CHANGES_TARGET)
      .refine(isVersionPair, INVALID_VERSION_PAIR),
    result: ChangesLinesSchema,
  },
  'changes.image': {
    params: z
      .strictObject({ ...version, side: z.enum(['before', 'after']) })
      .refine(isChangesTarget, INVALID_CHANGES_TARGET)
      .refine(isVersionPair, INVALID_VERSION_PAIR),
    result: ChangesImageSideSchema,
  },
} as const satisfies MethodTable
