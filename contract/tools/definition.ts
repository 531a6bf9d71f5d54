import type * as z from 'zod'

import type { Category } from '../permissions/category.ts'

/** Those besides the person's own categories are decided by what the tool works on. */
export type ToolCategory = Category | 'phone_data' | 'workplace_proposal' | 'video_generation' | 'tool_discovery'

export interface ToolPolicy {
  readonly category: ToolCategory
  readonly operation: string
}

/** What a model, the permissions and lists know of a tool. */
export interface ToolDefinition<Schema extends z.ZodType = z.ZodType> {
  /** The group that the tool belongs to; one without is for every run. */
  readonly group?: string
  /** The arguments as the model gives them. */
  readonly schema: Schema
  readonly description: string
  /** How a permission sees a call; a tool without needs none. */
  readonly policy?: ToolPolicy
  readonly attributes: { readonly readOnly: boolean; readonly output?: 'image' }
  /** The result is a picture that the model has to see. */
  readonly imageInput?: true
}
