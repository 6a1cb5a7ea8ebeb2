/*
 * Builds the default AI settings, lays a stored record over them, and judges whether the chosen
 * provider can be used. The defaults take their providers from the catalog, and a merge passes
 * each provider's entry through one tidying step, so a retired model or a key with stray spaces
 * does not get past it. A merged record may still name a provider that lacks a key or an address;
 * that is settled only when the effective provider is asked for.
 */
import { findCatalogEntry, providerCatalog } from "../../../bridge/ai-catalog.ts";
import type { AiProviderConfig, AiProviderId, AiSettings } from "../../../bridge/records/ai.ts";
import { isRecord, recordOf, stringOf } from "../../common/loose-values.ts";
import type { StoredAiSettings } from "./settings-file.ts";

/** Models that their provider no longer has, with what takes their place. */
const RETIRED_MODEL_IDS = [
  { provider: "deepseek", retired: "deepseek-chat", successor: "deepseek-v4-flash" },
  { provider: "deepseek", retired: "deepseek-reasoner", successor: "deepseek-v4-flash" },
];

/**
 * A base URL field is present only for providers that need one, so the other entries have no such
 * key at all.
 */
export function defaultAiSettings(): AiSettings {
  const entries = providerCatalog.map(({ id, defaultModel, needsBaseUrl }) => [
    id,
    { apiKey: "", model: defaultModel, ...(needsBaseUrl && { baseUrl: "" }) },
  ]);
  return { provider: "dunmo", providers: Object.fromEntries(entries), cloudToolsEnabled: true };
}

/** The settings for a stored record. A stored entry replaces its default whole; unknown providers are kept. */
export function mergeAiSettings(saved: StoredAiSettings, defaults: AiSettings): AiSettings {
  // Without a record of providers the defaults are returned as they are, and the other saved
  // fields are not read.
  if (!isRecord(saved.providers)) return defaults;
  const entries = Object.entries({ ...defaults.providers, ...saved.providers }).map(
    ([id, entry]) => [id, tidied(id, recordOf(entry))],
  );
  return {
    provider: (saved.provider ?? defaults.provider) as AiProviderId,
    providers: Object.fromEntries(entries),
    cloudToolsEnabled: isCloudToolsEnabled({ ...defaults, ...saved }),
  };
}

function tidied(id: string, entry: Record<string, unknown>): AiProviderConfig {
  // Both the provider and the model must match, so another provider's model of the same name is
  // left alone.
  const change = RETIRED_MODEL_IDS.find(row => row.provider === id && row.retired === entry.model);
  // The order matters: the successor and the trimmed values come after the spread and so win over
  // the stored ones. Fields not named here pass through.
  return {
    ...entry,
    ...(change && { model: change.successor }),
    apiKey: stringOf(entry.apiKey).trim(),
    ...(entry.baseUrl !== undefined && { baseUrl: stringOf(entry.baseUrl).trim() }),
  };
}

/** The chosen provider when it has all that it needs, else the gateway. */
export function effectiveProvider({ provider, providers }: AiSettings): AiProviderId {
  const listed = findCatalogEntry(provider);
  const config = listed && providers[provider];
  // An empty key or model counts as missing. A provider outside the catalog has no config here, so
  // it falls back to the gateway even with a full entry.
  const usable = config?.apiKey && config.model && (!listed?.needsBaseUrl || config.baseUrl);
  return usable ? provider : "dunmo";
}

/**
 * Only an explicit false turns the tools off; a missing value leaves them on.
 */
export function isCloudToolsEnabled(settings: Readonly<Record<string, unknown>>): boolean {
  return settings.cloudToolsEnabled !== false;
}
