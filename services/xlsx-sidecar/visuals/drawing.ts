/*
 * Reads the drawing part of a sheet and lists its charts, pictures and shapes with their anchors.
 * Each anchor element gives one object; a group is taken apart, and its members get anchors worked
 * out from the group's own coordinates. What a member shows is then read from the object and the
 * parts it refers to, and a picture is registered in the book's media under the id of the visual.
 * Only objects outside groups get the address that edits need.
 */
import {
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../main/common/xml/tree.ts";
import { drawingIndex, drawingPath } from "../../../main/workbook/records/fields.ts";
import type { DrawingAnchor, VisualMeta } from "../../../main/workbook/records/index.ts";
import type { Book } from "../book/book.ts";
import { partsOfKind, type Relationship, relationshipOf } from "../package/package.ts";
import { descendants, type Found, numberIn, on, wholeIn } from "../package/xml.ts";
import type { Sheet } from "../sheet/sheet.ts";
import { readChart } from "./chart.ts";
import { mediaTypeOf } from "./media.ts";
import { readShape, readTurn } from "./shape.ts";

/**
 * The part of a visual that depends on the object alone; readVisuals adds the id, sheet and
 * anchor.
 */
type Content = Omit<VisualMeta, "id" | "sheetId" | "anchor">;

/** A rectangle in EMU. */
interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

const anchorNames = ["twoCellAnchor", "oneCellAnchor", "absoluteAnchor"];
const objectNames = ["sp", "cxnSp", "pic", "graphicFrame", "grpSp"];

/** The size of a chart that is a sheet of its own and does not say. */
const wholePage = { width: 8_660_000, height: 6_280_000 };

/** The charts, pictures and shapes of a sheet, from back to front. */
export async function readVisuals(book: Book, sheet: Sheet): Promise<VisualMeta[]> {
  const [path] = partsOfKind(sheet.relationships, "drawing");
  if (!path) return [];
  const root = await book.parts.xml(path);
  const related = await book.parts.relationships(path);
  // The search below also finds anchors inside alternatives, and this set tells which of them are
  // to be shown.
  const shown = new Set(understood(root));
  const visuals: VisualMeta[] = [];
  // The index counts every anchor of the part, even those skipped below, because it is the address
  // by which an edit finds the anchor again.
  for (const [index, element] of descendants(root, ...anchorNames).entries()) {
    const object = understood(element).find(({ name }) => objectNames.includes(name));
    if (!object || !shown.has(element)) continue;
    // An edit moves or removes a whole anchor, so the member of a group cannot be edited.
    const editable =
      object.name !== "grpSp" &&
      drawingPath.safeParse(path).success &&
      drawingIndex.safeParse(index).success;
    for (const [member, anchor] of placed(object, anchorOf(element))) {
      const content = await contentOf(member, book, related);
      if (!content) continue;
      // Numbered by the visuals kept so far, starting at 1, so members without content leave no
      // gap.
      const id = `${sheet.id}-visual-${visuals.length + 1}`;
      // A visual registers one picture: its own, or else the one that fills it.
      const picture = content.mediaPath ?? content.fillMediaPath;
      if (picture) book.media.set(id, picture);
      const address = editable && { drawingPath: path, drawingIndex: index };
      visuals.push({ id, sheetId: sheet.id, anchor, ...content, ...address });
    }
  }
  return visuals;
}

/** The children, with each choice of alternatives settled for the one that every reader understands. */
function understood(parent: Found): XmlElement[] {
  return elementsOf(parent).flatMap(child => {
    if (child.name !== "AlternateContent") return child;
    // The recursion settles alternatives inside alternatives. A fallback that is missing or has no
    // elements gives way to the first choice.
    const fallback = understood(firstChild(child, "Fallback"));
    return fallback.length > 0 ? fallback : understood(firstChild(child, "Choice"));
  });
}

/**
 * Whole units only. Text that yields no number counts as 0.
 */
const emu = (text: string | undefined) => Math.round(numberIn(text, -1e12, 1e12) ?? 0);

function boxOf(offset: Found, extent: Found): Box {
  const [{ x, y } = {}, { cx, cy } = {}] = [offset?.attributes, extent?.attributes];
  return { x: emu(x), y: emu(y), width: emu(cx), height: emu(cy) };
}

function markerOf(marker: Found) {
  const text = (name: string) => textContent(firstChild(marker, name));
  return {
    row: wholeIn(text("row")) ?? 0,
    column: wholeIn(text("col")) ?? 0,
    down: emu(text("rowOff")),
    right: emu(text("colOff")),
  };
}

function anchorOf(element: XmlElement): DrawingAnchor {
  const [from, to] = [markerOf(firstChild(element, "from")), markerOf(firstChild(element, "to"))];
  const anchor = {
    fromRow: from.row,
    fromColumn: from.column,
    fromRowOffset: from.down,
    fromColumnOffset: from.right,
    toRow: to.row,
    toColumn: to.column,
    toRowOffset: to.down,
    toColumnOffset: to.right,
  };
  // Without an end marker, the zeros read for it above are replaced by an end computed from the
  // size.
  if (firstChild(element, "to")) return { ...anchor, explicitTo: true };
  const box = boxOf(firstChild(element, "pos"), firstChild(element, "ext"));
  // An absolute anchor has no start marker, so it is measured from row 0 and column 0. If its size
  // is zero as well, it gets the size of a whole page.
  const unsized = element.name === "absoluteAnchor" && box.width === 0 && box.height === 0;
  return measuredFrom(anchor, unsized ? { ...box, ...wholePage } : box);
}

/** The anchor of a box that is measured from where another anchor begins. */
function measuredFrom(start: DrawingAnchor, { x, y, width, height }: Box): DrawingAnchor {
  // The end stays in the starting cell and may lie far beyond its edges. A start offset of 100
  // with x 50 and width 200 gives a left of 150 and a right of 350, both counted from that same
  // cell. Passing the sums through emu rounds them, which scaled members of groups need.
  const [left, top] = [start.fromColumnOffset + x, start.fromRowOffset + y];
  return {
    fromRow: start.fromRow,
    fromColumn: start.fromColumn,
    fromRowOffset: emu(`${top}`),
    fromColumnOffset: emu(`${left}`),
    toRow: start.fromRow,
    toColumn: start.fromColumn,
    toRowOffset: emu(`${top + height}`),
    toColumnOffset: emu(`${left + width}`),
  };
}

/**
 * The transform stands directly in some objects, and otherwise in the properties element, which
 * has another name for groups.
 */
const transformOf = (object: XmlElement) =>
  firstChild(object, "xfrm") ??
  firstChild(object, object.name === "grpSp" ? "grpSpPr" : "spPr", "a:xfrm");

/** An object at its anchor, or the members of a group at theirs. */
function placed(object: XmlElement, anchor: DrawingAnchor): [XmlElement, DrawingAnchor][] {
  // The first cNvPr is taken as the object's own. A hidden group returns here, so none of its
  // members appear.
  if (on(descendants(object, "cNvPr")[0], "hidden")) return [];
  if (object.name !== "grpSp") return [[object, anchor]];
  const transform = transformOf(object);
  // With an explicit end the two markers may lie in different cells, so their offsets cannot be
  // subtracted and the size stored in the group is used. Otherwise both offsets count from one
  // cell and their difference is the size.
  const outer = anchor.explicitTo
    ? boxOf(undefined, firstChild(transform, "a:ext"))
    : {
        width: anchor.toColumnOffset - anchor.fromColumnOffset,
        height: anchor.toRowOffset - anchor.fromRowOffset,
      };
  // Members are placed in the group's inner coordinates. With an inner width of 2000 and an outer
  // width of 1000, across is 0.5. An inner size of 0 would divide by zero, so the scale is then 1.
  const inner = boxOf(firstChild(transform, "a:chOff"), firstChild(transform, "a:chExt"));
  const across = inner.width ? outer.width / inner.width : 1;
  const down = inner.height ? outer.height / inner.height : 1;
  return understood(object).flatMap(member => {
    if (!objectNames.includes(member.name)) return [];
    const own = transformOf(member);
    const { x, y, width, height } = boxOf(firstChild(own, "a:off"), firstChild(own, "a:ext"));
    // With inner.x at 1000 and across at 0.5, a member at x 1500 with width 400 gets x 250 and
    // width 200.
    const box = {
      x: (x - inner.x) * across,
      y: (y - inner.y) * down,
      width: width * across,
      height: height * down,
    };
    // A group within a group goes through the same steps. Its anchor has no explicit end, so its
    // size comes from the scaled offsets, and the scales of all levels multiply.
    return placed(member, measuredFrom(anchor, box));
  });
}

async function contentOf(
  object: XmlElement,
  { parts, palette }: Book,
  related: readonly Relationship[],
): Promise<Content | undefined> {
  const name = descendants(object, "cNvPr")[0]?.attributes.name;
  if (object.name === "graphicFrame") {
    // A frame that holds something other than a chart ends without content and is skipped by
    // readVisuals.
    const chartPath = relationshipOf(related, descendants(object, "chart")[0])?.path;
    const chart = readChart(await parts.xml(chartPath), palette.theme);
    return chart && { kind: "chart", name, chart, chartPath };
  }
  const [blip] = descendants(object, "a:blip");
  const path = relationshipOf(related, blip, "embed")?.path;
  const type = path && mediaTypeOf(path);
  // Opacity is written in thousandths of a percent: 50,000 becomes 0.5. A written 0 stays 0, and a
  // missing amount stays undefined.
  const alpha = numberIn(firstChild(blip, "a:alphaModFix")?.attributes.amt, 0, 100_000);
  const common = { name, opacity: alpha && alpha / 100_000, ...readTurn(transformOf(object)) };
  // A picture whose file cannot be found is left out, while a shape without a picture fill is
  // still shown.
  if (object.name === "pic")
    return path ? { kind: "image", ...common, mediaPath: path, mediaType: type } : undefined;
  const shape = readShape(object, palette.theme);
  // Fields from readShape come after the common ones and win where both are present.
  return { kind: "shape", ...common, ...shape, fillMediaPath: path, fillMediaType: type };
}
