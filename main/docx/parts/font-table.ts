import type { DocxFontInfo } from "../model/index.ts";
import { childrenNamed, tryParseXml, valOf } from "../xml/nodes.ts";
import { defined, notEmpty } from "../xml/values.ts";

/** The fonts that a document describes; none when the part cannot be read. */
export function readFontTable(xml: string): DocxFontInfo[] {
  return childrenNamed(tryParseXml(xml), "w:font").flatMap(font => {
    const name = font.attributes["w:name"];
    const value = (child: string) => notEmpty(valOf(font, child));
    if (!name) return [];
    return defined({
      name,
      altName: value("w:altName"),
      panose: value("w:panose1"),
      family: value("w:family"),
      pitch: value("w:pitch"),
    });
  });
}
