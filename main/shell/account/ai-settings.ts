import { readAiSettings, writeAiSettings } from "../../docs-main/ai/settings-file.ts";

/** The server's mark of three characters, the key's public prefix, "_" and the secret part. */
const accountKeyForm = /^.{3}([0-9a-f]{8})_./i;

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
