/*
 * Turns the bytes of a binary Word document into lines of text by rebuilding its paragraphs as XML
 * elements and passing them to the line code that DOCX files use. Notes, comments and placed text
 * boxes go into one shared map, `asides`, under the letter position where they stand. `blocksOf`
 * receives that map through `sources`, so the body is told after the loops that fill it. The
 * result joins headers, labelled body lines and footers, in that order.
 */
import { isZipBytes, openZip } from "../../../common/archive/zip.ts";
import { fontForWords } from "../../../common/fonts/vietnamese-fonts.ts";
import { isCompoundFile } from "../../../common/office-crypto/index.ts";
import { mark } from "../../../common/told/marks.ts";
import { docxToText } from "../../../docx/index.ts";
import { oldFontsIn } from "../../../docx/text/old-fonts.ts";
import { type Line, linesOf, withLabels } from "../../../docx/told/lines.ts";
import { serializeNode, type XmlElement } from "../../../docx/xml/nodes.ts";
import { unlessDamaged } from "../damage.ts";
import { asidesIn, pageEdgesIn, readAuthors, readFonts, textBoxesIn } from "./asides.ts";
import { blocksOf, element, type Sources } from "./body.ts";
import { DocFile, type Range } from "./file.ts";
import { Letters } from "./letters.ts";
import { readLists } from "./lists.ts";
import { readStyles, usualFontOf } from "./styles.ts";

/** What a document of Word 97 to 2003 shows, told like a DOCX. */
export async function legacyDocToText(bytes: Buffer): Promise<string> {
  // Files are renamed rather than converted.
  if (isZipBytes(bytes)) return docxToText(bytes, openZip);
  if (!isCompoundFile(bytes)) throw new Error("Unable to read this type of file");
  const file = new DocFile(bytes);
  const fonts = unlessDamaged(() => readFonts(file.table("fonts")), []);
  // `sources` keeps this same map while the loops below add to it; a copy taken here would leave
  // the body without its references.
  const asides = new Map<number, XmlElement>();
  const sources: Sources = {
    file,
    fonts,
    usualFont: fonts[usualFontOf(file) ?? -1],
    asides,
    letters: new Letters(file),
    styleOf: unlessDamaged(
      () => readStyles(file),
      () => ({ paragraph: [], letters: [] }),
    ),
  };
  const styles = new Map();
  const whole = { start: 0, end: sources.letters.text.length };
  const telling = {
    context: {
      styles,
      // Each run names its font.
      oldFonts: fonts.some(font => fontForWords(font))
        ? oldFontsIn(blocksOf(whole, sources).map(serializeNode), { styles })
        : new Map(),
      numbering: unlessDamaged(() => readLists(file, fonts), new Map()),
      numFormats: new Map(),
      xmlSpacePreserve: true,
    },
    notes: new Map<string, string>(),
    graphics: new Map(),
    comments: [] as { id: string; author: string; text: string }[],
  };
  const tell = (range: Range) => {
    const lines: Line[] = blocksOf(range, sources).flatMap(block => linesOf(block, telling));
    return withLabels(lines, telling);
  };

  for (const kind of ["footnote", "endnote"] as const)
    for (const [i, { at, range }] of asidesIn(file, kind, 2).entries()) {
      // The index links a note to its reference: the second endnote is stored as `endnote:1`, and
      // its reference carries the `w:id` 1.
      telling.notes.set(
        `${kind}:${i}`,
        serializeNode(element(`w:${kind}`, {}, ...blocksOf(range, sources))),
      );
      asides.set(at, element(`w:${kind}Reference`, { "w:id": String(i) }));
    }
  const authors = unlessDamaged(() => readAuthors(file.table("authors")), []);
  for (const [i, { at, range, record }] of asidesIn(file, "comment", 30).entries()) {
    // The record holds an index into the list of authors; one outside the list, or a list that
    // could not be read, gives an empty name.
    const author = authors[record.readUInt16LE(20)] ?? "";
    telling.comments.push({ id: String(i), author, text: tell(range).join(" ").trim() });
    asides.set(at, element("w:commentReference", { "w:id": String(i) }));
  }
  // A box in a group of shapes does not say where it stands.
  const unplaced: XmlElement[] = [];
  for (const { at, range: whole } of textBoxesIn(file)) {
    const range = withoutLastMarks(whole, sources.letters.text);
    const box = element("w:txbxContent", {}, ...blocksOf(range, sources));
    if (at === undefined) unplaced.push(box);
    else asides.set(at, element("w:pict", {}, box));
  }
  const { headers, footers } = pageEdgesIn(file);
  // Ranges that tell the same words give one mark, as the set drops repeats; ranges with nothing
  // but blank lines give an empty string and are left out.
  const edges = (name: string, ranges: readonly Range[]) =>
    new Set(
      ranges
        .map(range =>
          tell(range)
            .filter(line => line.trim())
            .join(" ¶ "),
        )
        .filter(Boolean)
        .map(words => mark(name, words)),
    );
  // Unplaced boxes join before the labels are made, so the body and these boxes are labelled in
  // one pass.
  const lines = [...blocksOf(file.text("body"), sources), ...unplaced].flatMap(block =>
    linesOf(block, telling),
  );
  return [
    ...edges("header", headers),
    ...withLabels(lines, telling),
    ...edges("footer", footers),
  ].join("\n");
}

/** Behind the text of a box stand marks of paragraphs that do not show. */
function withoutLastMarks({ start, end }: Range, text: string): Range {
  // One mark stays to end the last paragraph: for "ab\r\r\r" at 10 to 15 the end moves to 14, then
  // 13, and stops because "b\r" stands at 11.
  let last = end;
  while (last - 2 >= start && text.startsWith("\r\r", last - 2)) last--;
  return { start, end: last };
}
