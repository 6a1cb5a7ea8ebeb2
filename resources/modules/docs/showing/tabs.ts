/** CSS knows no tab stops, so every tab is given the width that takes it to its own. */
import type { TabStop } from "../../../../main/docx/index.ts";
import { TWIPS_PER_PX } from "./css.ts";
import { type Box, lengthOf, ruler } from "./dom.ts";

/** What a paragraph held when its tabs were set. */
const settled = new WeakMap<Element, string>();
const stateOf = (paragraph: HTMLElement) => `${paragraph.offsetWidth} ${paragraph.outerHTML}`;

/** Sets the tabs in an element. Each moves those behind it, so all first ones are measured, then all second ones. */
export function setTabs(root: Element, paper: HTMLElement, usualTwips: number): void {
  const byParagraph = Map.groupBy(
    root.querySelectorAll<HTMLElement>(".tab-stop"),
    tab => tab.closest(".p") as HTMLElement,
  );
  const stale = [...byParagraph].filter(
    ([paragraph]) => paragraph && settled.get(paragraph) !== stateOf(paragraph),
  );
  for (const [, tabs] of stale) for (const tab of tabs) tab.style.width = "0";
  for (
    let round = 0, open = stale;
    open.length > 0;
    round++, open = open.filter(([, tabs]) => tabs.length > round)
  ) {
    const measure = ruler(paper);
    const widths = open.map(([paragraph, tabs]) =>
      widthOf(
        tabs[round] as HTMLElement,
        tabs[round + 1],
        paragraph,
        measure,
        usualTwips / TWIPS_PER_PX,
      ),
    );
    for (const [index, { width, leader }] of widths.entries()) {
      const tab = open[index]?.[1][round] as HTMLElement;
      tab.style.width = `${Math.max(0, Math.floor(width * 10) / 10)}px`;
      tab.dataset.leader = leader ?? "";
    }
  }
  for (const [paragraph] of stale) settled.set(paragraph, stateOf(paragraph));
}

function widthOf(
  tab: HTMLElement,
  next: HTMLElement | undefined,
  paragraph: HTMLElement,
  measure: (what: Element | Box) => Box,
  usual: number,
) {
  const box = measure(paragraph);
  const indent = lengthOf(paragraph, "margin-left");
  const [x, end] = [measure(tab).left - box.left + indent, box.right - box.left + indent];
  const written: TabStop[] = JSON.parse(paragraph.dataset.stops ?? "[]");
  const { align } = tab.dataset;
  const stops = align
    ? [{ at: align === "center" ? end / 2 : end, val: align, leader: undefined }]
    : [
        ...written.map(stop => ({ ...stop, at: stop.pos / TWIPS_PER_PX })),
        { at: indent + lengthOf(paragraph, "padding-left"), val: "left", leader: undefined },
      ];
  const [stop] = stops.filter(({ at }) => at > x + 0.5).sort((a, b) => a.at - b.at);
  const { at, val, leader } = stop ?? {
    at: (Math.floor((x + 0.5) / usual) + 1) * usual,
    val: "left",
    leader: undefined,
  };
  const text = val === "left" ? 0 : widthBetween(tab, next, paragraph, measure);
  const start = val === "center" ? Math.min(at - text / 2, end - text) : Math.min(at, end) - text;
  // Half a pixel is left, lest rounding sends the last word to a line of its own.
  return { width: start - x - (at >= end - 1 ? 0.5 : 0), leader };
}

function widthBetween(
  tab: Element,
  next: Element | undefined,
  paragraph: Element,
  measure: (box: Box) => Box,
): number {
  const range = new Range();
  range.setStartAfter(tab);
  if (next) range.setEndBefore(next);
  else range.setEnd(paragraph, paragraph.childNodes.length);
  const line = measure(tab.getBoundingClientRect());
  const ends = [...range.getClientRects()]
    .map(measure)
    .filter(({ top, bottom }) => top < line.bottom && bottom > line.top);
  return Math.max(line.right, ...ends.map(({ right }) => right)) - line.right;
}
