import * as z from 'zod'

import { AbsolutePathSchema } from '../common/path.ts'

/** Files that one drop on a skill editor may hold. */
export const SKILL_DROP_MAX_FILES = 20

/** Where the dropped files lie. */
export const SkillDropPathsSchema = z.array(AbsolutePathSchema).min(1).max(SKILL_DROP_MAX_FILES)
