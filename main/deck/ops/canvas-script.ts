import { EMU_PER_POINT } from "../../common/units.ts";
import type { Align } from "../model/index.ts";
import type { OpenedDeck } from "../reader/index.ts";
import { defined } from "../reader/values.ts";
import type { EditParagraph, ElementFontPatch, FillValue } from "../writers/index.ts";
import type { EditOp } from "./engine/contract.ts";

interface CanvasItem {
  readonly id: string;
  /** The group of which it is a child. */
  readonly groupId?: string;
}

/** Pixels of the page, in the space of the slide also for the child of a group. */
export interface CanvasBox extends CanvasItem {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  /** Degrees. */
  readonly rotation: number;
}

export interface CanvasEdit extends CanvasItem {
  readonly kind: "text" | "style" | "fill" | "stroke";
  readonly paragraphs?: readonly EditParagraph[];
  /** The paragraphs are written as Pirro reads them. */
  readonly told?: true;
  readonly style?: ElementFontPatch & { readonly align?: Align; readonly fontSize?: number };
  readonly fill?: FillValue;
  /** Without one the outline is removed. */
  readonly stroke?: { readonly color: string; readonly widthPt: number } | null;
}

/** What one gesture on the canvas did to one slide. */
export interface CanvasEditScript {
  readonly slideIndex: number;
  /** How wide the page shows the slide. */
  readonly fitWidthPx: number;
  readonly boxes: readonly CanvasBox[];
  readonly edits: readonly CanvasEdit[];
}

/** The ops that do what a script says; they check its values themselves. */
export function opsFromCanvasEdits({ deck }: OpenedDeck, script: CanvasEditScript): EditOp[] {
  const emu = (pixels: number) => Math.round((pixels * deck.size.cx) / script.fitWidthPx);
  const about = ({ id, groupId }: CanvasItem) => ({
    target: { slide: script.slideIndex, el: id },
    ...(groupId && { group: groupId }),
  });
  // Groups move first: a child is placed in the space that its group has afterwards.
  const boxes = script.boxes.toSorted(
    (one, other) => Number(!!one.groupId) - Number(!!other.groupId),
  );
  const moves = boxes.map(box => ({
    op: "setTransform",
    ...about(box),
    [box.groupId ? "absBox" : "box"]: {
      x: emu(box.x),
      y: emu(box.y),
      cx: emu(box.w),
      cy: emu(box.h),
    },
    rotDeg: box.rotation,
  }));
  return [
    ...moves,
    ...script.edits.flatMap(edit => opsOf(edit).map(op => ({ ...op, ...about(edit) }))),
  ];
}

function opsOf({ kind, paragraphs, told, style = {}, fill, stroke }: CanvasEdit): EditOp[] {
  if (kind === "text") return [{ op: "setText", paragraphs, ...(told && { told }) }];
  if (kind === "fill") return [{ op: "setFill", fill }];
  if (kind !== "style") {
    const line = stroke && {
      color: stroke.color,
      widthEmu: Math.round(stroke.widthPt * EMU_PER_POINT),
    };
    return [{ op: "setStroke", stroke: line ?? null }];
  }
  const { align, fontSize, ...others } = style;
  const font = defined({ ...others, fontSizePt: fontSize ?? others.fontSizePt });
  return [
    ...(Object.keys(font).length > 0 ? [{ op: "setFont", font }] : []),
    ...(align ? [{ op: "setParagraphFormat", format: { align } }] : []),
  ];
}
