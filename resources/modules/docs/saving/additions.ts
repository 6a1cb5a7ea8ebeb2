import type { Node } from "prosemirror-model";
import { bytesOf } from "../../../../main/common/base64.ts";
import {
  appendContent,
  childSpans,
  childXmls,
  ownAttribute,
  splice,
  xmlElement,
} from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { declared, mainType, relationsXml, xmlHead } from "../../../../main/docx/new/parts.ts";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import { relPartPath } from "../../../../main/docx/package/relationships.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { isNewList, listXml } from "../model/lists.ts";
import { type Brought, pathOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";

const CONTENT_TYPES = "[Content_Types].xml";

/** What the changed paragraphs of one save need in the other parts: links, pictures, comments and lists. */
export class Additions {
  readonly #source: Source;
  readonly #links = new Map<string, string>();
  readonly #pictures = new Map<string, string>();
  readonly #comments = new Map<string, NonNullable<Brought["comment"]>>();
  readonly #lists = new Set<string>();
  readonly #made = new Set<string>();
  readonly #parts: Map<string, string | Uint8Array<ArrayBuffer>>;

  constructor(source: Source) {
    this.#source = source;
    this.#parts = new Map(source.context.zip.replaced);
  }

  /** The file may have some of it already: another editor of the same document may have saved it. */
  notice(paragraph: Node): void {
    const { context, comments } = this.#source;
    const numId = attributeIn(paragraph.attrs.pPr, "w:numId", "w:val") ?? "";
    if (isNewList(numId) && !context.numbering.has(numId)) this.#lists.add(numId);
    for (const { marks, attrs } of paragraph.children) {
      for (const { open, href } of pathOf(marks)) {
        const id = href && ownAttribute(open, "r:id");
        if (id && !context.rels.has(id)) this.#links.set(id, href);
      }
      const { picture, comment }: Brought = attrs.brings ?? {};
      const id =
        (picture
          ? attributeIn(attrs.xml, "a:blip", "r:embed")
          : comment && ownAttribute(attrs.xml, "w:id")) ?? "";
      if (picture && /^\w+$/.test(id) && !context.rels.has(id)) this.#pictures.set(id, picture);
      if (comment && !comments.some(known => known.id === id)) this.#comments.set(id, comment);
    }
  }

  /** The parts that change or are new, by their paths. */
  async parts(): Promise<Map<string, string | Uint8Array<ArrayBuffer>>> {
    for (const [id, href] of this.#links) await this.#relate(id, "hyperlink", href, "External");
    for (const [id, url] of this.#pictures) await this.#addPicture(id, url);
    for (const [id, { text, author, date }] of this.#comments) {
      const lines = text
        .split("\n")
        .map(
          line => `<w:p><w:r><w:t xml:space="preserve">${escapeXmlText(line)}</w:t></w:r></w:p>`,
        );
      const comment = xmlElement(
        "w:comment",
        { "w:id": id, "w:author": author, "w:date": date },
        lines.join(""),
      );
      await this.#edit(await this.#partFor("comments"), xml => appendContent(xml, comment));
    }
    for (const numId of this.#lists)
      await this.#edit(await this.#partFor("numbering"), xml => withList(xml, numId));
    return this.#parts;
  }

  get #folder(): string {
    return this.#source.mainPath.replace(/[^/]*$/, "");
  }

  async #edit(path: string, edit: (xml: string) => string, otherwise = ""): Promise<void> {
    const xml = this.#parts.get(path) ?? (await this.#source.context.zip.text(path));
    this.#parts.set(path, edit(typeof xml === "string" && xml.trim() ? xml : otherwise));
  }

  #relate(Id: string, type: string, Target: string, TargetMode?: string): Promise<void> {
    const path = this.#source.mainPath.replace(/[^/]*$/, "_rels/$&.rels");
    const relationship = xmlElement("Relationship", {
      Id,
      Type: `${namespaces.r}/${type}`,
      Target,
      TargetMode,
    });
    return this.#edit(path, xml => appendContent(xml, relationship), relationsXml([]));
  }

  #declare(path: string, ContentType: string): Promise<void> {
    const PartName = `/${path}`;
    return this.#edit(CONTENT_TYPES, xml =>
      childXmls(xml).some(child => ownAttribute(child, "PartName") === PartName)
        ? xml
        : appendContent(xml, xmlElement("Override", { PartName, ContentType })),
    );
  }

  async #addPicture(id: string, url: string): Promise<void> {
    const format = /^data:image\/(png|jpeg|gif);/.exec(url)?.[1] ?? "png";
    const target = `media/${id}.${format}`;
    this.#parts.set(this.#folder + target, bytesOf(url.slice(url.indexOf(",") + 1)));
    await this.#declare(this.#folder + target, `image/${format}`);
    await this.#relate(id, "image", target);
  }

  /** The path of the document's part of a kind, which is made when there is none. */
  async #partFor(kind: "comments" | "numbering"): Promise<string> {
    const { rels } = this.#source.context;
    const [id] = [...rels].find(([, { type }]) => type.endsWith(`/${kind}`)) ?? [];
    const path = relPartPath(rels, id) ?? `${this.#folder}${kind}.xml`;
    if (this.#made.has(path)) return path;
    this.#made.add(path);
    await this.#edit(path, xml => xml, `${xmlHead}<w:${kind} ${declared("w")}/>`);
    if (id) return path;
    await this.#declare(path, `${mainType}.${kind}+xml`);
    await this.#relate(`rId${kind}`, kind, `${kind}.xml`);
    return path;
  }
}

/** All abstract definitions stand before all lists. */
function withList(xml: string, numId: string): string {
  const { abstract, num } = listXml(numId);
  const before = (text: string, names: readonly string[], child: string) => {
    const [next] = childSpans(text, names);
    return next
      ? splice(text, { start: next.start, end: next.start }, child)
      : appendContent(text, child);
  };
  const last = "w:numIdMacAtCleanup";
  return before(before(xml, ["w:num", last], abstract), [last], num);
}
