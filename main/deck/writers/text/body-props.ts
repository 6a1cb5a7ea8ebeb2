import {
  type ChildOrder,
  childXml,
  editElement,
  putChild,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Sides, TextAnchor, TextBody } from "../../model/index.ts";
import { defined } from "../../reader/values.ts";
import { type ElementPlace, holdsShape, patchElement, update } from "../element/place.ts";
import { ANCHOR_CODES } from "./text-xml.ts";

/** How a text stands in its box; what is left out stays as it is. */
export interface TextBodyPropsPatch {
  readonly anchor?: TextAnchor;
  readonly vert?: TextBody["vert"] | "horz";
  readonly autofit?: TextBody["autofit"];
  /** EMU. */
  readonly insets?: Partial<Sides>;
  readonly wrap?: boolean;
}

const AUTOFIT_ELEMENTS = { none: "a:noAutofit", shrink: "a:normAutofit", resize: "a:spAutoFit" };
const BODY_ORDER: ChildOrder = [
  "a:prstTxWarp",
  Object.values(AUTOFIT_ELEMENTS),
  "a:scene3d",
  ["a:sp3d", "a:flatTx"],
  "a:extLst",
];

function patchBodyProps(
  xml: string,
  { anchor, vert, autofit, insets, wrap }: TextBodyPropsPatch,
): string {
  const patched = withAttributes(xml, {
    anchor: anchor && ANCHOR_CODES[anchor],
    vert: vert === "horz" ? null : vert,
    wrap: wrap === undefined ? undefined : wrap ? "square" : "none",
    lIns: insets?.l,
    tIns: insets?.t,
    rIns: insets?.r,
    bIns: insets?.b,
  });
  return autofit ? putChild(patched, xmlElement(AUTOFIT_ELEMENTS[autofit]), BODY_ORDER) : patched;
}

/** Sets how a shape's text stands in it; false when it has no text. */
export function writeTextBodyProps(place: ElementPlace, props: TextBodyPropsPatch): boolean {
  const text = holdsShape(place) && place.el.text;
  const edit = (xml: string) =>
    childXml(childXml(xml, "p:txBody"), "a:bodyPr")
      ? editElement(xml, "a:bodyPr", body => patchBodyProps(body, props))
      : null;
  if (!text || !patchElement(place, edit)) return false;
  const { anchor, vert, autofit, insets = {}, wrap } = props;
  update(text, {
    ...defined({ anchor, wrap }),
    insets: { ...text.insets, ...defined(insets) },
    ...(vert && { vert: vert === "horz" ? undefined : vert }),
    ...(autofit && { autofit, fontScale: undefined, lnSpcReduction: undefined }),
  });
  return true;
}

/** Writes how far a text that shrinks to fit is shrunk, in fractions. Other XML stays as it is. */
export function setNormAutofit(xml: string, fontScale: number, lnSpcReduction = 0): string {
  return editElement(xml, "a:normAutofit", () =>
    xmlElement("a:normAutofit", {
      fontScale: fontScale < 0.999 ? fontScale * 100_000 : undefined,
      lnSpcReduction: lnSpcReduction * 100_000 || undefined,
    }),
  );
}
