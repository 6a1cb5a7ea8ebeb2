import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";

/** The settings of one AI provider. */
export interface AiProviderSettings {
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

/** The server's mark of three characters, the key's public prefix, "_" and the secret part. */
const accountKeyForm = /^.{3}([0-9a-f]{8})_./i;

const file = new JsonRecord<StoredAiSettings>(
  () => join(platform.app.folder("userData"), "ai-settings.json"),
  value => (isRecord(value) ? value : {}),
  2,
);

/** Keys that no secure storage would take. They last until the process ends. */
const unstored = new Map<string, string>();

/** The stored settings with their keys readable, or an empty record. Read anew at each call. */
export function readAiSettings(): StoredAiSettings {
  const settings = file.read();
  const providers = eachProvider(settings, opened);
  for (const [id, apiKey] of unstored) providers[id] = { ...providers[id], apiKey };
  return { ...settings, ...(Object.keys(providers).length ? { providers } : {}) };
}

/** Replaces the stored settings. Keys reach the disk only through the system's secure storage. */
export function writeAiSettings(settings: StoredAiSettings): void {
  const before = file.read().providers ?? {};
  unstored.clear();
  const providers = eachProvider(settings, (entry, id) => sealed(id, entry, before[id]));
  file.write({ ...settings, ...(settings.providers ? { providers } : {}) });
}

/** This device's key of the signed-in account, or null. */
export function readAccountApiKey(): string | null {
  const key = readAiSettings().providers?.korvo?.apiKey;
  return typeof key === "string" && accountKeyForm.test(key) ? key : null;
}

/** Whether the stored account key is the one with this public prefix. */
export function hasAccountKey(prefix: string): boolean {
  return accountKeyForm.exec(readAccountApiKey() ?? "")?.[1] === prefix;
}

/** Stores the account's key and makes its provider the chosen one; without a key, removes it. */
export function writeProviderKey(key?: string): void {
  const settings = readAiSettings();
  const { apiKey: _, sealedKey: __, ...korvo } = settings.providers?.korvo ?? {};
  writeAiSettings({
    ...settings,
    ...(key ? { provider: "korvo" } : {}),
    providers: {
      ...settings.providers,
      korvo: { ...korvo, model: korvo.model || "pirro", ...(key ? { apiKey: key } : {}) },
    },
  });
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

function isRecord(value: unknown): value is Record<string, never> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
