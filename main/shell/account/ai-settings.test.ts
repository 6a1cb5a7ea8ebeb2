/*
 * Checks how the account's key is stored among the AI settings, using an in-memory platform but a
 * real file on disk. Before each test the file is rewritten with a readable openai key and no
 * account key, so the tests can follow both keys through writing, removal, locked storage and a
 * damaged file.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../../platform/memory/index.ts";
import { readAiSettings } from "../../docs-main/ai/settings-file.ts";
import { readAccountApiKey, writeProviderKey } from "./ai-settings.ts";

let platform: MemoryPlatform;
let path: string;
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  path = join(platform.app.folder("userData"), "ai-settings.json");
  mkdirSync(dirname(path), { recursive: true });
  // Runs before the file is written below, so the fixture's text replaces whatever this call saves
  // there.
  writeProviderKey();
  writeFileSync(
    path,
    JSON.stringify({
      provider: "openai",
      providers: { openai: { apiKey: "plain-1", model: "m" }, korvo: { baseUrl: "b" } },
      cloudToolsEnabled: false,
    }),
  );
});

test("a new account key chooses its provider and no key stays readable on the disk", () => {
  writeProviderKey("kv-0123abcd_secret");
  expect(readAiSettings()).toEqual({
    provider: "korvo",
    providers: {
      openai: { apiKey: "plain-1", model: "m" },
      korvo: { baseUrl: "b", model: "pirro", apiKey: "kv-0123abcd_secret" },
    },
    cloudToolsEnabled: false,
  });
  // plain-1 began as readable text, so writing one key must also protect the others.
  expect(readFileSync(path, "utf8")).not.toMatch(/secret|plain-1/);

  // Removing the key leaves the provider chosen: it stays korvo and does not return to openai.
  writeProviderKey();
  expect(readAccountApiKey()).toBeNull();
  expect(readAiSettings().provider).toBe("korvo");
  expect(readAiSettings().providers?.openai?.apiKey).toBe("plain-1");
});

test("a locked secure storage costs no key", () => {
  writeProviderKey("kv-0123abcd_first");
  platform.secrets.isAvailable = false;
  expect(readAccountApiKey()).toBeNull();
  // While storage is locked, a new key can be used but must not reach the file as plain text.
  writeProviderKey("kv-0123abcd_second");
  expect(readAccountApiKey()).toBe("kv-0123abcd_second");
  expect(readFileSync(path, "utf8")).not.toContain("second");

  // The write made under lock must have kept the openai key it could not read.
  platform.secrets.isAvailable = true;
  expect(readAiSettings().providers?.openai?.apiKey).toBe("plain-1");
});

// After three characters the form needs eight hex digits and "_"; "other" fails at its first
// letter.
test("a key of another form is not an account key", () => {
  writeProviderKey("sk-other");
  expect(readAccountApiKey()).toBeNull();
});

test("a damaged file is set aside before the key is written", () => {
  writeFileSync(path, '{"providers": {"openai"');
  writeProviderKey("kv-0123abcd_secret");
  expect(readAccountApiKey()).toBe("kv-0123abcd_secret");
  // The broken text survives in the .hong copy.
  expect(readFileSync(`${path}.hong`, "utf8")).toContain("openai");
});
