/** Where the selected text of the pages stands. */
import { state } from "../editor.ts";

type Edges = Record<"left" | "top" | "right" | "bottom", number>;

export interface SelectedText {
  readonly pageIndex: number;
  /** The page, in the window. */
  readonly frame: DOMRect;
  /** In the window too, parted where there is a gap. */
  readonly lines: readonly Edges[];
  /** The file draws some of it later than what follows on its line, and so does the browser read it. */
  readonly isMixed: boolean;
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
      ...selectedLines(sheet, range),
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

/**
 * The boxes of the selected text on a sheet, joined where they follow each other on a line. Letters that are drawn after
 * the rest of their line are among the selected ones where they show between them.
 */
function selectedLines(sheet: Element, range: Range): Pick<SelectedText, "lines" | "isMixed"> {
  const boxes: (Edges & { isSelected: boolean })[] = [];
  for (const { firstChild: text } of sheet.querySelectorAll(".text-layer span")) {
    if (!text?.nodeValue?.trim()) continue;
    const part = new Range();
    part.selectNodeContents(text);
    if (text === range.startContainer) part.setStart(text, range.startOffset);
    if (text === range.endContainer) part.setEnd(text, range.endOffset);
    if (part.collapsed) continue;
    const { left, top, right, bottom } = part.getBoundingClientRect();
    boxes.push({ left, top, right, bottom, isSelected: range.intersectsNode(text) });
  }
  const selected = boxes.filter(({ isSelected }) => isSelected);
  const shown = boxes.filter(other => {
    if (other.isSelected) return true;
    const beside = selected.filter(box => isLevel(box, other));
    return (
      beside.some(({ left }) => left < other.left) &&
      beside.some(({ right }) => right > other.right)
    );
  });
  const parts: Edges[] = [];
  let isMixed = shown.length > selected.length;
  for (const { isSelected, ...box } of shown) {
    const line = parts.at(-1);
    const height = box.bottom - box.top;
    const isBeside = line && isLevel(line, box);
    if (isBeside && box.left < line.right - height / 4) isMixed = true;
    if (isBeside && Math.abs(box.left - line.right) < height) join(line, box);
    else parts.push(box);
  }
  return { lines: withLateLetters(parts), isMixed };
}

/** A box of its own within that of the line would mark a late letter twice. Columns stay apart. */
function withLateLetters(parts: readonly Edges[]): Edges[] {
  const lines: Edges[] = [];
  for (const part of parts) {
    const near = (part.bottom - part.top) / 4;
    const line = lines.find(
      line => isLevel(line, part) && part.left < line.right - near && part.right > line.left - near,
    );
    if (line) join(line, part);
    else lines.push(part);
  }
  return lines;
}

function join(line: Edges, box: Edges): void {
  line.left = Math.min(line.left, box.left);
  // What follows a lowered figure is higher than that.
  line.top = Math.min(line.top, box.top);
  line.right = Math.max(line.right, box.right);
  line.bottom = Math.max(line.bottom, box.bottom);
}
