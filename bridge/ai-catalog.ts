import type { AiProviderId } from "./records/ai.ts";

/** A provider as the pages list it. */
export interface AiProviderEntry {
  readonly id: AiProviderId;
  readonly label: string;
  readonly models: readonly string[];
  readonly defaultModel: string;
  readonly keyPlaceholder: string;
  readonly needsBaseUrl?: true;
}

/** The maker's gateway, which the account's sign-in opens. It resolves the aliases itself. */
export const aiGatewayConfig = {
  gatewayUrl: "https://gateway.korvo.example",
  models: [
    { alias: "dunmo-fast", labelVi: "Nhanh (mặc định)" },
    { alias: "dunmo-pro", labelVi: "Chất lượng cao" },
  ],
  defaultModelAlias: "dunmo-fast",
} as const;

/** Unless another is named, the first model is the default. */
function entry(
  id: AiProviderId,
  label: string,
  keyPlaceholder: string,
  modelList: string,
  defaultModel?: string,
): AiProviderEntry {
  const models = modelList.split(" ").filter(Boolean);
  return { id, label, models, defaultModel: defaultModel ?? models[0] ?? "", keyPlaceholder };
}

const gatewayModels = aiGatewayConfig.models.map(model => model.alias).join(" ");

// biome-ignore format: a table
export const providerCatalog: readonly AiProviderEntry[] = [
  entry("dunmo", "Telvo", "Khong can - dang nhap tai khoan Telvo", gatewayModels, aiGatewayConfig.defaultModelAlias),
  entry("korvo", "Pirro (api.korvo.example)", "kv-xxxxxxxx_…", "pirro pirro-pro"),
  entry("anthropic", "Claude", "sk-ant-…", "claude-opus-5 claude-sonnet-5 claude-fable-5 claude-opus-4-8 claude-opus-4-7 claude-sonnet-4-6 claude-haiku-4-5-20251001", "claude-sonnet-5"),
  entry("gemini", "Gemini", "AIza…", "gemini-3.7-flash gemini-3.1-pro-preview gemini-3.6-flash gemini-3.5-flash-lite"),
  entry("deepseek", "DeepSeek", "sk-…", "deepseek-v4-pro deepseek-v4-flash deepseek-v4-flash-vision-exp"),
  entry("openai", "OpenAI", "sk-…", "gpt-5.6-sol gpt-5.6-terra gpt-5.6-luna gpt-5.5 gpt-5.4 gpt-5.4-mini", "gpt-5.6-terra"),
  entry("kimi", "Kimi", "sk-…", "kimi-k3"),
  entry("glm", "GLM", "xxxxxxxx.xxxxxxxx", "glm-5.3 glm-5.2 glm-5-turbo"),
  entry("qwen", "Qwen", "sk-…", "qwen3.8-max qwen3.7-plus qwen3.7-flash"),
  entry("doubao", "Doubao", "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx", "doubao-seed-2-1-pro-260628 doubao-seed-2-1-turbo-260628"),
  entry("minimax", "MiniMax", "eyJ…", "MiniMax-M3 MiniMax-M2.7"),
  entry("xai", "Grok", "xai-…", "grok-4.6 grok-4.5"),
  entry("mistral", "Mistral", "API Key", "mistral-medium-latest mistral-large-latest mistral-small-latest"),
  entry("openrouter", "OpenRouter", "sk-or-…", "openrouter/auto anthropic/claude-sonnet-5 openai/gpt-5.6-sol moonshotai/kimi-k3"),
  { ...entry("custom", "Custom", "API Key", ""), needsBaseUrl: true },
];

export function findCatalogEntry(id: string): AiProviderEntry | undefined {
  return providerCatalog.find(provider => provider.id === id);
}
