import { isWrittenToday } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import type { Editor } from "../editing/editor.ts";
import { rPrOf } from "../model/schema.ts";

const named = /="((?:\.vn|vni[- ])[^"]*)"/gi;

/** The fonts from before Unicode that a document names, also at the edges of its pages, and that its texts are coded for. */
export async function oldFontsIn({ source, doc, looks }: Editor): Promise<string[]> {
  const { documentXml, stylesXml, context } = source;
  const table = await context.zip.text("word/fontTable.xml").catch(() => undefined);
  const names = [documentXml, stylesXml, table ?? ""].flatMap(xml =>
    Array.from(xml.matchAll(named), ([, name = ""]) => name),
  );
  if (!names.length) return [];
  const texts = new Map<string, string[]>();
  doc.descendants((node, _, parent) => {
    if (node.isText && parent)
      texts
        .getOrInsert(looks.font(parent.attrs.pPr ?? "", rPrOf(node.marks)), [])
        .push(node.text ?? "");
  });
  return [...new Set(names)].filter(name => !isWrittenToday(texts.get(name) ?? []));
}
