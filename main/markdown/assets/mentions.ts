import { readFile } from "node:fs/promises";
import { decodeXml } from "../../common/xml/tags.ts";
import { scanImageReferences } from "../references/index.ts";
import { assetNameFromLink } from "./places.ts";

/** The beginnings of what a text may mean by an asset, in one writing; "all" when it may mean any. */
export type Mentions = readonly string[] | "all";

/** No note has more, and looking through them would hold up the application. */
const mostMentions = 20_000;

/** Whatever stands behind the folder's name, with the signs that Markdown escapes. */
const anyName = /assets(?:[/\\]|%2f|%5c)+((?:\\[!-/:-@[-`{-~]|[^\s/\\])+)/gi;

/** What a Markdown file refers to among the assets. */
export async function readMentions(path: string): Promise<Mentions> {
  const text = await readFile(path, "utf8");
  const { ranges, ambiguousHtml } = scanImageReferences(text);
  if (ambiguousHtml || text.includes("\0")) return "all";
  const references = ranges.flatMap(({ source }) => assetNameFromLink(source) ?? []);
  // Whether a link stands in code is for a page to decide: a file that a page shows must not go.
  const others = Array.from(text.matchAll(anyName), ([, name = ""]) => [name, meant(name)]).flat();
  const mentions = new Set([...references, ...others].map(oneWriting));
  return mentions.size > mostMentions ? "all" : [...mentions];
}

/** A name without escapes: a link may have those of Markdown, of HTML and of addresses. */
function meant(name: string): string {
  return decodeXml(name.replace(/\\(.)/g, "$1")).replace(/(?:%[\da-f]{2})+/gi, letters => {
    try {
      return decodeURIComponent(letters);
    } catch {
      return letters;
    }
  });
}

/** Systems that take "Ảnh.PNG" for "ảnh.png", or letters with marks of their own for whole ones, show either. */
export function oneWriting(name: string): string {
  return name.normalize().toLowerCase();
}
