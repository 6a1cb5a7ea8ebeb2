import { editChildren, editElement } from "../../../common/xml/patch.ts";
import type { Deck, SlideElement, SlideModel, TableElement, TextBody } from "../../model/index.ts";
import { matchesElementRef } from "../element/keys.ts";
import { isShape, patchElement } from "../element/place.ts";
import { patchBodyRuns, patchTextRuns } from "../text/patch-runs.ts";

export interface FindOptions {
  readonly matchCase?: boolean | undefined;
  readonly firstOnly?: boolean | undefined;
  /** Only on this slide, only in this element. */
  readonly slideIndex?: number | undefined;
  readonly elementId?: string | undefined;
}

/** Replaces in a text, and tells whether it found anything. */
type Replacer = (text: TextBody | undefined) => text is TextBody;

/**
 * Replaces a text, taken literally, in shapes, table cells and the shapes directly inside groups. Fields are left
 * alone, and a match never spans two runs.
 */
export function findReplaceInDeck(
  deck: Deck,
  find: string,
  replacement: string,
  { matchCase, firstOnly, slideIndex, elementId }: FindOptions = {},
): { count: number; changedSlides: number[] } {
  const pattern = new RegExp(RegExp.escape(find), matchCase ? "g" : "gi");
  let count = 0;
  const replaceMatch = (match: string) => {
    if (match === "" || (firstOnly && count > 0)) return match;
    count++;
    return replacement;
  };
  const replaceIn = ((text: TextBody | undefined) => {
    const before = count;
    for (const run of text?.paragraphs.flatMap(({ runs }) => runs) ?? [])
      if (run.field === undefined) run.text = run.text.replace(pattern, replaceMatch);
    return count > before;
  }) as Replacer;
  const changedSlides = deck.slides.flatMap((slide, index) => {
    const before = count;
    for (const element of (slideIndex ?? index) === index ? slide.elements : [])
      if (elementId === undefined || matchesElementRef(element, elementId))
        replaceInElement(slide, element, replaceIn);
    return count > before ? index : [];
  });
  return { count, changedSlides };
}

function replaceInElement(slide: SlideModel, element: SlideElement, replaceIn: Replacer): void {
  if (isShape(element) && replaceIn(element.text)) element.dirty = true;
  if (element.type === "table") replaceInTable(slide, element, replaceIn);
  if (element.type !== "group") return;
  for (const el of element.children.filter(isShape)) {
    const { text } = el;
    if (replaceIn(text))
      patchElement({ slide, el, group: element }, xml => patchTextRuns(text, xml));
  }
}

function replaceInTable(slide: SlideModel, el: TableElement, replaceIn: Replacer): void {
  const changed = el.rows.map(cells =>
    cells.map(({ merged, text }) => (!merged && replaceIn(text) ? text : undefined)),
  );
  if (!changed.flat().some(Boolean)) return;
  patchElement({ slide, el }, xml =>
    editElement(xml, "a:tbl", table =>
      editChildren(table, "a:tr", (row, r) =>
        editChildren(row, "a:tc", (cell, c) => {
          const text = changed[r]?.[c];
          return text
            ? editChildren(cell, "a:txBody", body => patchBodyRuns(body, text.paragraphs))
            : cell;
        }),
      ),
    ),
  );
}
