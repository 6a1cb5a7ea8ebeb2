import type { Node } from "prosemirror-model";
import type { DocxSection } from "../../../../main/docx/index.ts";
import { formatListNumber } from "../../../../main/docx/numbering/number-formats.ts";
import { attributeIn, rawAttribute, rawFlagOn, tagsOf } from "../../../../main/docx/xml/raw.ts";
import { integerOf } from "../../../../main/docx/xml/values.ts";
import { TWIPS_PER_PX } from "../showing/css.ts";
import { sectionOf, sectPrOf } from "../showing/section.ts";
import type { Margin, Margins } from "./margins.ts";

/** Between two sheets, in pixels. */
export const SHEET_GAP = 16;

/** One sheet of paper. Its places are pixels from the top of the first. */
export interface Page {
  readonly section: DocxSection;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** The head of a table that runs on takes from it. */
  textTop: number;
  /** Its notes take from it. */
  textBottom: number;
  readonly number: number;
  /** The number as it is written. */
  readonly label: string;
  readonly header: Margin | undefined;
  readonly footer: Margin | undefined;
  readonly notes: Margin[];
  /** A row runs on to the next page. Its cells are closed with their own line; `left` counts from the middle of the paper. */
  cut?: { readonly left: number; readonly width: number; readonly line: string };
  /** A copy of the head of the table that runs on to this page, at its place on the sheet. */
  tableHead?: HTMLElement;
}

/** The pages of one layout, each made when the text reaches it. */
export class Pages {
  readonly all: Page[] = [];
  readonly #margins: Margins;
  /** By kind and type, as "header first". A section that names none goes on with those before. */
  readonly #references = new Map<string, string>();
  #section?: DocxSection;
  #sectPr = "";
  #isFirstOfSection = true;

  constructor(margins: Margins) {
    this.#margins = margins;
  }

  /** The pages from now on are this section's. True when it has to begin on one of its own. */
  enter(node: Node): boolean {
    const { source } = this.#margins.looks;
    const before = this.#section;
    this.#section = sectionOf(node, source);
    this.#sectPr = sectPrOf(node, source);
    for (const tag of tagsOf(this.#sectPr, "w:headerReference|w:footerReference"))
      this.#references.set(
        `${tag.slice(3, 9)} ${rawAttribute(tag, "w:type") ?? "default"}`,
        rawAttribute(tag, "r:id") ?? "",
      );
    const runsOn = attributeIn(this.#sectPr, "w:type", "w:val") === "continuous";
    this.#isFirstOfSection =
      !runsOn ||
      before?.pageWidth !== this.#section.pageWidth ||
      before.pageHeight !== this.#section.pageHeight;
    return this.#isFirstOfSection;
  }

  at(index: number): Page {
    while (this.all.length <= index) this.all.push(this.#next());
    return this.all[index] as Page;
  }

  #next(): Page {
    const section = this.#section as DocxSection;
    const last = this.all.at(-1);
    const restart = this.#isFirstOfSection
      ? integerOf(attributeIn(this.#sectPr, "w:pgNumType", "w:start"))
      : undefined;
    const number = restart ?? (last?.number ?? 0) + 1;
    const isEven =
      number % 2 === 0 && rawFlagOn(this.#margins.looks.source.settingsXml, "w:evenAndOddHeaders");
    const type =
      this.#isFirstOfSection && rawFlagOn(this.#sectPr, "w:titlePg")
        ? "first"
        : isEven
          ? "even"
          : "default";
    this.#isFirstOfSection = false;
    const [header, footer] = (["header", "footer"] as const).map(kind =>
      this.#margins.part(kind, this.#references.get(`${kind} ${type}`), section),
    );
    const top = last ? last.top + last.height + SHEET_GAP : 0;
    const height = section.pageHeight / TWIPS_PER_PX;
    const taken = (margin: number, distance: number, part: Margin | undefined) =>
      Math.max(
        margin / TWIPS_PER_PX,
        part ? Math.min(distance / TWIPS_PER_PX + part.height, height * 0.4) : 0,
      );
    return {
      ...{ section, top, height, number, header, footer, notes: [] },
      width: section.pageWidth / TWIPS_PER_PX,
      textTop: top + taken(section.marginTop, section.headerDist, header),
      textBottom: top + height - taken(section.marginBottom, section.footerDist, footer),
      label: formatListNumber(
        number,
        attributeIn(this.#sectPr, "w:pgNumType", "w:fmt") ?? "decimal",
        undefined,
      ),
    };
  }
}
