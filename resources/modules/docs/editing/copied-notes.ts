/*
 * Gives the copied HTML the texts of the notes whose marks lie in the selection. The selected
 * nodes are walked in document order beside a queue of the mark elements in the copy, and each
 * note takes the next one and has its number written there. Its text is read from XML, serialized
 * and gathered in one block, which is added at the end only if it holds something.
 */
import { type DOMSerializer, Fragment, type Node } from "prosemirror-model";
import type { EditorView } from "prosemirror-view";
import { childSpans } from "../../../../main/common/xml/patch.ts";
import { NOTES } from "../../common/copied/notes.ts";
import { BlockReader } from "../model/read-blocks.ts";
import { hasOwnMark, nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { make } from "../showing/dom.ts";
import { noteKeyOf } from "../showing/objects.ts";
import { selectedRanges } from "./cells.ts";

/** Adds to a copy of what is selected the texts of its notes, under the marks that they have in the page. */
export function writeNotes(
  copy: HTMLElement,
  view: EditorView,
  { context, notes }: Source,
  elements: DOMSerializer,
): void {
  const { doc, selection } = view.state;
  const marks = [...copy.querySelectorAll<HTMLElement>(".note-mark")];
  const below = make("div", "");
  below.setAttribute(NOTES, "");

  function write(node: Node, pos: number): void {
    const key = node.type === nodes.object && noteKeyOf(node.attrs.xml);
    if (!key) return;
    // Nodes and marks are paired by order alone, so a mark is taken even when the note turns out
    // to have no number or text; otherwise later notes would get the wrong marks.
    const mark = marks.shift();
    const number = view.nodeDOM(pos)?.textContent ?? "";
    // Other programs do not know that the page raises it.
    if (mark && number)
      mark.replaceChildren(mark.closest("[style*='super']") ? number : make("sup", "", "", number));
    // A note with a mark of its own is labelled by the text right behind its node, which is one
    // position long.
    const label = hasOwnMark(node.attrs.xml) ? doc.nodeAt(pos + 1)?.text?.trim() : number;
    const xml: string | undefined = node.attrs.brings?.note ?? notes.get(key);
    if (xml) below.append(...noteOf(xml, label ?? ""));
  }

  function noteOf(xml: string, label: string): Element[] {
    const text = xml.replace(/<w:(?:foot|end)noteRef\s*\/>/, "");
    const blocks = Fragment.from(new BlockReader(text, context).blocks(childSpans(text)));
    const shown = make("div", "");
    elements.serializeFragment(blocks, {}, shown);
    // Their pictures belong to another part of the file.
    for (const frame of shown.querySelectorAll(".frame")) frame.remove();
    // Trimmed before the label goes in: afterwards the label would be the first text found, and
    // the space would stay behind it.
    const first = document.createTreeWalker(shown, NodeFilter.SHOW_TEXT).nextNode() as Text | null;
    if (first) first.data = first.data.trimStart();
    shown.querySelector(".p")?.prepend(`[${label}] `);
    return [...shown.children];
  }

  for (const { from, to } of selectedRanges(selection)) doc.nodesBetween(from, to, write);
  if (below.firstChild) copy.append(below);
}
