import { listOfferedModels } from '#platform/models/discover.ts'

import { defineMethods } from '../handlers.ts'

const OLLAMA_URL = 'http://127.0.0.1:11434/v1'
const PROBE_TIMEOUT_MS = 2000

export const methods = defineMethods(() => ({
  'local.detectOllama': async (_, { signal }) => {
    const endpoint = { api: 'openai-completions', baseUrl: OLLAMA_URL } as const
    const models = await listOfferedModels(endpoint, AbortSignal.any([signal, AbortSignal.timeout(PROBE_TIMEOUT_MS)])).catch(() => undefined)
    return { running: models !== undefined, baseUrl: OLLAMA_URL, models: (models ?? []).map(({ id }) => ({ id })) }
  },
}))
