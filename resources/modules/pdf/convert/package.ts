/** An Office file in the making. It begins as the blank document of its kind. */
import { readFile } from "node:fs/promises";
import { basename, dirname } from "node:path/posix";
import { readZip, writeZip } from "../../../../main/common/archive/zip.ts";
import { EMU_PER_POINT } from "../../../../main/common/units.ts";
import { appendContent, editElement, xmlElement } from "../../../../main/common/xml/patch.ts";
import type { ReadPage } from "./pages.ts";

const schemas = "http://schemas.openxmlformats.org";
export const relationsSchema = `${schemas}/officeDocument/2006/relationships`;
export const drawingSchema = `${schemas}/drawingml/2006`;
const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const contentTypes = "[Content_Types].xml";

export class OfficePackage {
  readonly #parts: Map<string, Uint8Array>;
  #relations = 0;

  private constructor(parts: Map<string, Uint8Array>) {
    this.#parts = parts;
    const png = xmlElement("Default", { Extension: "png", ContentType: "image/png" });
    this.edit(contentTypes, "Types", types => types.replace("<Default", `${png}<Default`));
  }

  /** By its path among the templates. */
  static async from(template: string): Promise<OfficePackage> {
    const file = new URL(`../../../templates/${template}`, import.meta.url);
    return new OfficePackage(await readZip(await readFile(file)));
  }

  edit(path: string, element: string, change: (xml: string) => string): void {
    const text = Buffer.from(this.#parts.get(path) ?? []).toString();
    this.#parts.set(path, Buffer.from(editElement(text, element, change)));
  }

  /** Adds a part of XML, or replaces it. `type` is the end of its content type. */
  put(path: string, type: string, xml: string): void {
    const ContentType = `application/vnd.openxmlformats-officedocument.${type}+xml`;
    const entry = xmlElement("Override", { PartName: `/${path}`, ContentType });
    if (!this.#parts.has(path))
      this.edit(contentTypes, "Types", types => appendContent(types, entry));
    this.#parts.set(path, Buffer.from(head + xml));
  }

  /** Gives the id by which one part names another. */
  relate(from: string, type: string, to: string): string {
    const path = relationsOf(from);
    const empty = xmlElement("Relationships", { xmlns: `${schemas}/package/2006/relationships` });
    if (!this.#parts.has(path)) this.#parts.set(path, Buffer.from(head + empty));
    const Id = `rId${100 + this.#relations++}`;
    const entry = xmlElement("Relationship", {
      Id,
      Type: `${relationsSchema}/${type}`,
      Target: `/${to}`,
    });
    this.edit(path, "Relationships", list => appendContent(list, entry));
    return Id;
  }

  /** Stores a page's picture for a part, and gives the element that shows it in a box, in the part's own namespace. */
  picture(from: string, prefix: string, number: number, png: Uint8Array, box: Box): string {
    const path = `${from.split("/")[0]}/media/page${number}.png`;
    this.#parts.set(path, png);
    const { x, y, cx, cy } = box;
    const shell = prefix === "p" ? "<p:nvPr/>" : "";
    return `<${prefix}:pic><${prefix}:nvPicPr><${prefix}:cNvPr id="${number + 1}" name="Trang ${number}"/><${prefix}:cNvPicPr/>${shell}</${prefix}:nvPicPr>\
<${prefix}:blipFill><a:blip r:embed="${this.relate(from, "image", path)}"/><a:stretch><a:fillRect/></a:stretch></${prefix}:blipFill>\
<${prefix}:spPr><a:xfrm>${xmlElement("a:off", { x, y })}${xmlElement("a:ext", { cx, cy })}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></${prefix}:spPr></${prefix}:pic>`;
  }

  bytes(): Promise<Uint8Array> {
    return writeZip(this.#parts, path => !path.endsWith(".png"));
  }
}

/** What an element that holds a picture declares. */
export const pictureNamespaces = { "xmlns:a": `${drawingSchema}/main`, "xmlns:r": relationsSchema };

export type Box = Record<"x" | "y" | "cx" | "cy", number>;

/** A page as large as it fits into so many points, and centred there. */
export function fitted(
  page: Pick<ReadPage, "width" | "height">,
  width: number,
  height: number,
): Box {
  const scale = Math.min(width / page.width, height / page.height) * EMU_PER_POINT;
  const [cx, cy] = [page.width * scale, page.height * scale];
  return { x: (width * EMU_PER_POINT - cx) / 2, y: (height * EMU_PER_POINT - cy) / 2, cx, cy };
}

function relationsOf(path: string): string {
  return `${dirname(path)}/_rels/${basename(path)}.rels`;
}
