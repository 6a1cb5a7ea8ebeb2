import type { Node } from "prosemirror-model";
import { filled, notices } from "../../common/index.ts";
import type { Range } from "../editing/cells.ts";
import type { Editor } from "../editing/editor.ts";
import { texts } from "../texts.ts";

/** Tells how many paragraphs stand twice, and leads from one to the next. One that was changed since is passed over. */
export function tellOfDoubled(editor: Editor, places: readonly number[]): void {
  const doubled = new Set(places.map(pos => editor.doc.nodeAt(pos)));
  let last = 0;
  function run(): void {
    const left: Range[] = [];
    editor.doc.descendants((node: Node, pos) => {
      if (doubled.has(node)) left.push({ from: pos + 1, to: pos + node.nodeSize - 1 });
    });
    const next = left.find(({ from }) => from > last) ?? left[0];
    last = next?.from ?? 0;
    if (next) editor.show(next);
    else notices.clear("note");
  }
  notices.note(filled(texts.doubled, places.length), { label: texts.showDoubled, run });
}
