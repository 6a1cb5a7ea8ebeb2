/** Copying from a text that is open, and pasting into it. */
import type { Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { hasCells } from "../../common/copied/content.ts";
import { tellLost } from "../../common/copied/lost.ts";
import { readCopied, readCopiedWords } from "../../common/copied/read.ts";
import { putContents } from "../contents/put.ts";
import { edit } from "../deck/edit.ts";
import { cellsIn, fillTable } from "./cells.ts";
import { copiedFrom, withContents } from "./contents.ts";
import type { TextPlace } from "./place.ts";

/** What is selected, as other documents take it. */
export function copyText(view: EditorView, event: ClipboardEvent): boolean {
  const { state } = view;
  const { clipboardData, type } = event;
  if (!clipboardData || state.selection.empty) return true;
  event.preventDefault();
  for (const [format, text] of Object.entries(copiedFrom(state)))
    clipboardData.setData(format, text);
  if (type === "cut") view.dispatch(state.tr.deleteSelection());
  return true;
}

/**
 * A table or a picture has no place within a text: it stands on the slide. `reshape` makes a change after which lines
 * inherit other sizes.
 */
export function pasteText(
  view: EditorView,
  { cell }: TextPlace,
  data: DataTransfer,
  reshape: (changed: Transaction) => void,
): void {
  const cells = cell && cellsIn(data);
  if (cells && cells.flat().length > 1) return void edit(target => fillTable(target, cells));
  const { blocks, lost, hasPictures } = readCopiedWords(data);
  if (hasPictures || blocks.some(block => block.kind === "table" && hasCells(block))) {
    const reading = readCopied(data);
    void edit(async target => putContents(await reading, target));
    return;
  }
  if (blocks.some(block => block.kind === "paragraph" && block.list?.level))
    reshape(withContents(view.state, blocks));
  else if (blocks.length > 0) view.dispatch(withContents(view.state, blocks));
  tellLost(lost);
}
