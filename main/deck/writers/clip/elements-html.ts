/** Copied elements of a slide, as HTML and as plain text for other programs. */
import { base64Of } from "../../../common/base64.ts";
import { joinDelimited } from "../../../common/delimited.ts";
import { withLinearEquations } from "../../../common/equations/linear.ts";
import { extensionOf } from "../../../common/file-types.ts";
import { pictureTypes } from "../../../common/picture-types.ts";
import { EMU_PER_PX } from "../../../common/units.ts";
import { xmlElement } from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type { XmlElement } from "../../../common/xml/tree.ts";
import type { SlideElement, SlideModel, TableElement } from "../../model/index.ts";
import { type PptxArchive, readElementOn } from "../../reader/index.ts";
import { isShape } from "../element/place.ts";
import { serializeElement } from "../element/serialize.ts";
import { paragraphsHtml, paragraphsText } from "./html.ts";

/** Drawings of elements that are neither text nor picture, in base 64, by their ids. */
export type Drawings = Readonly<Record<string, string>>;

/**
 * Media types by file extension. A file with another extension finds nothing here, so it is never
 * embedded as it is.
 */
const pictures = pictureTypes("png", "jpg", "jpeg", "gif", "bmp", "webp");

/** Elements of a slide in the forms that other programs take. */
export function elementsForOthers(
  slide: SlideModel,
  elements: readonly SlideElement[],
  archive: PptxArchive,
  drawings: Drawings = {},
): { html: string; text: string } {
  // Equations are tried first, so a text that has one comes out as words even when there is a
  // drawing of it.
  const told = elements.map(
    element =>
      withEquations(slide, element, archive) ?? elementForOthers(slide, element, archive, drawings),
  );
  return {
    html: told.map(({ html }) => html).join(""),
    text: told
      .map(({ text }) => text)
      .filter(Boolean)
      .join("\n"),
  };
}

/** The model leaves equations out: a text with one is read again, and has them in their places. */
function withEquations(slide: SlideModel, element: SlideElement, archive: PptxArchive) {
  const xml = serializeElement(element);
  // A group is left to `elementForOthers`, which sends its children back through
  // `elementsForOthers`, where each is tried alone.
  if (element.type === "group" || !/<m:oMath[\s>]/.test(xml)) return undefined;
  let html = "";
  // The callback returns only the text, so the HTML leaves by the outer variable, with a place
  // still standing where each equation belongs. No drawings are passed on, since a picture would
  // have no such places.
  const { text, equations } = withLinearEquations(writeEquation => {
    const read = readElementOn(slide, archive, xml, { writeEquation });
    const told = read && elementForOthers(slide, read, archive, {});
    html = told?.html ?? "";
    return told?.text ?? "";
  });
  if (equations.length === 0) return undefined;
  for (const { equation, place, words } of equations) {
    const omml = equation.children.map(xmlOf).join("");
    const shown = xmlElement("span", { "data-omml": omml }, escapeXmlText(words));
    // The replacement is a function because a `$` in the words or the markup would have a meaning
    // of its own in a replacement string.
    html = html.replace(place, () => shown);
  }
  return { html, text };
}

const xmlOf = (part: XmlElement | string): string =>
  typeof part === "string"
    ? escapeXmlText(part)
    : xmlElement(part.name, part.attributes, part.children.map(xmlOf).join(""));

function elementForOthers(
  slide: SlideModel,
  element: SlideElement,
  archive: PptxArchive,
  drawings: Drawings,
): { html: string; text: string } {
  const { cx, cy } = element.transform.offset;
  const image = (src: string, alt = "") => {
    const [width, height] = [cx, cy].map(size => Math.round(size / EMU_PER_PX));
    return { html: xmlElement("img", { src, alt, width, height }), text: "" };
  };
  const drawing = drawings[element.id];
  // A drawing goes before all the cases below, so a group that has one is not taken apart. Two
  // kinds pass it by: a box without fill and line, which is better given as its words, and a
  // picture whose own file already looks right.
  if (drawing && !isEmptyBox(element) && !isAsStored(element))
    return image(`data:image/png;base64,${drawing}`, "descr" in element ? element.descr : "");
  if (element.type === "group")
    return elementsForOthers(slide, element.children, archive, drawings);
  if (element.type === "table") return tableForOthers(element);
  if (element.type === "picture") {
    const bytes = archive.readBytes(element.mediaRef);
    const type = pictures[extensionOf(element.mediaRef)];
    // A missing file or an unlisted extension gives two empty strings, which leave no trace in the
    // joined result.
    return bytes && type
      ? image(`data:${type};base64,${base64Of(bytes)}`, element.descr)
      : { html: "", text: "" };
  }
  const paragraphs = "text" in element ? (element.text?.paragraphs ?? []) : [];
  // Blanks alone do not count as words, so an empty placeholder adds no empty paragraphs.
  const isSaid = paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim()));
  if (!isSaid) return { html: "", text: "" };
  return { html: paragraphsHtml(paragraphs), text: paragraphsText(paragraphs) };
}

/**
 * Any of these makes a picture look unlike its file, so its drawing is preferred. A geometry of
 * "rect" cuts nothing off and does not count.
 */
const CHANGES = [
  "srcRect",
  "presetGeometry",
  "customGeometry",
  "opacity",
  "softEdge",
  "duotone",
  "clrChange",
  "lum",
] as const;

/** Whether a picture shows as its file has it, in a form that others read. */
const isAsStored = (element: SlideElement) =>
  element.type === "picture" &&
  pictures[extensionOf(element.mediaRef)] !== undefined &&
  CHANGES.every(name => element[name] === undefined || element[name] === "rect");

/** Whether nothing shows of an element but the place for its words. */
const isEmptyBox = (element: SlideElement) =>
  isShape(element) &&
  [element.fill, element.stroke?.fill].every(fill => (fill?.type ?? "none") === "none");

/** In points: the letters of a table on a slide that names none, and those that it gets in other programs. */
const LETTERS = { here: 18, elsewhere: 11 };

function tableForOthers({ rows, colWidths }: TableElement) {
  const sizes = rows
    .flat()
    .flatMap(({ text }) => text?.paragraphs ?? [])
    .flatMap(({ runs }) => runs.map(({ fontSize = 0 }) => fontSize));
  // The largest named size sets the scale, and runs that name none count as 0. With 22 points it
  // is 11 / 22, so a column of 180 pixels becomes 90; with no size named it is 11 / 18, which
  // gives 110.
  const scale = LETTERS.elsewhere / (Math.max(0, ...sizes) || LETTERS.here);
  const columns = colWidths.map(width =>
    xmlElement("col", { width: (width / EMU_PER_PX) * scale }),
  );
  const lines = rows.map(cells => {
    // Merged cells lie under the span of another, and listing them would push the rest of the row
    // aside.
    const shown = cells
      .filter(({ merged }) => !merged)
      .map(({ text, gridSpan: colspan, rowSpan: rowspan }) =>
        xmlElement("td", { colspan, rowspan }, paragraphsHtml(text?.paragraphs ?? []) || "<br>"),
      );
    return xmlElement("tr", {}, shown.join("") || " ");
  });
  // Here merged cells stay, as plain text has no spans and later columns would otherwise shift.
  const texts = rows.map(cells => cells.map(({ text }) => paragraphsText(text?.paragraphs ?? [])));
  // Trimming takes away the tabs and line breaks that empty cells leave at the end.
  return {
    html: xmlElement("table", { border: 1 }, columns.join("") + lines.join("")),
    text: joinDelimited(texts, "\t").replaceAll("\r\n", "\n").trimEnd(),
  };
}
