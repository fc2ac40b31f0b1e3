interface AiModelPreset {
  readonly id: string
  readonly name: string
  readonly tag?: string
}

export interface AiProviderPreset {
  readonly id: string
  readonly name: string
  /** The hint in the empty API key field. */
  readonly keyPlaceholder: string
  /** Where the provider issues API keys; empty for the compatible kinds. */
  readonly keyURL: string
  /** Empty when there is no model list. */
  readonly defaultModel: string
  readonly supportsCustomModel?: boolean
  readonly supportsCustomBaseURL?: boolean
  readonly models: readonly AiModelPreset[]
}

/** The language-model providers that a chat assistant offers, in display order. */
export const AiProviderPresets: readonly AiProviderPreset[] = [
  {
    id: 'openrouter',
    name: 'OpenRouter',
    keyPlaceholder: 'sk-or-…',
    keyURL: 'https://openrouter.ai/keys',
    defaultModel: 'anthropic/claude-sonnet-4.6',
    supportsCustomModel: true,
    models: [
      { id: 'anthropic/claude-sonnet-4.6', name: 'Claude Sonnet 4.6', tag: 'Best for design' },
      { id: 'anthropic/claude-opus-4.6', name: 'Claude Opus 4.6', tag: 'Smartest' },
      { id: 'moonshotai/kimi-k2.5', name: 'Kimi K2.5', tag: 'Vision + code' },
      { id: 'google/gemini-3.1-pro-preview', name: 'Gemini 3.1 Pro', tag: '1M context' },
      { id: 'openai/gpt-5.3-codex', name: 'GPT-5.3 Codex' },
      { id: 'google/gemini-3-flash-preview', name: 'Gemini 3 Flash', tag: 'Fast' },
      { id: 'deepseek/deepseek-v3.2', name: 'DeepSeek V3.2', tag: 'Cheap' },
      { id: 'qwen/qwen3.5-flash-02-23', name: 'Qwen 3.5 Flash', tag: 'Cheap' },
      { id: 'qwen/qwen3-coder:free', name: 'Qwen3 Coder', tag: 'Free' },
      { id: 'openai/gpt-oss-120b:free', name: 'GPT-OSS 120B', tag: 'Free' },
    ],
  },
  {
    id: 'anthropic',
    name: 'Anthropic',
    keyPlaceholder: 'sk-ant-…',
    keyURL: 'https://console.anthropic.com/settings/keys',
    defaultModel: 'claude-sonnet-4-6-20260301',
    models: [
      { id: 'claude-sonnet-4-6-20260301', name: 'Claude Sonnet 4.6', tag: 'Best for design' },
      { id: 'claude-opus-4-6-20260301', name: 'Claude Opus 4.6', tag: 'Smartest' },
    ],
  },
  {
    id: 'openai',
    name: 'OpenAI',
    keyPlaceholder: 'sk-…',
    keyURL: 'https://platform.openai.com/api-keys',
    defaultModel: 'gpt-5.3-codex',
    models: [
      { id: 'gpt-5.3-codex', name: 'GPT-5.3 Codex' },
      { id: 'gpt-4.1', name: 'GPT-4.1' },
      { id: 'o3', name: 'o3', tag: 'Reasoning' },
      { id: 'o4-mini', name: 'o4-mini', tag: 'Fast reasoning' },
    ],
  },
  {
    id: 'google',
    name: 'Google AI',
    keyPlaceholder: 'AIza…',
    keyURL: 'https://aistudio.google.com/apikey',
    defaultModel: 'gemini-3.1-pro-preview',
    models: [
      { id: 'gemini-3.1-pro-preview', name: 'Gemini 3.1 Pro', tag: '1M context' },
      { id: 'gemini-3-flash-preview', name: 'Gemini 3 Flash', tag: 'Fast' },
    ],
  },
  {
    id: 'deepseek',
    name: 'DeepSeek',
    keyPlaceholder: 'sk-…',
    keyURL: 'https://platform.deepseek.com/api_keys',
    defaultModel: 'deepseek-v4-flash',
    models: [
      { id: 'deepseek-v4-flash', name: 'DeepSeek V4 Flash', tag: 'Fast' },
      { id: 'deepseek-v4-pro', name: 'DeepSeek V4 Pro', tag: 'Reasoning' },
    ],
  },
  {
    id: 'zai',
    name: 'Z.ai',
    keyPlaceholder: 'API key',
    keyURL: 'https://docs.z.ai/guides/overview/quick-start',
    defaultModel: 'glm-5.1',
    models: [
      { id: 'glm-5.1', name: 'GLM-5.1', tag: 'Best' },
      { id: 'glm-5', name: 'GLM-5' },
      { id: 'glm-5-code', name: 'GLM-5-Code' },
      { id: 'glm-4.7', name: 'GLM-4.7' },
      { id: 'glm-4.7-flashx', name: 'GLM-4.7-FlashX' },
      { id: 'glm-4.6', name: 'GLM-4.6' },
      { id: 'glm-4.5', name: 'GLM-4.5' },
      { id: 'glm-4.5-x', name: 'GLM-4.5-X' },
      { id: 'glm-4.5-air', name: 'GLM-4.5-Air' },
      { id: 'glm-4.5-airx', name: 'GLM-4.5-AirX' },
      { id: 'glm-4-32b-0414-128k', name: 'GLM-4-32B-0414-128K' },
      { id: 'glm-4.7-flash', name: 'GLM-4.7-Flash', tag: 'Free' },
      { id: 'glm-4.5-flash', name: 'GLM-4.5-Flash', tag: 'Free' },
    ],
  },
  {
    id: 'minimax',
    name: 'MiniMax',
    keyPlaceholder: 'API key',
    keyURL: 'https://platform.minimax.io/user-center/basic-information/interface-key',
    defaultModel: 'MiniMax-M3',
    models: [
      { id: 'MiniMax-M3', name: 'MiniMax-M3', tag: 'Best' },
      { id: 'MiniMax-M2.7', name: 'MiniMax-M2.7' },
      { id: 'MiniMax-M2.7-highspeed', name: 'MiniMax-M2.7-highspeed', tag: 'Fast' },
      { id: 'MiniMax-M2.5', name: 'MiniMax-M2.5' },
      { id: 'MiniMax-M2.5-highspeed', name: 'MiniMax-M2.5 Highspeed', tag: 'Fast' },
      { id: 'MiniMax-M2.1', name: 'MiniMax-M2.1' },
      { id: 'MiniMax-M2.1-highspeed', name: 'MiniMax-M2.1 Highspeed', tag: 'Fast' },
      { id: 'MiniMax-M2', name: 'MiniMax-M2' },
    ],
  },
  {
    id: 'openai-compatible',
    name: 'OpenAI-compatible',
    keyPlaceholder: 'API key',
    keyURL: '',
    defaultModel: '',
    supportsCustomModel: true,
    supportsCustomBaseURL: true,
    models: [],
  },
  {
    id: 'anthropic-compatible',
    name: 'Anthropic-compatible',
    keyPlaceholder: 'API key',
    keyURL: '',
    defaultModel: '',
    supportsCustomModel: true,
    supportsCustomBaseURL: true,
    models: [],
  },
]
