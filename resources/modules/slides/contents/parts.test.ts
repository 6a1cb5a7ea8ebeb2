// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { readWords } from "../../common/copied/read-html.ts";
import { linesOf } from "../../common/copied/words.ts";
import { onSlides, type Part, partsOf } from "./parts.ts";

// Runs before the imports, so that the global `tavri` is already there when the modules under test
// are loaded.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * A picture says nothing and gives no line. A table is wrapped in a list because `linesOf` takes
 * blocks.
 */
const told = (part: Part) =>
  part.kind === "text"
    ? linesOf(part.paragraphs)
    : part.kind === "table"
      ? linesOf([part.table])
      : [];

const list = (...items: string[]) => `<ol>${items.map(item => `<li>${item}</li>`).join("")}</ol>`;
const row = (...cells: string[]) => `<tr>${cells.join("")}</tr>`;
/**
 * One cell to a row, which says the row's index: `marks(3)` reads 0, 1, 2.
 */
const marks = (rows: number) =>
  `<table>${Array.from({ length: rows }, (_, i) => row(`<td>${i}</td>`)).join("")}</table>`;

// biome-ignore format: a table
test.each<[what: string, html: string, slides: string[]]>([
  ["what fits stays on one slide", `<p>a</p>${marks(2)}`, ["a/0/1"]],
  ["a list counts on from slide to slide", list("a", "b", "c", "d", "e"), ["1. a/2. b/3. c/4. d", "5. e"]],
  ["and after a table", `<ol><li>a${marks(1)}<li>b</ol>`, ["1. a/0/2. b"]],
  ["a table that a slide can hold stays whole", `<p>a</p><p>b</p>${marks(3)}<p>c</p>`, ["a/b", "0/1/2/c"]],
  ["a longer one is cut where no cell is merged", `<table>${row("<td>0")}${row("<td>1")}${row("<td>2")}${row("<td rowspan=2>3")}${row("<td>x")}${row("<td>4")}</table>`, ["0/1/2", "3/\tx/4"]],
])("%s", (_, html, slides) => {
  const parts = partsOf(readWords(html).blocks);
  // Lines of 10 in a room of 40 make four to a slide. Of the six rows in the last case four would
  // fit, but the cell "3" reaches over that edge, so the cut goes back to three.
  const cut = onSlides(parts, 40, 0, part => told(part).map(() => 10));
  expect(cut.map(slide => slide.flatMap(told).join("/"))).toEqual(slides);
});
