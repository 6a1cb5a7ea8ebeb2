/** The names that decks get when nobody chose one. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { uniquePath } from "../../common/save-locations.ts";
import { slidesMessage } from "../messages/index.ts";

const longestTitle = 40;
const mostNamesakes = 99;

/** A free path in a folder, named after the present moment. */
export function untitledDraftPath(folder: string): Promise<string> {
  const local = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000);
  const moment = local.toISOString().slice(0, 19).replace(/[-:]/g, "").replace("T", "-");
  return uniquePath(folder, `${slidesMessage("untitledDraft")}-${moment}.pptx`);
}

/** What a file's name can hold of a title; may be empty. */
function cleanDeckTitle(title: string): string {
  const words = title.replace(/[\\/:*?"<>|\p{Cc}\s]+/gu, " ").trim();
  const bare = words.replace(/^\.+|\.+$/g, "").trim();
  return [...bare].slice(0, longestTitle).join("").trim();
}

/** A free path in a folder, named after a title as far as that can be. */
export async function uniqueDeckPath(folder: string, title: string): Promise<string> {
  const stem = cleanDeckTitle(title);
  for (let n = 1; stem && n <= mostNamesakes; n++) {
    const path = join(folder, `${stem}${n > 1 ? `-${n}` : ""}.pptx`);
    if (!existsSync(path)) return path;
  }
  return untitledDraftPath(folder);
}
