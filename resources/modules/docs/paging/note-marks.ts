/** The marks of notes: each kind counts on its own, as its section or the file says. */
import type { Node } from "prosemirror-model";
import { formatListNumber } from "../../../../main/docx/numbering/number-formats.ts";
import { attributeIn, elementBlock } from "../../../../main/docx/xml/raw.ts";
import { integerOf } from "../../../../main/docx/xml/values.ts";
import type { Source } from "../model/source.ts";
import { sectPrOf } from "../showing/section.ts";

type Kind = "footnote" | "endnote";
const usualFormats = { footnote: "decimal", endnote: "lowerRoman" };

function countingOf(kind: Kind, section: Node, source: Source) {
  const own = elementBlock(sectPrOf(section, source), `w:${kind}Pr`);
  const common = elementBlock(source.settingsXml, `w:${kind}Pr`);
  const said = (name: string) =>
    attributeIn(own, name, "w:val") ?? attributeIn(common, name, "w:val");
  return {
    format: said("w:numFmt") ?? usualFormats[kind],
    start: integerOf(said("w:numStart")) ?? 1,
    restart: said("w:numRestart"),
  };
}

/** Without those that have a mark of the author's own. */
const countedIn = (dom: Element, kind: Kind) =>
  dom.querySelectorAll<HTMLElement>(`.note-mark[data-kind="${kind}"]`);

function write(mark: HTMLElement, text: string): void {
  if (mark.textContent !== text) mark.textContent = text;
}

/** Numbers the marks of all sections in the order of the text. */
export function numberNotes(
  sections: readonly { readonly node: Node; readonly dom: Element }[],
  source: Source,
): void {
  for (const kind of ["footnote", "endnote"] as const) {
    let last: number | undefined;
    for (const { node, dom } of sections) {
      const marks = countedIn(dom, kind);
      if (marks.length === 0) continue;
      const { format, start, restart } = countingOf(kind, node, source);
      if (restart === "eachSect") last = undefined;
      for (const mark of marks) {
        last = last === undefined ? start : last + 1;
        write(mark, formatListNumber(last, format));
      }
    }
  }
}

/** Numbers a footnote that stands on its page behind so many others, where each page counts anew. */
export function markOnPage(mark: HTMLElement, before: number, section: Node, source: Source): void {
  if (mark.dataset.kind !== "footnote") return;
  const { format, start, restart } = countingOf("footnote", section, source);
  if (restart === "eachPage") write(mark, formatListNumber(start + before, format));
}
