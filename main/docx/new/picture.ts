import { escapeXmlAttribute } from "../../common/xml/tags.ts";
import { declared } from "./parts.ts";

export interface NewPicture {
  /** The relationship that leads to its bytes. */
  readonly id: string;
  /** No other drawing of the document has it. */
  readonly number: number;
  readonly alt: string;
  /** Its size in EMU. */
  readonly x: number;
  readonly y: number;
}

/** The drawing of a picture in the line. It declares its own prefixes, so it fits into any document. */
export function pictureXml({ id, number, alt, x, y }: NewPicture): string {
  const named = `id="${number}" name="image${number}" descr="${escapeXmlAttribute(alt)}"`;
  return `<w:drawing><wp:inline ${declared("wp", "a", "pic", "r")} distT="0" distB="0" distL="0" distR="0"><wp:extent cx="${x}" cy="${y}"/><wp:docPr ${named}/><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic><pic:nvPicPr><pic:cNvPr ${named}/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="${id}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${x}" cy="${y}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing>`;
}
