/*
 * Turns a provider's id and the user's configuration into an address, a protocol and the
 * peculiarities of its requests. `getProvider` joins the catalogue entry to a resolver from the
 * table, and the caller runs that resolver later with the configuration. Most rows come from
 * `endpoint`, which lets the user's own address win over the built-in one. Nothing is cached, so a
 * changed configuration or gateway address counts from the next resolve.
 */
import {
  type AiProviderEntry,
  aiGatewayConfig,
  findCatalogEntry,
} from "../../../bridge/ai-catalog.ts";
import type { AiProviderConfig, AiProviderId } from "../../../bridge/records/ai.ts";
import { fixedAddresses } from "../../common/fixed-addresses.ts";

/** Where a provider answers, and how it wants to be asked. */
export interface ProviderEndpoint {
  readonly protocol: "openai-compatible" | "anthropic" | "gemini";
  readonly baseUrl: string;
  /**
   * Either true or absent, not false: the builders leave the field out when it does not apply.
   */
  readonly omitTemperature?: true;
  readonly useMaxCompletionTokens?: true;
  readonly bodyExtras?: Readonly<Record<string, unknown>>;
}

type Resolver = (config: AiProviderConfig) => ProviderEndpoint;

export interface AiProviderSpec {
  readonly meta: AiProviderEntry;
  readonly capabilities: { readonly auth: "dunmo-login" | "api-key"; readonly vision: boolean };
  readonly resolveEndpoint: Resolver;
}

/**
 * Also the address that `settings-file.ts` gives to a flat settings file without one.
 */
export const OPENAI_ROOT = "https://api.openai.com/v1";
const DEEPSEEK_BODY_EXTRAS = { thinking: { type: "disabled" } };

/**
 * The `Record` over `AiProviderId` makes the compiler ask for a row when an id is added.
 */
const providerTable: Record<AiProviderId, Resolver> = {
  // Built without `endpoint`, so the model's name is not looked at: "gpt-5" keeps its temperature
  // here.
  dunmo: ({ baseUrl }) => ({
    protocol: "openai-compatible",
    baseUrl: baseUrl || aiGatewayBaseUrl(),
  }),
  // The path of a request is appended to `baseUrl` later, so the full completions address loses
  // its ending: "…/v1/chat/completions" becomes "…/v1". The outer function puts off reading the
  // address until the resolve.
  korvo: config => endpoint(fixedAddresses.completions.replace(/\/chat\/completions$/, ""))(config),
  anthropic: endpoint("https://api.anthropic.com", { protocol: "anthropic" }),
  gemini: endpoint("https://generativelanguage.googleapis.com/v1beta", { protocol: "gemini" }),
  deepseek: endpoint("https://api.deepseek.com/v1", { bodyExtras: DEEPSEEK_BODY_EXTRAS }),
  openai: endpoint(OPENAI_ROOT, { useMaxCompletionTokens: true }),
  kimi: endpoint("https://api.moonshot.ai/v1", { omitTemperature: true }),
  glm: endpoint("https://open.bigmodel.cn/api/paas/v4"),
  qwen: endpoint("https://dashscope.aliyuncs.com/compatible-mode/v1"),
  doubao: endpoint("https://ark.cn-beijing.volces.com/api/v3"),
  minimax: endpoint("https://api.minimax.io/v1"),
  xai: endpoint("https://api.x.ai/v1"),
  mistral: endpoint("https://api.mistral.ai/v1"),
  openrouter: endpoint("https://openrouter.ai/api/v1"),
  custom: config => {
    // Thrown at the resolve, so `getProvider("custom")` itself still succeeds.
    if (!config.baseUrl) throw new Error("A custom provider requires a Base URL");
    return endpoint(config.baseUrl)(config);
  },
};
const withoutVision: readonly AiProviderId[] = ["glm", "qwen", "minimax", "mistral"];

/** Fails for an id that the catalogue lacks. */
export function getProvider(id: string): AiProviderSpec {
  const meta = findCatalogEntry(id);
  if (!meta) throw new Error(`Unknown provider: ${id}`);
  return {
    meta,
    capabilities: {
      auth: id === "dunmo" ? "dunmo-login" : "api-key",
      vision: !withoutVision.includes(meta.id),
    },
    resolveEndpoint: providerTable[meta.id],
  };
}

/** The root of the maker's gateway. Read anew at each use. */
export function aiGatewayBaseUrl(): string {
  // `||` makes a variable of nothing but spaces count as unset.
  const root = process.env.DUNMO_GATEWAY_URL?.trim() || aiGatewayConfig.gatewayUrl;
  return root.replace(/\/+$/, "");
}

function endpoint(root: string, options: Partial<ProviderEndpoint> = {}): Resolver {
  // `options` is spread last and wins: it replaces the default protocol, and kimi omits the
  // temperature whatever its model is called.
  return ({ baseUrl, model = "" }) => ({
    protocol: "openai-compatible",
    baseUrl: baseUrl || root,
    ...(modelOmitsTemperature(model) && { omitTemperature: true }),
    ...options,
  });
}

/** These families refuse a request that names a temperature. */
function modelOmitsTemperature(model: string): boolean {
  // The family must open the name or follow a slash, in lower case: "openai/gpt-5.6-sol" matches,
  // "GPT-5" does not.
  return /(^|\/)(kimi-k3|gpt-5)/.test(model);
}
