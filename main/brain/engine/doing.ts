/** What a run does at this moment. */
export type Doing =
  | { readonly phase: 'waiting_model' | 'writing' }
  /** The model writes the arguments of a call. */
  | { readonly phase: 'preparing_tool'; readonly tool: string; readonly characters: number }
  /** `target` is a short piece of what the tool works on, where it may be shown to whoever looks at the screen. */
  | { readonly phase: 'executing_tool'; readonly tool: string; readonly target?: string | undefined }
