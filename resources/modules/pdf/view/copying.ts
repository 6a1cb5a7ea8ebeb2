/** Selecting and copying the text of the pages, and nothing of what stands around them. */
import type { PageText, PageTextRequest } from "../../../../bridge/records/pdf.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";
import { failed, keyboardBack, notices } from "../../common/index.ts";
import { state } from "../editor.ts";
import { hasColumns, quadsOf, type SelectedText, selectedTexts } from "../edits/selected.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** Only the pages in sight have their text laid out, and can show that it is selected. */
let isAllSelected = false;

export function selectAllText(): void {
  const pieces = document.querySelectorAll(".text-layer span");
  const [first, last] = [pieces[0], pieces[pieces.length - 1]];
  if (!first || !last) return;
  getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length);
  isAllSelected = true;
}

/** Until the signal ends it, what is copied is plain text, with tabs between the cells of tables. */
export function watchCopies(signal: AbortSignal): void {
  const forgetAll = () => {
    isAllSelected = false;
  };
  document.addEventListener("selectstart", forgetAll, { signal });
  document.addEventListener("copy", copy, { signal });
}

function copy(event: ClipboardEvent): void {
  if ((event.target as Element).closest?.("input, textarea, select")) return;
  const [selected, parts] = [String(getSelection()), selectedTexts()];
  if (!isAllSelected && !parts.length) return;
  event.preventDefault();
  if (!isAllSelected && !parts.some(part => part.isMixed || hasColumns(part))) {
    // As the browser would format it, it is as unseen in other programs as it is over the page.
    event.clipboardData?.setData("text/plain", selected);
    return;
  }
  const text = isAllSelected ? textOfAllPages() : textOf(parts, selected);
  const item = new ClipboardItem({ "text/plain": text });
  keyboardBack()
    .then(() => navigator.clipboard.write([item]))
    .catch(error => notices.problem(failed(texts.notCopied, error)));
}

async function textOf(parts: readonly SelectedText[], selected: string): Promise<string> {
  const boxesOf = async (part: SelectedText) => (await quadsOf(part)).map(boundsOf);
  const pages = parts.map(async part => ({
    pageIndex: part.pageIndex,
    boxes: await boxesOf(part),
  }));
  const copied = await copiedTexts(await Promise.all(pages));
  const isRead = copied.some(
    ({ text, hasTable }, index) => hasTable || (text && parts[index]?.isMixed),
  );
  return isRead ? copied.map(({ text }) => text).join("\n") : selected;
}

async function textOfAllPages(): Promise<string> {
  const { reader, edits } = state;
  const copied = await copiedTexts(edits.order.map(pageIndex => ({ pageIndex })));
  let all = "";
  for (const [place, index] of edits.order.entries()) {
    const [page, before] = [copied[place], copied[place - 1]];
    const lines = page?.hasTable ? [page] : ((await (await reader?.page(index))?.lines()) ?? []);
    // A table may go on over pages.
    const gap = page?.hasTable && before?.hasTable ? "\n" : "\n\n";
    all += `${place ? gap : ""}${lines.map(({ text }) => text).join("\n")}`;
  }
  return all;
}

/** None when they cannot be read: what the browser has of them is copied then. */
function copiedTexts(pages: PageTextRequest[]): Promise<PageText[]> {
  const { path, password } = state;
  return tavri.text.copied({ path: path ?? "", pages, password }).catch(() => []);
}
