/** The frames of fields, for those that have no drawing of their own. */
import {
  arrayAt,
  dictAt,
  nameOf,
  numbersAt,
  type PDFDict,
  PDFName,
  PDFNumber,
} from "../../common/pdf/index.ts";
import { operators } from "./annotations.ts";

export interface Border {
  readonly width: number;
  /** S for solid, D for dashed, B for bevelled, I for inset, U for underlined. */
  readonly style: string;
  readonly dashes: readonly number[];
}

const usualDashes = [3];
/** The inner edges of a raised and of a sunken field: the left and upper ones, then the others. */
const bevels: Partial<Record<string, readonly string[]>> = {
  B: ["1 g", "0.5 g"],
  I: ["0.5 g", "0.75 g"],
};

/** It is one point wide unless its field says otherwise. */
export function borderOf(field: PDFDict): Border {
  const own = dictAt(field, "BS");
  const [, , width = 1] = numbersAt(field, "Border");
  const dashes = arrayAt(field, "Border")?.lookup(3);
  if (!own) return { width, style: dashes ? "D" : "S", dashes: usualDashes };
  const [named, style] = ["W", "S"].map(key => own.lookup(nameOf(key)));
  const listed = numbersAt(own, "D");
  return {
    width: named instanceof PDFNumber ? named.asNumber() : 1,
    style: style instanceof PDFName ? style.decodeText() : "S",
    dashes: listed.length ? listed : usualDashes,
  };
}

/** How far the border reaches into the field. */
export function borderDepth(field: PDFDict): number {
  const { width, style } = borderOf(field);
  return bevels[style] ? 2 * width : width;
}

/** Whether readers that draw the field themselves give it a ground or a border. */
export function hasFrame(field: PDFDict): boolean {
  const looks = dictAt(field, "MK");
  return looks !== undefined && ["BG", "BC"].some(key => numbersAt(looks, key).length > 0);
}

/** The ground and the border of a field of this size, with lines between so many cells. */
export function frameOf(field: PDFDict, width: number, height: number, cells = 1): string[] {
  const looks = dictAt(field, "MK");
  const ground = looks && colourOf(numbersAt(looks, "BG"), ["g", "rg", "k"]);
  const ink = looks && colourOf(numbersAt(looks, "BC"), ["G", "RG", "K"]);
  const border = borderOf(field);
  const lines = ground ? ["q", ground, operators(0, 0, width, height, "re f Q")] : [];
  if (!ink || !border.width) return lines;
  const { width: w, style, dashes } = border;
  if (style === "U") {
    return [...lines, "q", ink, operators(w, "w", 0, w / 2, "m", width, w / 2, "l S Q")];
  }
  const [right, top] = [width - w, height - w];
  const edges = bevels[style]?.flatMap((shade, side) => {
    const outer = side ? [right, w] : [w, top];
    const inner = side ? [right - w, 2 * w] : [2 * w, top - w];
    const corners = [w, w, ...outer, right, top, right - w, top - w, ...inner, 2 * w, 2 * w];
    return [shade, polygon(corners)];
  });
  const between = Array.from({ length: cells - 1 }, (_, index) => {
    const at = ((index + 1) * width) / cells;
    return operators(at, w / 2, "m", at, height - w / 2, "l");
  });
  return [
    ...lines,
    "q",
    ...(edges ?? []),
    ...(style === "D" ? [`[${dashes.join(" ")}] 0 d`] : []),
    ink,
    operators(w, "w", w / 2, w / 2, right, top, "re"),
    ...between,
    "S Q",
  ];
}

function polygon(points: readonly number[]): string {
  const corners = points.flatMap((x, i) => (i % 2 ? [] : [x, points[i + 1] ?? 0, i ? "l" : "m"]));
  return operators(...corners, "f");
}

function colourOf(parts: readonly number[], [grey, rgb, cmyk]: [string, string, string]) {
  const operator = { 1: grey, 3: rgb, 4: cmyk }[parts.length];
  return operator && `${parts.join(" ")} ${operator}`;
}
