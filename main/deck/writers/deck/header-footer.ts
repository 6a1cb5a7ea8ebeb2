/*
 * Reads and replaces the date, footer and slide number placeholders that stand directly on slides.
 * Reading and stamping both find them through the same filter over one table, whose keys are the
 * placeholder types. Stamping goes slide by slide: it removes the old shapes, builds XML for the
 * texts that are not empty, and hands it to appendRawElements, which writes the slide and reads it
 * again.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import type { ShapeElement, SlideModel, SlideSize, TextRun } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { defined } from "../../reader/values.ts";
import { appendRawElements, nextShapeId } from "../element/append.ts";
import { presetGeometryXml } from "../element/new-shape.ts";
import { isShape } from "../element/place.ts";
import { removeSlideElement } from "../element/remove.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { materializeSlide } from "../file/slide-xml.ts";
import { paragraphXml } from "../text/text-xml.ts";

/** What stands at the foot of every slide; an empty text means none. */
export interface HeaderFooterSpec {
  /**
   * With dateAuto this is the text inside the field; when it is empty, no date is added even then.
   */
  date?: string | undefined;
  /** The date is a field that other programs keep up to date. */
  dateAuto?: boolean | undefined;
  footer?: string | undefined;
  slideNum?: boolean | undefined;
}

export interface HeaderFooterState {
  footer: string | null;
  slideNum: boolean;
  date: string | null;
}

/** `left` and `width` are shares of the slide's width. */
const HEADER_FOOTER_TYPES = {
  dt: { idx: 10, sz: "half", name: "Date", left: 0.05, width: 0.22, align: "left" },
  ftr: { idx: 11, sz: "quarter", name: "Footer", left: 0.3, width: 0.4, align: "center" },
  sldNum: { idx: 12, sz: "quarter", name: "Slide Number", left: 0.86, width: 0.09, align: "right" },
} as const;

type FooterType = keyof typeof HEADER_FOOTER_TYPES;
type FooterText = Pick<TextRun, "text" | "field">;

/**
 * Shapes inside groups are not searched. A shape without a placeholder counts as "", which is no
 * key of the table.
 */
function footersOf(slide: SlideModel): ShapeElement[] {
  return slide.elements
    .filter(isShape)
    .filter(({ placeholder = "" }) => Object.hasOwn(HEADER_FOOTER_TYPES, placeholder));
}

/** What a slide itself shows of date, footer and number. */
export function readHeaderFooter(slide: SlideModel): HeaderFooterState {
  // With several of one type the last wins, which is the one in front.
  const last = (type: FooterType) =>
    footersOf(slide).findLast(({ placeholder }) => placeholder === type);
  // Paragraphs are joined by line breaks; a placeholder that is missing or holds just blanks gives
  // null.
  const textOf = (type: FooterType) =>
    last(type)
      ?.text?.paragraphs.map(({ runs }) => runs.map(({ text }) => text).join(""))
      .join("\n")
      .trim() || null;
  // For the number its placeholder is enough, whatever its text, while date and footer need words.
  return { footer: textOf("ftr"), slideNum: last("sldNum") !== undefined, date: textOf("dt") };
}

/** Replaces the date, footer and number of every slide. False when there was nothing to remove and nothing to add. */
export function stampHeaderFooter(
  opened: OpenedDeck,
  { date, dateAuto, footer, slideNum }: HeaderFooterSpec,
): boolean {
  let changed = false;
  opened.deck.slides.forEach((slide, index) => {
    const old = footersOf(slide);
    // The filter made a list of its own, so removing elements from the slide does not disturb this
    // loop.
    for (const { id } of old) removeSlideElement(opened, slide, id);
    const texts: [FooterType, FooterText][] = [
      ["dt", defined({ text: date ?? "", field: dateAuto ? "datetime1" : undefined })],
      ["ftr", { text: footer ?? "" }],
      ["sldNum", { text: slideNum ? String(index + 1) : "", field: "slidenum" }],
    ];
    // Asked for once, since the new shapes are not on the slide until they are appended. They
    // count on from here after the empty texts are dropped: with 7 free, a footer and a number get
    // 7 and 8.
    const firstId = nextShapeId(slide);
    const shapes = texts
      .filter(([, { text }]) => text !== "")
      .map(([type, text], i) => headerFooterShapeXml(firstId + i, type, text, opened.deck.size));
    if (old.length + shapes.length === 0) return;
    changed = true;
    // An empty list gives null before anything is written, so a slide that has just lost its old
    // shapes must be written here.
    if (!appendRawElements(opened, index, shapes)) materializeSlide(opened, index);
  });
  return changed;
}

function headerFooterShapeXml(
  id: number,
  type: FooterType,
  text: FooterText,
  size: SlideSize,
): string {
  const { idx, sz, name, left, width, align } = HEADER_FOOTER_TYPES[type];
  // On a slide 1000 wide and 800 high the footer begins at x 300, is 400 wide, and reaches from y
  // 744 to 780.
  const box = { x: left * size.cx, y: 0.93 * size.cy, cx: width * size.cx, cy: 0.045 * size.cy };
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name} Placeholder ${id}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>` +
    `<p:nvPr>${xmlElement("p:ph", { type, sz, idx })}</p:nvPr></p:nvSpPr>` +
    `<p:spPr>${xfrmXml(uprightTransform(box))}${presetGeometryXml("rect")}</p:spPr><p:txBody>` +
    `<a:bodyPr vert="horz" lIns="0" tIns="0" rIns="0" bIns="0" rtlCol="0" anchor="ctr"/><a:lstStyle/>` +
    `${paragraphXml({ align, runs: [{ ...text, fontSize: 12, color: "#898989" }] })}</p:txBody></p:sp>`
  );
}
