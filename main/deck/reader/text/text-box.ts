import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Sides, TextAnchor, TextBody } from "../../model/index.ts";
import { type ColorContext, resolveContextColor } from "../theme/color.ts";
import { defined, integerOf, lookup, parseIntOr, shareOf } from "../values.ts";

/** Of a text for which nothing else names a size. */
export const DEFAULT_FONT_SIZE_PT = 18;

/** The distances between a text and its box where nothing else is said, in EMU. */
export const DEFAULT_TEXT_INSETS: Readonly<Sides> = { l: 91_440, t: 45_720, r: 91_440, b: 45_720 };

const anchors: Readonly<Record<string, TextAnchor>> = {
  t: "top",
  ctr: "middle",
  b: "bottom",
};

const directions: Readonly<Record<string, TextBody["vert"]>> = {
  eaVert: "eaVert",
  vert: "vert",
  vert270: "vert270",
  wordArtVert: "wordArtVert",
};

export function anchorOf(anchor: string | undefined): TextAnchor | undefined {
  return lookup(anchors, anchor);
}

/** Nothing for text that lies as usual. */
export function directionOf(vert: string | undefined): TextBody["vert"] {
  return lookup(directions, vert);
}

/** The insets that a:bodyPr sets itself; nothing when it sets none. */
export function ownInsets(bodyPr: XmlElement | undefined): Partial<Sides> | undefined {
  const { lIns, tIns, rIns, bIns } = bodyPr?.attributes ?? {};
  const insets = defined<Partial<Sides>>({
    l: integerOf(lIns),
    t: integerOf(tIns),
    r: integerOf(rIns),
    b: integerOf(bIns),
  });
  return Object.keys(insets).length > 0 ? insets : undefined;
}

/** What a:bodyPr lets a text do that does not fit its box; nothing when it does not say. */
export function autofitOf(bodyPr: XmlElement | undefined): TextBody["autofit"] | undefined {
  if (firstChild(bodyPr, "a:normAutofit")) return "shrink";
  if (firstChild(bodyPr, "a:spAutoFit")) return "resize";
  return firstChild(bodyPr, "a:noAutofit") && "none";
}

/** All that a:bodyPr says about the box around a text. */
export function readTextBox(
  bodyPr: XmlElement | undefined,
  ctx: ColorContext,
  inherited: Partial<Sides> = {},
): Omit<TextBody, "paragraphs"> {
  const { anchor, wrap, vert, numCol, spcCol } = bodyPr?.attributes ?? {};
  const shrink = firstChild(bodyPr, "a:normAutofit");
  const columns = parseIntOr(numCol, 1);
  return defined<Omit<TextBody, "paragraphs">>({
    anchor: anchorOf(anchor),
    insets: { ...DEFAULT_TEXT_INSETS, ...inherited, ...ownInsets(bodyPr) },
    autofit: autofitOf(bodyPr) ?? "none",
    fontScale: shareAboveZero(shrink?.attributes.fontScale),
    lnSpcReduction: shareAboveZero(shrink?.attributes.lnSpcReduction),
    wrap: wrap !== "none",
    vert: directionOf(vert),
    ...(columns > 1 && { numCol: columns, spcCol: parseIntOr(spcCol, 0) }),
    extrusion3d: readExtrusion(bodyPr, ctx),
  });
}

function shareAboveZero(value: string | undefined): number | undefined {
  const share = shareOf(value);
  return share > 0 ? share : undefined;
}

function readExtrusion(bodyPr: XmlElement | undefined, ctx: ColorContext): TextBody["extrusion3d"] {
  const solid = firstChild(bodyPr, "a:sp3d");
  const depthEmu = parseIntOr(solid?.attributes.extrusionH, 0);
  if (depthEmu <= 0) return undefined;
  const camera = firstChild(bodyPr, "a:scene3d", "a:camera", "a:rot")?.attributes;
  return {
    color: resolveContextColor(firstChild(solid, "a:extrusionClr"), ctx) ?? "#808080",
    depthEmu,
    latDeg: parseIntOr(camera?.lat, 0) / 60_000,
    lonDeg: parseIntOr(camera?.lon, 0) / 60_000,
  };
}
