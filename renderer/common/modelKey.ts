import type { ModelPreference } from '#contract/providers/modelReference.ts'

/** A model as the value of a choice: its id alone may belong to several providers. */
export const modelKey = ({ provider, id }: ModelPreference): string => JSON.stringify([provider, id])
