import type { FileEntry, Language } from "./contract.ts";
import { element, icon } from "./dom.ts";

/** In pixels, as in the style sheet. */
const lineHeight = 36;
/** Lines drawn above and below those in sight. */
const margin = 8;

/** Draws the lines of a file list that are in sight: a folder may hold tens of thousands of files. */
export function fileLines(
  list: HTMLElement,
  language: Language,
  isSelected: (index: number) => boolean,
) {
  const dates = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" });
  const room = element("div", { className: "file-room", role: "presentation" });
  let entries: readonly FileEntry[] = [];

  function line(entry: FileEntry, index: number): HTMLElement {
    const { name, folder, modified, size } = entry;
    const row = element(
      "div",
      {
        className: "file-line",
        role: "option",
        id: `file-${index}`,
        title: name,
        "aria-setsize": entries.length,
        "aria-posinset": index + 1,
        "aria-selected": isSelected(index),
      },
      icon(folder ? "folder" : "file"),
      element("span", { className: "file-name" }, name),
      element("span", { className: "file-fact" }, modified ? dates.format(modified) : ""),
      element("span", { className: "file-fact" }, folder ? "" : sizeText(size, language)),
    );
    row.style.top = `${index * lineHeight}px`;
    return row;
  }

  function draw(): void {
    const first = Math.max(0, Math.floor(list.scrollTop / lineHeight) - margin);
    const last = first + Math.ceil(list.clientHeight / lineHeight) + 2 * margin;
    room.replaceChildren(
      ...entries.slice(first, last).map((entry, index) => line(entry, first + index)),
    );
  }
  list.addEventListener("scroll", draw);
  new ResizeObserver(draw).observe(list);

  return {
    /** Lines that go on a page up or down. */
    perPage: () => Math.max(1, Math.floor(list.clientHeight / lineHeight) - 1),
    show(shown: readonly FileEntry[], nothing: string): void {
      entries = shown;
      room.style.height = `${shown.length * lineHeight}px`;
      list.replaceChildren(shown.length ? room : element("p", { className: "file-none" }, nothing));
      list.scrollTop = 0;
      draw();
    },
    mark(): void {
      for (const row of room.children) {
        row.setAttribute("aria-selected", String(isSelected(indexOf(row))));
      }
    },
    reveal(index: number): void {
      const top = index * lineHeight;
      const below = top + lineHeight - list.clientHeight;
      if (list.scrollTop > top) list.scrollTop = top;
      else if (list.scrollTop < below) list.scrollTop = below;
      // The second press of a double click has to find the line of the first.
      else return;
      draw();
    },
    /** The number of the line at which something happened, or -1. */
    at: (event: Event) => indexOf((event.target as Element).closest(".file-line")),
  };
}

const indexOf = (row: Element | null) => (row ? Number(row.id.slice("file-".length)) : -1);

function sizeText(bytes: number, language: Language): string {
  const units = ["byte", "kilobyte", "megabyte", "gigabyte", "terabyte"];
  const power = bytes < 1000 ? 0 : Math.min(units.length - 1, Math.floor(Math.log10(bytes) / 3));
  const value = bytes / 1000 ** power;
  return new Intl.NumberFormat(language, {
    style: "unit",
    unit: units[power],
    unitDisplay: power ? "short" : "narrow",
    maximumFractionDigits: value < 10 && power ? 1 : 0,
  }).format(value);
}
