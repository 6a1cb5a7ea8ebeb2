/** Typing in a text that is not open, since the user has left it before it could be. */
import type { Node } from "prosemirror-model";
import { EditorState, Selection, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { change } from "../deck/changes.ts";
import { targetOf } from "../deck/edit.ts";
import { cellOf, isTitle } from "../deck/nodes.ts";
import { chosenAgain, type DeckState } from "../deck/state.ts";
import { BACK_TAB } from "./catch-keys.ts";
import { DeckText } from "./deck-text.ts";
import { indentedBy, withFormat, withLines, withTab } from "./formatting.ts";
import { readText, textPlaceIn } from "./place.ts";
import { cellAfter, withRow } from "./table-keys.ts";

/** Within the paragraphs, so that typing over it all keeps the format of the first. */
export const allOf = (doc: Node) => TextSelection.create(doc, 1, doc.content.size - 1);

/** Types in the text of a node that is no table. */
export function typeInto(
  node: RenderNode,
  view: Pick<EditorView, "state" | "dispatch">,
  typed: string,
): void {
  for (const part of typed.split(/([\t\v])/)) {
    if (part === "\t")
      view.dispatch(withTab(view.state, isTitle(node)) ?? withFormat(view.state, indentedBy(1)));
    else if (part === BACK_TAB) view.dispatch(withFormat(view.state, indentedBy(-1)));
    else if (part) view.dispatch(withLines(view.state, part.split("\n")));
  }
}

/** For a text that the user has left before it could be opened. In a table Tab leads from cell to cell. */
export async function typeInPassing(
  given: DeckState,
  typed: string,
  isWhole = false,
): Promise<void> {
  const { nodes, cell } = given.selection;
  const [node] = nodes;
  if (node?.type !== "table") return writeInPassing(given, typed, isWhole);
  const [text = "", tab, ...rest] = typed.split(/([\t\v])/);
  if (text) await writeInPassing(given, text, isWhole);
  if (!tab) return;
  const next = cellAfter(node, cellOf(node, cell), tab);
  if (next)
    return typeInPassing({ ...given, selection: { nodes, cell: next } }, rest.join(""), true);
  const end = tab === BACK_TAB ? given : await change(() => withRow(node, targetOf(given)), given);
  if (end) await typeInPassing(end, rest.join(""));
}

async function writeInPassing(given: DeckState, text: string, isWhole: boolean): Promise<void> {
  await change(async () => {
    const place = textPlaceIn(chosenAgain(given));
    const present = place && (await readText(place));
    if (!present) return null;
    const deckText = new DeckText(present);
    const { doc } = deckText;
    const view = {
      state: EditorState.create({ doc, selection: isWhole ? allOf(doc) : Selection.atEnd(doc) }),
      dispatch(tr: Transaction) {
        view.state = view.state.apply(tr);
      },
    };
    if (place.cell) view.dispatch(withLines(view.state, text.split("\n")));
    else typeInto(place.node, view, text);
    return deckText.write(place, view.state.doc);
  }, given);
}
