/** The protocols in which a model server is spoken to. */
export type ModelApi = 'openai-completions' | 'openai-responses' | 'anthropic-messages' | 'google-generative-ai' | 'bedrock-converse'

/** A provider whose address and models are known without asking anybody. */
export interface KnownProvider {
  /**
   * Must stay unique in `knownProviders`, as `knownProvider` returns the first match and would
   * hide a second one.
   */
  readonly id: string
  readonly name: string
  /**
   * Decides more than the format of requests: `promptOf`, for one, moves the pictures of tools
   * into a user message only for `openai-completions`.
   */
  readonly api: ModelApi
  /**
   * Holds the version path where there is one, such as `/v1`, and has no slash at its end. The
   * host matters too: `promptOf` accepts only call ids of nine letters or digits for hosts under
   * `.mistral.ai`.
   */
  readonly baseUrl: string
  /** The environment variables in which a key is looked for, the first one first. */
  readonly keyNames: readonly string[]
}

/**
 * For servers that speak `openai-completions` at an address of their own. The order of `keyNames`
 * is kept, so for `zai` `ZAI_API_KEY` comes before `ZHIPU_API_KEY`.
 */
const compatible = (id: string, name: string, baseUrl: string, ...keyNames: string[]): KnownProvider =>
  ({ id, name, api: 'openai-completions', baseUrl, keyNames })

/**
 * Entries may share a variable: `moonshotai` and `moonshotai-cn` both name `MOONSHOT_API_KEY`, so
 * a key set there counts for both, whichever of them it belongs to. No entry uses
 * `bedrock-converse`.
 */
export const knownProviders: readonly KnownProvider[] = [
  {
    id: 'anthropic',
    name: 'Anthropic',
    api: 'anthropic-messages',
    baseUrl: 'https://api.anthropic.com/v1',
    keyNames: ['ANTHROPIC_API_KEY'],
  },
  { id: 'openai', name: 'OpenAI', api: 'openai-responses', baseUrl: 'https://api.openai.com/v1', keyNames: ['OPENAI_API_KEY'] },
  {
    id: 'google',
    name: 'Google Gemini',
    api: 'google-generative-ai',
    baseUrl: 'https://generativelanguage.googleapis.com/v1beta',
    keyNames: ['GEMINI_API_KEY', 'GOOGLE_GENERATIVE_AI_API_KEY', 'GOOGLE_API_KEY'],
  },
  compatible('xai', 'xAI', 'https://api.x.ai/v1', 'XAI_API_KEY'),
  compatible('deepseek', 'DeepSeek', 'https://api.deepseek.com', 'DEEPSEEK_API_KEY'),
  compatible('moonshotai', 'Moonshot AI', 'https://api.moonshot.ai/v1', 'MOONSHOT_API_KEY'),
  compatible('moonshotai-cn', 'Moonshot AI (China)', 'https://api.moonshot.cn/v1', 'MOONSHOT_API_KEY'),
  compatible('minimax', 'MiniMax', 'https://api.minimax.io/v1', 'MINIMAX_API_KEY'),
  compatible('minimax-cn', 'MiniMax (China)', 'https://api.minimaxi.com/v1', 'MINIMAX_CN_API_KEY'),
  compatible('mistral', 'Mistral', 'https://api.mistral.ai/v1', 'MISTRAL_API_KEY'),
  compatible('meta', 'Meta Llama', 'https://api.llama.com/compat/v1', 'LLAMA_API_KEY'),
  compatible('zai', 'Z.ai', 'https://api.z.ai/api/coding/paas/v4', 'ZAI_API_KEY', 'ZHIPU_API_KEY'),
  compatible('zai-coding-cn', 'Z.ai (China)', 'https://open.bigmodel.cn/api/coding/paas/v4', 'ZAI_CODING_CN_API_KEY', 'ZHIPU_API_KEY'),
  compatible('kimi-coding', 'Kimi For Coding', 'https://api.kimi.com/coding/v1', 'KIMI_API_KEY'),
  compatible('openrouter', 'OpenRouter', 'https://openrouter.ai/api/v1', 'OPENROUTER_API_KEY'),
  compatible('vercel-ai-gateway', 'Vercel AI Gateway', 'https://ai-gateway.vercel.sh/v1', 'AI_GATEWAY_API_KEY'),
  compatible('groq', 'Groq', 'https://api.groq.com/openai/v1', 'GROQ_API_KEY'),
  compatible('cerebras', 'Cerebras', 'https://api.cerebras.ai/v1', 'CEREBRAS_API_KEY'),
  compatible('fireworks', 'Fireworks AI', 'https://api.fireworks.ai/inference/v1', 'FIREWORKS_API_KEY'),
  compatible('huggingface', 'Hugging Face', 'https://router.huggingface.co/v1', 'HF_TOKEN'),
  compatible('baseten', 'Baseten', 'https://inference.baseten.co/v1', 'BASETEN_API_KEY'),
  compatible('nvidia', 'NVIDIA', 'https://integrate.api.nvidia.com/v1', 'NVIDIA_API_KEY'),
  compatible('together', 'Together AI', 'https://api.together.xyz/v1', 'TOGETHER_API_KEY'),
]

/**
 * Ids are compared exactly, capitals included. One that isn't listed gives undefined, which the
 * caller has to handle.
 */
export const knownProvider = (id: string): KnownProvider | undefined => knownProviders.find((provider) => provider.id === id)
