import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { isRecord, stringOf } from "../../common/loose-values.ts";
import { OPENAI_ROOT } from "./providers.ts";

/** The settings of one AI provider. */
interface AiProviderSettings {
  apiKey?: string;
  /** A key that cannot be opened now, as it stands in the file. */
  sealedKey?: string;
  model?: string;
  baseUrl?: string;
}

/** What "ai-settings.json" holds; fields that are not named here are kept as they are. */
export interface StoredAiSettings {
  provider?: string;
  providers?: Record<string, AiProviderSettings>;
  [other: string]: unknown;
}

const file = new JsonRecord<StoredAiSettings>(
  () => join(platform.app.folder("userData"), "ai-settings.json"),
  value => (isRecord(value) ? value : {}),
  2,
);

/** Keys that no secure storage would take. They last until the process ends. */
const unstored = new Map<string, string>();

/** The stored settings with their keys readable, or an empty record. Read anew at each call. */
export function readAiSettings(): StoredAiSettings {
  const settings = storedSettings();
  const providers = eachProvider(settings, opened);
  for (const [id, apiKey] of unstored) providers[id] = { ...providers[id], apiKey };
  return { ...settings, ...(Object.keys(providers).length ? { providers } : {}) };
}

/** Replaces the stored settings. Keys reach the disk only through the system's secure storage. */
export function writeAiSettings(given: StoredAiSettings): void {
  const settings = withoutFlatKey(given);
  const before = storedSettings().providers ?? {};
  unstored.clear();
  const providers = eachProvider(settings, (entry, id) => sealed(id, entry, before[id]));
  file.write({ ...settings, ...(settings.providers ? { providers } : {}) });
}

function storedSettings(): StoredAiSettings {
  return withoutFlatKey(file.read());
}

/** The oldest files hold one endpoint at their top level: it is the custom provider, and none is chosen. */
function withoutFlatKey(settings: StoredAiSettings): StoredAiSettings {
  const { apiKey, model, baseUrl, provider: _, ...others } = settings;
  if (settings.providers || !stringOf(apiKey)) return settings;
  const custom = {
    apiKey: stringOf(apiKey),
    model: stringOf(model),
    baseUrl: typeof baseUrl === "string" ? baseUrl : OPENAI_ROOT,
  };
  return { ...others, providers: { custom } };
}

function opened(entry: AiProviderSettings): AiProviderSettings {
  const { sealedKey, ...rest } = entry;
  if (!sealedKey) return entry;
  try {
    return { ...rest, apiKey: platform.secrets.decrypt(Buffer.from(sealedKey, "base64")) };
  } catch {
    return entry;
  }
}

function sealed(
  id: string,
  entry: AiProviderSettings,
  before: AiProviderSettings | undefined,
): AiProviderSettings {
  const { apiKey, sealedKey: _, ...rest } = entry;
  if (!apiKey) return entry;
  if (platform.secrets.available()) {
    const bytes = platform.secrets.encrypt(apiKey);
    return { ...rest, sealedKey: Buffer.from(bytes).toString("base64") };
  }
  // A key that an earlier version left readable is the user's only copy: it stays as it is.
  if (before?.apiKey === apiKey) return entry;
  unstored.set(id, apiKey);
  return rest;
}

function eachProvider(
  settings: StoredAiSettings,
  change: (entry: AiProviderSettings, id: string) => AiProviderSettings,
): Record<string, AiProviderSettings> {
  const entries = isRecord(settings.providers) ? Object.entries(settings.providers) : [];
  return Object.fromEntries(
    entries.map(([id, entry]) => [id, isRecord(entry) ? change(entry, id) : entry]),
  );
}
