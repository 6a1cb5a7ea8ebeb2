import type { Node } from "prosemirror-model";
import { filled, notices, type PageNotice } from "../../common/index.ts";
import type { Range } from "../editing/cells.ts";
import type { Editor } from "../editing/editor.ts";
import { texts } from "../texts.ts";

const told = new WeakMap<Editor, { notice: PageNotice; doubled: readonly (Node | null)[] }>();

/**
 * Tells how many paragraphs stand twice, with those of which the user has not closed the notice yet, and leads from one to
 * the next. One that was changed since is passed over.
 */
export function tellOfDoubled(editor: Editor, places: readonly number[]): void {
  const open = told.get(editor);
  const earlier = open && notices.clear(open.notice) ? open.doubled : [];
  const doubled = [...earlier, ...places.map(pos => editor.doc.nodeAt(pos))];
  let last = 0;
  function run(): void {
    const left: Range[] = [];
    editor.doc.descendants((node: Node, pos) => {
      if (doubled.includes(node)) left.push({ from: pos + 1, to: pos + node.nodeSize - 1 });
    });
    const next = left.find(({ from }) => from > last) ?? left[0];
    last = next?.from ?? 0;
    if (next) editor.show(next);
    else notices.clear(notice);
  }
  const notice = notices.lasting({
    kind: "note",
    text: filled(texts.doubled, doubled.length),
    action: { label: texts.showDoubled, run },
  });
  told.set(editor, { notice, doubled });
}
