/*
 * Looks through the numbered custom XML items for one that holds a bibliography and reads its
 * sources by element name from the raw text. An entry needs a tag, while its other fields fall
 * back to defaults or stay absent.
 */
import type { DocxSource } from "../model/index.ts";
import { bibliographyNamespace } from "../package/namespaces.ts";
import type { DocxPackage } from "../package/package.ts";
import { elementsIn } from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";
import { defined, notEmpty } from "../xml/values.ts";

/** The entries of the bibliography, which lies among the custom parts under any number. */
export async function readBibliographySources(zip: DocxPackage): Promise<DocxSource[]> {
  for (const path of zip.paths.filter(path => /^customXml\/item\d+\.xml$/.test(path))) {
    const xml = (await zip.text(path)) ?? "";
    // The first item that passes this text test is the answer, even when it yields no entries;
    // later items are not read.
    if (xml.includes("Sources") && xml.includes(bibliographyNamespace))
      return elementsIn(xml, "b:Source").flatMap(source => readSource(source) ?? []);
  }
  return [];
}

function readSource(xml: string): DocxSource | undefined {
  // The first element of a name wins, so of several authors the first is taken. Last "L" and First
  // "F" give "L, F"; without a First, just "L".
  const field = (name: string) => notEmpty(textsOf(xml, `b:${name}`)[0])?.trim();
  const tag = field("Tag");
  if (!tag) return undefined;
  return defined({
    tag,
    type: field("SourceType") ?? "Misc",
    author: field("Corporate") ?? [field("Last"), field("First")].filter(Boolean).join(", "),
    title: field("Title") ?? "",
    year: field("Year") ?? "",
    publisher: field("Publisher") ?? field("JournalName") ?? field("InternetSiteTitle"),
    url: field("URL"),
  });
}
