/** Lines of a note go in or out by a level. A list stays a list for every reader of Markdown, which counts its items. */
import type { List } from "mdast";
import { changeBetween, historyOf } from "./history.ts";
import { contentOf, type Item, indentOf, LEVEL, outlineOf, widthOf } from "./outline.ts";
import { sectionsOf } from "./preview/sections.ts";

const NUMBER = /\d+/;

/** A line whose words stand so many columns further right, or left as far as there is room. */
function moved(line: string, by: number): string {
  const [, quote = "", blanks = "", words = ""] = /^((?:[\t ]*>)*)([\t ]*)(.*)$/.exec(line) ?? [];
  if (!words) return line;
  const width = Math.max(widthOf(quote + blanks) - widthOf(quote) + by, quote ? 1 : 0);
  const tabs = blanks.startsWith("\t") ? Math.floor(width / LEVEL) : 0;
  return quote + "\t".repeat(tabs) + " ".repeat(width - tabs * LEVEL) + words;
}

/** The text after Tab in these lines, or after Shift+Tab. An item takes along what belongs to it. */
export function indented(text: string, first: number, last: number, isBack: boolean): string {
  const lines = text.split("\n");
  const { items, code } = outlineOf(lines);
  /** The first lines of what has moved. */
  const gone = new Set<number>();
  const written = lines.map(line => NUMBER.exec(line)?.[0] ?? "");
  let isNumberMoved = false;
  const move = (from: number, to: number, by: number) => {
    for (let i = from; i <= to; i++) lines[i] = moved(lines[i] ?? "", by);
  };
  const count = (at: number, number: number | string) => {
    lines[at] = (lines[at] ?? "").replace(NUMBER, String(number));
  };
  /** Within a paragraph of the item above, no list begins with another number than 1. */
  const begin = (at: number) => {
    if (items.get(at)?.number === undefined) return;
    count(at, 1);
    isNumberMoved = true;
  };

  const goIn = (item: Item) => {
    const { above } = item;
    if (!above) return;
    const neighbour = gone.has(above.first) ? above : above.lastInner;
    const place = indentOf(lines[above.first]);
    const levels = Math.ceil((contentOf(lines[above.first]) - place) / LEVEL);
    const to = neighbour ? indentOf(lines[neighbour.first]) : place + levels * LEVEL;
    shift(item, to - indentOf(lines[item.first]));
  };
  const goOut = (item: Item) => {
    const { parent } = item;
    const place = indentOf(lines[item.first]);
    if (!parent) return shift(item, indentOf(moved(lines[item.first] ?? "", -LEVEL)) - place);
    shift(item, indentOf(lines[parent.first]) - place);
    // What stood below it with the same parent belongs to it now.
    const next = lines.findIndex((line, i) => i > item.last && line.trim());
    if (next < 0 || next > parent.last) return;
    move(next, parent.last, Math.max(contentOf(lines[item.first]) - indentOf(lines[next]), 0));
    begin(next);
  };
  const shift = (item: Item, by: number) => {
    if (!by) return;
    move(item.first, item.last, by);
    gone.add(item.first);
    if (item.parent || !isBack) begin(item.first);
  };

  for (let at = first; at <= last; at++) {
    const item = items.get(at);
    const line = lines[at] ?? "";
    if (item) {
      if (isBack) goOut(item);
      else goIn(item);
      if (gone.has(at)) at = item.last;
    } else if (isBack) {
      lines[at] = moved(line, -Math.min(LEVEL, indentOf(line) - (code.get(at) ?? 0)));
    } else if (code.has(at)) lines[at] = `\t${line}`;
  }
  if (!isNumberMoved) return lines.join("\n");

  // Readers take the first number of a list, and count on from there, whatever its other items say. What agreed with that
  // is counted anew, to agree again. Other numbers tell what no reader counts, such as who is who in a class, or are all
  // 1, and stay.
  const now = [...outlineOf(lines).items.values()];
  const isOfOnes = (list: List) =>
    now.filter(item => item.list === list && written[item.first] === "1" && !gone.has(item.first))
      .length > 1;
  for (const { first: at, last: end, above, list, number } of now) {
    const old = written[at] ?? "";
    if (number === undefined) continue;
    count(at, old);
    const before = contentOf(lines[at]);
    const isCounted = above?.list !== list || items.get(at)?.number === Number(old);
    // What has moved goes on from the one above, whose number may be its own.
    const last =
      gone.has(at) && above?.list === list ? NUMBER.exec(lines[above.first] ?? "") : null;
    const fitting = gone.has(at) && isOfOnes(list) ? 1 : last ? Number(last[0]) + 1 : number;
    if (isCounted && fitting !== Number(old)) count(at, fitting);
    move(at + 1, end, Math.max(contentOf(lines[at]) - before, 0));
  }
  return lines.join("\n");
}

/** Does so with the lines in which something is selected, or the caret stands, as one step of undo. */
export function indentLines(field: HTMLTextAreaElement, isBack: boolean): void {
  const { value, selectionStart, selectionEnd } = field;
  const isRange = selectionStart < selectionEnd;
  const sections = sectionsOf(value, 1);
  const from = sections.findLast(({ start }) => start <= selectionStart)?.start ?? 0;
  const to = sections.find(({ start }) => start > selectionEnd)?.start ?? value.length;
  const text = value.slice(from, to);
  const placeOf = (place: number) => {
    const before = text.slice(0, place - from).split("\n");
    return { line: before.length - 1, column: before.at(-1)?.length ?? 0 };
  };
  const [first, last] = [placeOf(selectionStart), placeOf(selectionEnd)];
  // Where it ends before the first sign of a line, that one is not meant.
  const lastLine = last.line - Number(isRange && last.column === 0);
  const changed = indented(text, first.line, lastLine, isBack);
  if (changed === text) return;

  const [lines, linesNow] = [text.split("\n"), changed.split("\n")];
  /** It stays with the words behind it, but what is selected from the start of a line with that. */
  const placeNow = ({ line, column }: typeof first) => {
    const start = [...linesNow.slice(0, line), ""].join("\n").length;
    const longer = (linesNow[line]?.length ?? 0) - (lines[line]?.length ?? 0);
    return from + start + (isRange && column === 0 ? 0 : Math.max(column + longer, 0));
  };
  const change = changeBetween(text, changed);
  const selected = [placeNow(first), placeNow(last)] as const;
  historyOf(field).replace(change.text, from + change.start, from + change.end, selected);
}
