import type { ProviderRegion } from '#contract/providers/families.ts'

export interface Preset {
  readonly name: string
  /** By region, where a service has servers of its own in each. */
  readonly addresses: Readonly<Partial<Record<ProviderRegion | 'local', string>>>
  readonly needsKey?: true
}

/** Services that are set up like any other address, and whose address is known. */
export const presets: Readonly<Record<string, Preset>> = {
  ollama: { name: 'Ollama', addresses: { local: 'http://127.0.0.1:11434/v1' } },
  lmstudio: { name: 'LM Studio', addresses: { local: 'http://127.0.0.1:1234/v1' } },
  vllm: { name: 'vLLM', addresses: { local: 'http://127.0.0.1:8000/v1' } },
  'zai-api': {
    name: 'Z.ai API',
    addresses: { global: 'https://api.z.ai/api/paas/v4', china: 'https://open.bigmodel.cn/api/paas/v4' },
    needsKey: true,
  },
  'qwen-api': {
    name: 'Qwen API',
    addresses: {
      global: 'https://dashscope-intl.aliyuncs.com/compatible-mode/v1',
      china: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    },
    needsKey: true,
  },
}
