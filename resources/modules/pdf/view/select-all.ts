/** Selecting the text of the pages, and nothing of what stands around them. */
import { failed, notices } from "../../common/index.ts";
import { state } from "../editor.ts";
import { texts } from "../texts.ts";

/** Until the selection changes, a copy takes the text of all pages: only those in sight have it laid out. */
export function selectAllText(): void {
  const pieces = document.querySelectorAll(".text-layer span");
  const [first, last] = [pieces[0], pieces[pieces.length - 1]];
  if (!first || !last) return;
  getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length);
  const selected = String(getSelection());
  const copying = new AbortController();
  const copy = (event: ClipboardEvent) => {
    copying.abort();
    if (String(getSelection()) !== selected) return;
    event.preventDefault();
    const item = new ClipboardItem({ "text/plain": textOfAllPages() });
    navigator.clipboard
      .write([item])
      .catch(error => notices.problem(failed(texts.notCopied, error)));
  };
  addEventListener("copy", copy, copying);
}

async function textOfAllPages(): Promise<string> {
  const pages: string[] = [];
  for (const index of state.edits.order) {
    const lines = await (await state.reader?.page(index))?.lines();
    pages.push((lines ?? []).map(({ text }) => text).join("\n"));
  }
  return pages.join("\n\n");
}
