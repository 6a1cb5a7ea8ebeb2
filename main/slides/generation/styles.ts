/** What the assistant remembers of looks: beside a deck its style, and in the per-user folder named templates. */
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { readJsonOrNull, writeJsonAtomic } from "../../common/json-file.ts";
import { errorMessage, recordOf, stringOf } from "../../common/loose-values.ts";
import type { DeckChannels, ViewChannels } from "../channels.ts";
import { slidesMessage } from "../messages/index.ts";

/**
 * A function, not a constant, so the per-user folder is asked for at each use and not once while
 * the module loads.
 */
const folder = () => join(platform.app.folder("userData"), "style-templates");
const fileOf = (cleanName: string) => join(folder(), `${cleanName}.json`);
const readTemplate = async (path: string) => recordOf(await readJsonOrNull(path));

/**
 * Makes a name fit for a file: "a/b:c" becomes "a_b_c". Names that differ only in the replaced
 * characters, or after the 64th, share one file, and a later save replaces the earlier.
 */
function cleanNameOf(name: unknown): string {
  return stringOf(name)
    .replace(/[/\\:*?"<>|]/g, "_")
    .slice(0, 64);
}

export const sidecarChannels = {
  async "ai:save-sidecar"({ path }, style) {
    // A folder that is gone is not made again: the next save would take it for the deck's.
    if (!path.endsWith(".pptx") || !existsSync(dirname(path))) return { ok: false };
    // "talk.pptx" gives "talk.styleskill.json". The test of the ending above matters here: with
    // another ending the replacement would change nothing and the style would be written over the
    // file at `path` itself.
    return writeJsonAtomic(path.replace(/\.pptx$/, ".styleskill.json"), style).then(
      () => ({ ok: true }),
      () => ({ ok: false }),
    );
  },
} satisfies DeckChannels;

export const styleChannels = {
  async "ai:save-style-template"(_, given, template) {
    const name = cleanNameOf(given);
    if (!name) return { ok: false, error: slidesMessage("errTplNameInvalid") };
    // The clean name comes after the spread, so it wins over a name within the template and agrees
    // with the file's.
    return writeJsonAtomic(fileOf(name), { ...template, name }).then(
      () => ({ ok: true }),
      error => ({ ok: false, error: errorMessage(error) }),
    );
  },

  async "ai:list-style-templates"() {
    // Before the first template is saved the folder may not exist; the failed read then counts as
    // an empty list.
    const files = (await readdir(folder()).catch(() => [])).filter(file => file.endsWith(".json"));
    // The files are read one after another and the list keeps their order. A template that holds
    // no name is listed under that of its file.
    return Array.fromAsync(files, async file => {
      const { name, topic, createdAt } = await readTemplate(join(folder(), file));
      return {
        name: stringOf(name) || file.replace(/\.json$/, ""),
        topic: stringOf(topic),
        createdAt: stringOf(createdAt),
      };
    });
  },

  async "ai:load-style-template"(_, name) {
    // The name is cleaned just as on saving, so the name first typed finds its file. Messages
    // still show it as it was asked for.
    const path = fileOf(cleanNameOf(name));
    if (!existsSync(path)) return { ok: false, error: slidesMessage("errTplMissing", { name }) };
    const { styleSkill, topic } = await readTemplate(path);
    if (!styleSkill) return { ok: false, error: slidesMessage("errTplNoSkill", { name }) };
    return { ok: true, styleSkill, topic: stringOf(topic) };
  },
} satisfies ViewChannels;
