import { childXmls, nameOf, ownAttribute } from "../../../../main/common/xml/patch.ts";
import { resolveFields } from "../../../../main/docx/headers/fields.ts";
import {
  type DocxSection,
  pageCountMarker,
  pageNumberMarker,
} from "../../../../main/docx/index.ts";
import { readDocxRelationships, relPartPath } from "../../../../main/docx/package/relationships.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { integerOf } from "../../../../main/docx/xml/values.ts";
import { placeFree } from "../showing/anchors.ts";
import { px } from "../showing/css.ts";
import { make, ruler } from "../showing/dom.ts";
import type { Looks } from "../showing/looks.ts";
import { shownBlocks } from "../showing/objects.ts";
import { setTabs } from "../showing/tabs.ts";

/** A header, a footer or a note as it stands on a sheet; each sheet takes a copy of the element. */
export interface Margin {
  readonly element: HTMLElement;
  readonly height: number;
}

/** What stands on the sheets beside the document's text. It is shown and printed, and not edited. */
export class Margins {
  readonly looks: Looks;
  readonly usualTab: number;
  readonly #paper: HTMLElement;
  readonly #changed: () => void;
  readonly #parts = new Map<string, Node>();
  readonly #reading = new Set<string>();
  readonly #laidOut = new Map<string, Margin>();

  /** `changed` is called when a note that was asked for has been read. */
  constructor(looks: Looks, paper: HTMLElement, changed: () => void) {
    this.looks = looks;
    this.#paper = paper;
    this.#changed = changed;
    this.usualTab =
      integerOf(attributeIn(looks.source.settingsXml, "w:defaultTabStop", "w:val")) || 720;
  }

  /** Reads the headers, footers and notes. A part that is damaged stays away: the text matters more. */
  async load(): Promise<void> {
    const related = [...this.looks.source.context.rels].filter(([, { type }]) =>
      /\/(?:header|footer|footnotes|endnotes)$/.test(type),
    );
    await Promise.allSettled(related.map(([id]) => this.#read(id)));
  }

  async #read(id: string): Promise<void> {
    const { zip, rels } = this.looks.source.context;
    const path = relPartPath(rels, id) ?? "";
    const xml = (await zip.text(path)) ?? "";
    const context = {
      ...this.looks.source.context,
      rels: await readDocxRelationships(zip, path),
      mediaByRid: new Map(),
    };
    if (!nameOf(xml).endsWith("notes"))
      this.#parts.set(id, await shownBlocks(resolveFields(xml), this.looks, context));
    for (const note of childXmls(xml, ["w:footnote", "w:endnote"]))
      await this.#readNote(`${nameOf(note).slice(2)}:${ownAttribute(note, "w:id")}`, note, context);
  }

  async #readNote(key: string, xml: string, context = this.looks.source.context): Promise<void> {
    const marked = xml.replace(/<w:(?:foot|end)noteRef\s*\/>/, `<w:t>${pageNumberMarker}</w:t>`);
    this.#parts.set(key, await shownBlocks(marked, this.looks, context));
  }

  part(
    kind: "header" | "footer",
    id: string | undefined,
    section: DocxSection,
  ): Margin | undefined {
    const content = this.#parts.get(id ?? "");
    const place =
      kind === "header" ? { top: px(section.headerDist) } : { bottom: px(section.footerDist) };
    return (
      content &&
      this.#layOut(`${kind} ${id}`, section, () =>
        make("div", `margin ${kind}`, { ...place, ...across(section) }, content.cloneNode(true)),
      )
    );
  }

  /** By "footnote:" or "endnote:" and its id, under the number that it has in the text. `xml`: of one that is new. */
  note(key: string, number: string, section: DocxSection, xml?: string): Margin | undefined {
    const content = this.#parts.get(key);
    if (xml && !content && !this.#reading.has(key)) {
      this.#reading.add(key);
      void this.#readNote(key, xml).then(this.#changed);
    }
    return (
      content &&
      this.#layOut(`${key} ${number}`, section, () =>
        make(
          "div",
          "note",
          { width: across(section).width },
          numbered(content.cloneNode(true), number),
        ),
      )
    );
  }

  #layOut(name: string, section: DocxSection, build: () => HTMLElement): Margin {
    const key = `${name} ${JSON.stringify(section)}`;
    const known = this.#laidOut.get(key);
    if (known) return known;
    const element = build();
    const sheet = make(
      "div",
      "sheet",
      { width: px(section.pageWidth), height: px(section.pageHeight) },
      element,
    );
    this.#paper.append(sheet);
    setTabs(element, sheet, this.usualTab);
    const measure = ruler(sheet);
    placeFree(element, measure, () => ({ box: measure(sheet), section }));
    const margin = { element, height: element.offsetHeight };
    sheet.remove();
    this.#laidOut.set(key, margin);
    return margin;
  }
}

/** The place between a section's side margins. */
export function across({ pageWidth, marginLeft, marginRight }: DocxSection) {
  return {
    left: px(marginLeft),
    "--margin-left": px(marginLeft),
    width: px(pageWidth - marginLeft - marginRight),
  };
}

/** Writes the numbers into a part that has marks for them. */
export function numbered(part: Node, label: string, count = 0): Node {
  const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
  for (let text = walker.nextNode(); text; text = walker.nextNode())
    text.nodeValue =
      text.nodeValue
        ?.replaceAll(pageNumberMarker, label)
        .replaceAll(pageCountMarker, String(count)) ?? "";
  return part;
}
