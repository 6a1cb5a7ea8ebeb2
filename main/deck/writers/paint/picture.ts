import {
  type ChildOrder,
  contentOf,
  editChildren,
  editElements,
  elementXml,
  putChild,
  removeChildren,
  replaceContent,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Sides } from "../../model/index.ts";
import { shareValue } from "./fill.ts";

const BLIP_FILL_ORDER: ChildOrder = ["a:blip", "a:srcRect", ["a:tile", "a:stretch"]];

/** Writes what is cut off a picture's edges; null shows all of it. */
export function setSrcRectXml(xml: string, crop: Sides | null): string {
  const side = (name: keyof Sides) => shareValue(crop?.[name] ?? 0) || undefined;
  const rect = xmlElement("a:srcRect", { l: side("l"), t: side("t"), r: side("r"), b: side("b") });
  return editElements(xml, "p:blipFill", fill =>
    crop ? putChild(fill, rect, BLIP_FILL_ORDER) : removeChildren(fill, "a:srcRect"),
  );
}

/** Writes a picture's opacity, or removes it; null when the XML holds no picture. */
export function setOpacityXml(xml: string, opacity: number | undefined): string | null {
  if (!elementXml(xml, "a:blip")) return null;
  const alpha =
    opacity === undefined ? "" : xmlElement("a:alphaModFix", { amt: shareValue(opacity) });
  return editElements(xml, "p:blipFill", fill =>
    editChildren(fill, "a:blip", blip =>
      replaceContent(blip, alpha + contentOf(removeChildren(blip, "a:alphaModFix"))),
    ),
  );
}
