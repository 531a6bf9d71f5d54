const WRITING_TOOLS: ReadonlySet<string> = new Set([
  'write_file', 'edit_file', 'apply_patch', 'run_command', 'write_stdin', 'background_command', 'office_create', 'office_edit',
])

/** Whether files may have changed by these calls, so that it is worth asking. */
export const mayHaveWritten = (tools: readonly { readonly tool: string }[] = []): boolean => tools.some(({ tool }) => WRITING_TOOLS.has(tool))
