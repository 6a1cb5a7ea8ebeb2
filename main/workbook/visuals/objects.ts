/*
 * Builds the XML text of the objects that an anchor in a drawing can hold: a chart frame, a
 * picture, and a shape or text box. The functions only return strings. The caller supplies the
 * object's id, places the result in an anchor, and for charts and pictures must have a
 * relationship ready to name.
 */
import { xmlElement } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { fillXml } from "../charts/pieces.ts";
import { namespaces } from "../package/namespaces.ts";
import type { ShapeAddition } from "../records/object-edits.ts";

/** The anchor alone places and sizes an object. */
const noPlace = '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/>';

/**
 * The id also makes the visible name: 3 with "Picture" gives "Picture 3".
 */
const identity = (id: number, kind: string) =>
  xmlElement("xdr:cNvPr", { id, name: `${kind} ${id}` });
const geometry = (preset: string) =>
  `<a:xfrm>${noPlace}</a:xfrm><a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom>`;

export function chartFrameXml(id: number, relationshipId: string): string {
  // The element declares `c` and `r` itself, so the drawing around it need not; `xdr` and `a` must
  // be declared further out.
  const chart = xmlElement("c:chart", {
    "xmlns:c": namespaces.c,
    "xmlns:r": namespaces.r,
    "r:id": relationshipId,
  });
  return (
    `<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr>${identity(id, "Chart")}<xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr>` +
    `<xdr:xfrm>${noPlace}</xdr:xfrm>` +
    `<a:graphic><a:graphicData uri="${namespaces.c}">${chart}</a:graphicData></a:graphic></xdr:graphicFrame>`
  );
}

export function pictureXml(id: number, relationshipId: string): string {
  const blip = xmlElement("a:blip", { "xmlns:r": namespaces.r, "r:embed": relationshipId });
  return (
    `<xdr:pic><xdr:nvPicPr>${identity(id, "Picture")}<xdr:cNvPicPr><a:picLocks noChangeAspect="1"/></xdr:cNvPicPr></xdr:nvPicPr>` +
    `<xdr:blipFill>${blip}<a:stretch><a:fillRect/></a:stretch></xdr:blipFill>` +
    `<xdr:spPr>${geometry("rect")}</xdr:spPr></xdr:pic>`
  );
}

export function shapeXml(
  id: number,
  { shapeType, fillColor, text = "", isTextBox }: ShapeAddition,
): string {
  const kind = isTextBox
    ? `${identity(id, "TextBox")}<xdr:cNvSpPr txBox="1"/>`
    : `${identity(id, "Shape")}<xdr:cNvSpPr/>`;
  const outline = isTextBox ? `<a:ln w="9525">${fillXml("#808080")}</a:ln>` : "";
  // "a\nb" gives two paragraphs. An empty text still splits into one empty line, so a text box
  // without text keeps the one paragraph that a text body must have.
  const paragraphs = text
    .split(/\r?\n/)
    .map(line => `<a:p><a:r><a:t>${escapeXmlText(line)}</a:t></a:r></a:p>`);
  const body = `<xdr:txBody><a:bodyPr wrap="square" rtlCol="0"/><a:lstStyle/>${paragraphs.join("")}</xdr:txBody>`;
  // A shape without text gets no body at all, while a text box has one even when empty.
  return (
    `<xdr:sp macro="" textlink=""><xdr:nvSpPr>${kind}</xdr:nvSpPr>` +
    `<xdr:spPr>${geometry(shapeType)}${fillColor ? fillXml(fillColor) : "<a:noFill/>"}${outline}</xdr:spPr>` +
    `${text || isTextBox ? body : ""}</xdr:sp>`
  );
}
