/*
 * Gathers what changed paragraphs need outside the main part and patches it into the other parts
 * of the package. Writing a paragraph calls notice(), which only fills maps; settleNotes() then
 * brings comments and notes in line with the main part, and parts() writes the rest and hands over
 * the result. So all paragraphs have to be noticed before settleNotes(), and that has to finish
 * before parts(). Edits go through one shared map of parts, where each builds on the last. parts()
 * appends, so a second call would write its entries twice.
 */
import type { Node } from "prosemirror-model";
import { bytesOf } from "../../../../main/common/base64.ts";
import {
  appendContent,
  childSpans,
  childXmls,
  editChildren,
  ownAttribute,
  splice,
  xmlElement,
} from "../../../../main/common/xml/patch.ts";
import { linksAmong } from "../../../../main/common/xml/references.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { mayLeadTo } from "../../../../main/common/xml/word-orders.ts";
import {
  declared,
  footnotesXml,
  mainType,
  relationsXml,
  xmlHead,
} from "../../../../main/docx/new/parts.ts";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import { relPartPath } from "../../../../main/docx/package/relationships.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { isNewList, type ListXml, listXml } from "../model/lists.ts";
import { type Brought, pathOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { notedIn, renumbered, withNotes } from "./notes.ts";

const CONTENT_TYPES = "[Content_Types].xml";

/** What the changed paragraphs of one save need in the other parts: links, pictures, comments, notes and lists. */
export class Additions {
  readonly #source: Source;
  readonly #links = new Map<string, string>();
  readonly #pictures = new Map<string, string>();
  readonly #comments = new Map<string, NonNullable<Brought["comment"]>>();
  readonly #notes = { footnote: new Map<string, string>(), endnote: new Map<string, string>() };
  readonly #lists = new Map<string, ListXml>();
  /**
   * Paths that #partFor has already seen to in this save, so that a new part is declared and
   * related once.
   */
  readonly #made = new Set<string>();
  readonly #parts: Map<string, string | Uint8Array<ArrayBuffer>>;

  constructor(source: Source) {
    this.#source = source;
    // A copy, so edits leave the source's own map alone. The caller compares both to tell which
    // parts this save has touched.
    this.#parts = new Map(source.context.zip.replaced);
  }

  /** The file may have some of it already: another editor of the same document may have saved it. */
  notice(paragraph: Node): void {
    const { context, comments, notes } = this.#source;
    const numId = attributeIn(paragraph.attrs.pPr, "w:numId", "w:val") ?? "";
    // A paragraph without a definition of its own must not replace one noticed earlier for the
    // same number; listXml() only steps in when there is neither.
    if (isNewList(numId) && !context.numbering.has(numId))
      this.#lists.set(numId, paragraph.attrs.list ?? this.#lists.get(numId) ?? listXml(numId));
    for (const { marks, attrs } of paragraph.children) {
      for (const { open, href } of pathOf(marks)) {
        const id = href && ownAttribute(open, "r:id");
        // A target that mayLeadTo() turns down becomes "#", so the id in the text still has its
        // relationship.
        if (id && !context.rels.has(id)) this.#links.set(id, mayLeadTo(href) ? href : "#");
      }
      const { pictures = {}, comment, note }: Brought = attrs.brings ?? {};
      // The id becomes part of a file name, so anything but word characters is passed over.
      for (const [id, url] of Object.entries(pictures))
        if (/^\w+$/.test(id) && !context.rels.has(id)) this.#pictures.set(id, url);
      const id = attrs.brings ? (ownAttribute(attrs.xml, "w:id") ?? "") : "";
      if (comment && !comments.some(known => known.id === id)) this.#comments.set(id, comment);
      const kind = note && /^<w:(footnote|endnote)R/.exec(attrs.xml)?.[1];
      // Known notes are looked up by kind and id, as in "footnote:3", since both kinds may use the
      // same number.
      if (kind && !notes.has(`${kind}:${id}`)) this.#notes[kind as "footnote"].set(id, note);
    }
  }

  /** Of the main part, with those that come along: where each leads, by its relationship. */
  get links(): Map<string, string> {
    return new Map([...linksAmong(this.#source.context.rels), ...this.#links]);
  }

  /** Brings the notes in the order of that main part, and gives it back with their numbers. Deleted comments go. */
  async settleNotes(mainPart: readonly string[]): Promise<readonly string[]> {
    let strings = mainPart;
    const commented = new Set(notedIn(strings, "comment"));
    // Only comments that the file's main part referred to can go: with 1, 2 and 3 before and 1 and
    // 3 now, 2 is deleted. One that never had a reference stays.
    const gone = new Set(notedIn([this.#source.documentXml], "comment")).difference(commented);
    if (gone.size > 0)
      await this.#edit(await this.#partFor("comments"), xml =>
        editChildren(xml, "w:comment", comment =>
          gone.has(ownAttribute(comment, "w:id") ?? "") ? "" : comment,
        ),
      );
    for (const [kind, added] of Object.entries(this.#notes)) {
      if (added.size === 0 && !this.#source.notes.keys().some(key => key.startsWith(kind)))
        continue;
      const before = notedIn([this.#source.documentXml], kind);
      const wanted = notedIn(strings, kind);
      // Order counts, not just membership: "2,3" against "3,2" is a change. When nothing differs,
      // the part and its numbers stay untouched.
      if (String(wanted) === String(before)) continue;
      // The notes part and the references get their new numbers together, or they would point at
      // different notes. If the typed notes have ids -1 and 0, numbering starts at 1, so wanted
      // notes 3 and 2 become 1 and 2.
      await this.#edit(await this.#partFor(`${kind as "footnote"}s`), xml => {
        const settled = withNotes(xml, wanted, before, added);
        strings = renumbered(strings, kind, settled.numbers);
        return settled.xml;
      });
    }
    return strings;
  }

  /** The parts that change or are new, by their paths. */
  async parts(): Promise<Map<string, string | Uint8Array<ArrayBuffer>>> {
    for (const [id, href] of this.#links) await this.#relate(id, "hyperlink", href, "External");
    for (const [id, url] of this.#pictures) await this.#addPicture(id, url);
    for (const [id, { text, author, date }] of this.#comments) {
      // Each line becomes a paragraph, and an empty text still gives one empty paragraph.
      const lines = text
        .split("\n")
        .map(
          line => `<w:p><w:r><w:t xml:space="preserve">${escapeXmlText(line)}</w:t></w:r></w:p>`,
        );
      const comment = xmlElement(
        "w:comment",
        { "w:id": id, "w:author": author, "w:date": date || undefined },
        lines.join(""),
      );
      await this.#edit(await this.#partFor("comments"), xml => appendContent(xml, comment));
    }
    for (const list of this.#lists.values())
      await this.#edit(await this.#partFor("numbering"), xml => withList(xml, list));
    return this.#parts;
  }

  get #folder(): string {
    // "word/document.xml" gives "word/"; a path without a slash gives an empty folder.
    return this.#source.mainPath.replace(/[^/]*$/, "");
  }

  /**
   * Edits of one part have to be awaited in turn: two that both read the file's text before either
   * stored its result would lose one. `otherwise` stands in when the part is absent, blank or held
   * as bytes.
   */
  async #edit(path: string, edit: (xml: string) => string, otherwise = ""): Promise<void> {
    const xml = this.#parts.get(path) ?? (await this.#source.context.zip.text(path));
    this.#parts.set(path, edit(typeof xml === "string" && xml.trim() ? xml : otherwise));
  }

  #relate(Id: string, type: string, Target: string, TargetMode?: string): Promise<void> {
    // "word/document.xml" becomes "word/_rels/document.xml.rels", since "$&" repeats the matched
    // file name.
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
    // A part may have only one Override, so one that already names this path is left as it is.
    return this.#edit(CONTENT_TYPES, xml =>
      childXmls(xml).some(child => ownAttribute(child, "PartName") === PartName)
        ? xml
        : appendContent(xml, xmlElement("Override", { PartName, ContentType })),
    );
  }

  async #addPicture(id: string, url: string): Promise<void> {
    // The format gives both the file's extension and its content type; a URL of another kind
    // counts as png. With id "rId9" and a jpeg, the target is "media/rId9.jpeg", relative to the
    // main part's folder.
    const format = /^data:image\/(png|jpeg|gif|emf|wmf);/.exec(url)?.[1] ?? "png";
    const target = `media/${id}.${format}`;
    this.#parts.set(this.#folder + target, bytesOf(url.slice(url.indexOf(",") + 1)));
    await this.#declare(this.#folder + target, `image/${format}`);
    await this.#relate(id, "image", target);
  }

  /** The path of the document's part of a kind, which is made when there is none. */
  async #partFor(kind: "comments" | "numbering" | "footnotes" | "endnotes"): Promise<string> {
    const { rels } = this.#source.context;
    // The type's ending decides, so a part is found under whatever path the file gave it.
    const [id] = [...rels].find(([, { type }]) => type.endsWith(`/${kind}`)) ?? [];
    const path = relPartPath(rels, id) ?? `${this.#folder}${kind}.xml`;
    // The source's relationships do not learn of the one added below, so without this check every
    // further comment or list would add it again.
    if (this.#made.has(path)) return path;
    this.#made.add(path);
    // Endnotes are made from the empty footnotes part by changing the word throughout; for
    // footnotes the replacement changes nothing.
    const empty = kind.endsWith("notes")
      ? footnotesXml([]).replaceAll("footnote", kind.slice(0, -1))
      : `${xmlHead}<w:${kind} ${declared("w")}/>`;
    // Stores the empty part if there is no text yet, and otherwise keeps the text as it is.
    await this.#edit(path, xml => xml, empty);
    // A part found through a relationship needs no second one, so only a new part goes on to be
    // declared and related.
    if (id) return path;
    await this.#declare(path, `${mainType}.${kind}+xml`);
    await this.#relate(`rId${kind}`, kind, `${kind}.xml`);
    return path;
  }
}

/** All abstract definitions stand before all lists, and several lists may share one. */
function withList(xml: string, { abstract, num }: ListXml): string {
  const before = (text: string, names: readonly string[], child: string) => {
    const [next] = childSpans(text, names);
    // The span is empty, so the child goes in front of the found element and replaces nothing.
    return next
      ? splice(text, { start: next.start, end: next.start }, child)
      : appendContent(text, child);
  };
  const last = "w:numIdMacAtCleanup";
  const isDefined = childXmls(xml, "w:abstractNum").some(
    known => ownAttribute(known, "w:abstractNumId") === ownAttribute(abstract, "w:abstractNumId"),
  );
  // The inner call runs first and puts a missing definition before the first list; the outer one
  // adds the list after the others but before the closing element. Definition 1 and list 1, given
  // definition 2 and list 2, become definitions 1 and 2, then lists 1 and 2.
  return before(isDefined ? xml : before(xml, ["w:num", last], abstract), [last], num);
}
