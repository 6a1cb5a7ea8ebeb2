import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../platform/current.ts";
import { writeFileAtomic } from "../common/atomic-write.ts";
import { brand } from "../common/brand.ts";
import { answer, listen } from "../common/channels.ts";
import { readJsonOrNull, setAsideIfDamaged, writeJsonAtomic } from "../common/json-file.ts";
import { readSession } from "../common/session.ts";
import { currentLanguage, setLanguage } from "../common/translator.ts";
import { sitePartitionWithUserAgent } from "./sites.ts";

/** Small things that pages ask of the system: what they keep, notifications, links, the language. */
export function registerPageServices(): void {
  const cache = () => join(platform.app.folder("userData"), "conversations.json");
  answer("cache:read", async () => {
    // The page writes after it has read: a damaged cache has to be out of the way by then.
    await setAsideIfDamaged(cache());
    return readFile(cache()).catch(() => null);
  });
  answer("cache:write", (_, file) => writeFileAtomic(cache(), file));

  const unsent = () => join(platform.app.folder("userData"), "unsent-work.json");
  answer("unsent:read", async () => {
    await setAsideIfDamaged(unsent());
    return readJsonOrNull(unsent());
  });
  answer("unsent:write", (_, work) => writeJsonAtomic(unsent(), work));

  answer("site:partition", () => {
    const session = readSession();
    return session && sitePartitionWithUserAgent(session.siteUrl);
  });
  answer("notify:toast", (_, { title, body }) => {
    const { notifications } = platform.system;
    if (notifications.supported()) notifications.show(title, body);
  });
  answer("app:get-language", () => currentLanguage());
  listen("app:use-language", (_, language) => setLanguage(language === "en" ? "en" : "vi"));
  answer("open:external", async (_, address) => ({ ok: await openOutside(address) }));
}

/** Only web pages and documents for a partner application that is installed leave this way. */
async function openOutside(address: string): Promise<boolean> {
  const starts = (...schemes: string[]) =>
    schemes.some(scheme => String(address).startsWith(`${scheme}://`));
  try {
    const allowed = starts(brand.telvoProtocol, "dunmo")
      ? await platform.system.programFor(address)
      : starts("https", "http");
    if (allowed) await platform.system.openExternal(address);
    return Boolean(allowed);
  } catch {
    return false;
  }
}
