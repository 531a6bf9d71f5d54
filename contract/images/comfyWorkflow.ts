import * as z from 'zod'

/** Counts both the characters of a workflow text and its UTF-8 bytes. */
export const COMFY_WORKFLOW_LIMIT = 256 * 1024

const comfyGraph = z
  .record(
    z.string().regex(/^[A-Za-z0-9_:-]{1,100}$/),
    z.looseObject({ class_type: z.string().min(1), inputs: z.record(z.string(), z.json()) }),
  )
  .refine((graph) => Object.keys(graph).length > 0)
export type ComfyGraph = z.infer<typeof comfyGraph>

/** The node graph that a workflow file holds; none when the text is no usable workflow. */
export function parseComfyWorkflow(text: string): ComfyGraph | undefined {
  if (text.length > COMFY_WORKFLOW_LIMIT || new TextEncoder().encode(text).length > COMFY_WORKFLOW_LIMIT) return undefined
  try {
    return comfyGraph.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}
