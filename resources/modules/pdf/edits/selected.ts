/** Where the selected text of the pages stands. */
import { state } from "../editor.ts";

type Edges = Record<"left" | "top" | "right" | "bottom", number>;

export interface SelectedText {
  readonly pageIndex: number;
  /** The page, in the window. */
  readonly frame: DOMRect;
  /** In the window too, parted where there is a gap. */
  readonly lines: readonly Edges[];
}

/** What is selected of each page that has some of it. */
export function selectedTexts(): SelectedText[] {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return [];
  const range = selection.getRangeAt(0);
  return [...document.querySelectorAll<HTMLElement>(".sheet:has(.text-layer)")]
    .map(sheet => ({
      pageIndex: Number(sheet.dataset.page),
      frame: sheet.getBoundingClientRect(),
      lines: selectedLines(sheet, range),
    }))
    .filter(({ lines }) => lines.length);
}

/** The corners of its lines, in points of their page. */
export async function quadsOf({ pageIndex, frame, lines }: SelectedText): Promise<number[][]> {
  const page = await state.reader?.page(pageIndex);
  if (!page) return [];
  const turn = state.edits.turns[pageIndex];
  const view = page.view(frame.width / page.view(1, turn).width, turn);
  return lines.map(({ left, top, right, bottom }) =>
    [top, bottom].flatMap(y =>
      [left, right].flatMap(x => view.toPoints([x - frame.x, y - frame.y])),
    ),
  );
}

const isLevel = (a: Edges, b: Edges) => Math.abs(a.bottom - b.bottom) < (b.bottom - b.top) / 3;

/** Whether some of it stands side by side. */
export const hasColumns = ({ lines }: SelectedText) =>
  lines.some((line, index) => index > 0 && isLevel(lines[index - 1] as Edges, line));

/** The boxes of the selected text on a sheet, joined where they follow each other on a line. */
function selectedLines(sheet: Element, range: Range): Edges[] {
  const lines: Edges[] = [];
  for (const { firstChild: text } of sheet.querySelectorAll(".text-layer span")) {
    if (!text?.nodeValue?.trim() || !range.intersectsNode(text)) continue;
    const part = new Range();
    part.selectNodeContents(text);
    if (text === range.startContainer) part.setStart(text, range.startOffset);
    if (text === range.endContainer) part.setEnd(text, range.endOffset);
    if (part.collapsed) continue;
    const { left, top, right, bottom, height } = part.getBoundingClientRect();
    const line = lines.at(-1);
    const goesOn =
      line && isLevel(line, { left, top, right, bottom }) && Math.abs(left - line.right) < height;
    if (goesOn) line.right = right;
    else lines.push({ left, top, right, bottom });
  }
  return lines;
}
