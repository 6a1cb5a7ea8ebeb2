/*
 * Turns one element of the body, given by name and raw XML, into the content of a block.
 * Paragraphs and tables go to their own readers, while section properties, breaks and markers
 * become labelled passthrough blocks. A content control or tracked change is read through the
 * first paragraph or table in it, by a second call of the same function, and the result is then
 * joined with the control's shell or the revision's data.
 */
import type { DocxReadContext } from "../context.ts";
import type { BlockContent } from "../model/index.ts";
import { buildTableBlock } from "../tables/index.ts";
import { readRevisionInfo } from "../text/revisions.ts";
import { tryParseXml } from "../xml/nodes.ts";
import { firstTag, hasPageBreak, hasTag } from "../xml/raw.ts";
import { hasText, readableTextOf } from "../xml/raw-text.ts";
import { classifyParagraph } from "./classify-paragraph.ts";
import { blocksIn, labelOfControl, readSdtShell } from "./content-controls.ts";
import type { BlockPlace } from "./paragraph-source.ts";

/** They mark a place between paragraphs and show nothing. */
const BODY_MARKER_ELEMENTS =
  /^w:(?:proofErr|(?:bookmark|perm|(?:comment|moveFrom|moveTo|customXmlIns|customXmlDel)Range)(?:Start|End))$/;

/** What an element of the body says. Whatever is not modelled is passed through with a label, so nothing is lost. */
export async function classifyBlock(
  name: string,
  xml: string,
  place: BlockPlace,
  context: DocxReadContext,
): Promise<BlockContent> {
  if (name === "w:p") return classifyParagraph(xml, place, context);
  if (name === "w:tbl") {
    // The media must be in `mediaByRid` before the table is built, so this is awaited first.
    await context.pictures.addMediaForXml(context.rels, xml, context.mediaByRid);
    return buildTableBlock(xml, context);
  }
  if (name === "w:sectPr")
    return { type: "passthrough", label: "Section properties", hidden: true };
  if (name === "w:br" && hasPageBreak(xml))
    return { type: "passthrough", label: "Page break", fieldDisplay: { kind: "pageBreak" } };
  // A `w:br` gets here only when the test above found no page break in it, so the two tests cannot
  // change places.
  if (name === "w:br" || BODY_MARKER_ELEMENTS.test(name))
    return { type: "passthrough", label: name, invisibleMarker: true };
  const [first, ...others] =
    name === "w:sdt" || name === "w:ins" || name === "w:del" ? blocksIn(xml) : [];
  if (!first)
    return name === "w:sdt"
      ? bareControl(xml)
      : { type: "passthrough", label: name, previewText: readableTextOf(xml) };
  // `blocksIn` lists only `w:p` and `w:tbl`, so this goes one level deep. The block inside is
  // given the place of the outer element.
  const inner = await classifyBlock(first.name, xml.slice(first.start, first.end), place, context);
  if (name !== "w:sdt") return revised(inner, name, xml, others.length > 0);
  if (first.name === "w:tbl") return inner;
  const sdtShell = readSdtShell(xml);
  // The order counts: a label from the inner block replaces that of the control.
  return { label: labelOfControl(sdtShell), ...inner, sdtShell };
}

function bareControl(xml: string): BlockContent {
  // A control with a drawing but no words still shows something, so it must not become an
  // invisible marker.
  const shows = hasText(xml) || hasTag(xml, "w:drawing|w:pict");
  return {
    type: "passthrough",
    label: "Content control",
    ...(shows ? { previewText: readableTextOf(xml) } : { invisibleMarker: true }),
  };
}

/** Only the first block of a tracked change is modelled: when it holds more, the preview has the words of all. */
function revised(first: BlockContent, name: string, xml: string, holdsMore: boolean): BlockContent {
  // Only the start tag is parsed, closed at once by an end tag: the attributes are read without
  // parsing the content. When that fails, there are none.
  const { attributes = {} } = tryParseXml(`${firstTag(xml, name)}</${name}>`) ?? {};
  const blockRevision = {
    kind: name === "w:ins" ? "ins" : "del",
    ...readRevisionInfo({ attributes }),
  } as const;
  return { ...first, blockRevision, ...(holdsMore && { previewText: readableTextOf(xml) }) };
}
