/** Placing a saved signature: wherever the user clicks next, or in the form's field that asked for it. */
import type { PdfPoint, PdfRect, SignatureData } from "../../../../bridge/records/pdf.ts";
import { put, set, takeTool } from "../editor.ts";
import { boxInPixels, type View } from "../reader/page.ts";
import { type Item, mapped, newId, type Shape } from "./items.ts";
import { boxAround, centreOf, sidesOf } from "./pictures.ts";

/**
 * The form field that asked for a signature, with the page and view needed to place one there
 * without a click.
 */
interface SignatureField {
  readonly name: string;
  readonly rect: PdfRect;
  readonly pageIndex: number;
  readonly view: View;
}

const usualRoom: PdfPoint = [150, 150];
const ink: Shape["color"] = [0.05, 0.15, 0.55];
/**
 * Each signIn overwrites this, so opening without a field also drops the field of an earlier call.
 */
let asking: SignatureField | undefined;

/** Lets the user choose a signature. */
export function signIn(field?: SignatureField): void {
  asking = field;
  set({ isSigning: true });
}

export function sign(data: SignatureData): void {
  // As a tool it gets only the first three arguments, so the usual room applies and no field name
  // is set.
  const place = (
    at: PdfPoint,
    pageIndex: number,
    view: View,
    room = usualRoom,
    formFieldName?: string,
  ) => {
    const item = {
      ...itemOf(data, boxAround(at, data, view, room), pageIndex, view),
      formFieldName,
    };
    // The same object is put and selected, because trials.ts looks for the selected item by
    // identity.
    put(item);
    set({ selected: item });
  };
  set({ isSigning: false });
  if (!asking) takeTool("place", place);
  else
    place(centreOf(asking.rect), asking.pageIndex, asking.view, sidesOf(asking.rect), asking.name);
}

function itemOf(data: SignatureData, rect: PdfRect, pageIndex: number, view: View): Item {
  const thing = { id: newId(), pageIndex };
  if (data.kind === "image") {
    return {
      ...thing,
      is: "picture",
      as: "signature",
      rect,
      image: data.image,
      turn: view.rotation,
    };
  }
  const [left, top, right] = boxInPixels(view, rect);
  // One scale serves both axes, so the strokes keep their proportions: data 200 wide in a box of
  // 100 pixels gives 0.5, and the point [40, 20] lands 20 right of and 10 below the corner.
  const scale = (right - left) / data.width;
  const strokes: Shape = {
    ...thing,
    is: "shape",
    kind: "ink",
    paths: data.paths,
    color: ink,
    width: 1.3,
  };
  return mapped(strokes, ([x, y]) => view.toPoints([left + x * scale, top + y * scale]));
}
