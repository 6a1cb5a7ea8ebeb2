import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import {
  type ElementAnchor,
  newElementId,
  type PassthroughElement,
  type PassthroughKind,
} from "../../model/index.ts";
import { isTrue, lookup } from "../values.ts";
import { parseXfrm } from "./transform.ts";

/** Which child of each kind of element holds its name, number and visibility. */
const NV_PR_BY_ELEMENT: Readonly<Record<string, string>> = {
  "p:sp": "p:nvSpPr",
  "p:pic": "p:nvPicPr",
  "p:grpSp": "p:nvGrpSpPr",
  "p:graphicFrame": "p:nvGraphicFramePr",
  "p:cxnSp": "p:nvCxnSpPr",
};

/** An element's own p:cNvPr. */
function nonVisualProperties(element: XmlElement): XmlElement | undefined {
  const holder = lookup(NV_PR_BY_ELEMENT, element.name);
  return holder === undefined ? undefined : firstChild(element, holder, "p:cNvPr");
}

export function isHiddenElement(element: XmlElement): boolean {
  return isTrue(nonVisualProperties(element)?.attributes.hidden);
}

/** The number by which a slide's own XML names the element. */
export function cNvPrIdOf(element: XmlElement): string | undefined {
  return nonVisualProperties(element)?.attributes.id;
}

/** Keeps an element that the model does not read. */
export function passthroughElement(
  anchor: ElementAnchor,
  kind: PassthroughKind,
  element: XmlElement,
): PassthroughElement {
  const xfrm =
    firstChild(element, "p:spPr", "a:xfrm") ?? firstChild(element, "p:grpSpPr", "a:xfrm");
  return {
    id: newElementId("pt"),
    type: "passthrough",
    anchor,
    transform: parseXfrm(xfrm),
    kind,
  };
}
