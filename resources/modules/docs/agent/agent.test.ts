// @vitest-environment jsdom
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import { docx } from "../../../../main/docs-main/extract/told/docx.ts";
import { sorts } from "../../../../main/docs-main/extract/told/sorts.ts";
import {
  drawing,
  p,
  say,
  smallDocx,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
} from "../../../../main/docx/testing.ts";
import type { Editor } from "../editing/editor.ts";
import { rPrOf } from "../model/schema.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { blocksOf, describer } from "./blocks.ts";
import { documentAgent } from "./index.ts";
import { Memory } from "./memory.ts";

// Runs before the imports, so that modules which ask for the language while they load find an
// answer.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * Blocks and describer must come from the same `doc`: list labels are found by the identity of a
 * node's attributes, and a second reading of the file would make other objects.
 */
async function opened(file: Uint8Array) {
  const { doc, source } = await readSource(file);
  return { blocks: blocksOf(doc), describe: describer(doc, new Looks(source), new Map()) };
}

test.each(Object.entries(docx))("an open document: %s", async (sort, make) => {
  const { blocks, describe } = await opened(await make());
  // `flatMap` also hands over the index of each block, and `describe` takes it as the number in
  // brackets.
  const text = blocks.flatMap(describe).join("\n");
  // Here a label must not look like text that can be replaced.
  expect(text.replace(/\(list (.*?)\)/g, "$1")).toContain(sorts[sort as keyof typeof sorts]);
});

// The 100 sentences make 1300 letters, and they must come back uncut. The paragraphs of the box
// are joined by ¶ behind the paragraph that holds it.
test("all that a text box says is told", async () => {
  const long = "Câu hỏi dài. ".repeat(100);
  const { blocks, describe } = await opened(
    await smallDocx(p(say("Đề"), drawing(textBox(p(say(long)), p(say("Hết")))))),
  );
  expect(blocks.flatMap(describe)).toEqual([`[0] Đề⟦text box: ${long} ¶ Hết⟧`]);
});

// The merged cell covers columns 0 and 1, so an empty place is told behind "Cộng" and "9" is
// counted as column 2, which is also where `set_cells` looks for it.
test("what stands behind a merged cell keeps its column", async () => {
  const merged = tc(w("tcPr", "", val("gridSpan", 2)), p(say("Cộng")));
  const { blocks, describe } = await opened(await smallDocx(tbl(tr(merged, tc(p(say("9")))))));
  expect(blocks.flatMap(describe)).toEqual(["[0] (table)", "  row 0: | Cộng |  | 9 |"]);
});

// With some 1000 letters in each row, the first reading ends after rows 0 to 46. Row 47 is
// therefore both the number of rows read and the place to read on from.
test("a long table is read on by rows, and replaced only when all of it was read", async () => {
  const row = (i: number) => tr(tc(p(say(`${i} ${"x".repeat(1000)}`))));
  const { blocks, describe } = await opened(
    await smallDocx(tbl(...Array.from({ length: 60 }, (_, i) => row(i))) + p(say("Hết"))),
  );
  const [table] = blocks.map(({ node }) => node);
  if (!table) throw new Error("no table");
  const memory = new Memory();
  const { readOn } = memory.read(blocks, describe, 0, 0);
  expect(readOn).toBe("0, row 47");
  expect(() => memory.check(table, 0)).toThrow("47 of the 60 rows");
  // An edit that needs just the first 47 rows is allowed already, while one of the whole table has
  // to wait for the second reading.
  expect(() => memory.check(table, 0, 47)).not.toThrow();
  const rest = memory.read(blocks, describe, 0, 47);
  expect(rest.text).toMatch(/row 47: .*row 59: .*Hết/s);
  expect(rest.readOn).toBeUndefined();
  expect(() => memory.check(table, 0)).not.toThrow();
});

/** The agent of a document that it has read, with what it was told; the text between two letters is selected. */
async function agentOf(content: string, selected?: readonly [from: string, to: string]) {
  const { doc, source } = await readSource(await smallDocx(content));
  const places: Record<string, number> = {};
  // Keeps the place of the first text with these letters; the same letters further on do not move
  // it.
  doc.descendants(({ text = "" }, pos) => {
    places[text] ??= pos;
  });
  const [from = 0, to = 0] = selected?.map(text => places[text] ?? 0) ?? [];
  let state = EditorState.create({
    doc,
    ...(selected && { selection: TextSelection.create(doc, from, to) }),
  });
  // `view.state` and `doc` are getters, so that the tools and the tests see the document as the
  // last change left it, not as it was when the agent was made.
  const editor = {
    source,
    looks: new Looks(source),
    view: {
      get state() {
        return state;
      },
    },
    get doc() {
      return state.doc;
    },
    change(edit: (tr: Transaction) => unknown) {
      const { tr } = state;
      edit(tr);
      state = state.apply(tr);
    },
  };
  const { tools } = documentAgent(editor as unknown as Editor);
  const run = (tool: string, input: Record<string, unknown>) =>
    tools.find(({ name }) => name === tool)?.run(input);
  // The document is read from its start before a test edits it, because the tools refuse to
  // replace what has not been read.
  return { editor, run, told: await run("read_document", { first: 0, row: 0 }) };
}

/** What a tool makes of a document: a line for each paragraph, with the looks of its runs. */
async function changedBy(content: string, tool: string, input: Record<string, unknown>) {
  const { editor, run } = await agentOf(content);
  await run(tool, input);
  const lines: string[] = [];
  // Paragraphs within table cells get lines too, as the walk goes down through everything that is
  // not itself a text block.
  editor.doc.descendants(node => {
    if (!node.isTextblock) return;
    // What has no text, such as an equation, stands as "…". Raised or struck-out runs are put in
    // brackets, so "x[2]" is an x with a raised 2.
    const runs = node.children.map(({ text = "…", marks }) => {
      const look = /superscript|<w:strike\/>/.exec(rPrOf(marks))?.[0];
      return look ? `[${text}]` : text;
    });
    lines.push(runs.join(""));
  });
  return lines;
}

const two = say("2", val("vertAlign", "superscript"));

// In each case: name, content, the words to find as the model was told them, their replacement,
// and the line that results. In the last case only the found words turn into today's letters; "C¸c
// em" before them keeps its old ones.
test.each([
  [
    "a power beside other words",
    p(say("x"), two, say(" = 4")),
    "x² = 4",
    "Cho x² = 9",
    "Cho x[2] = 9",
  ],
  ["a new power", p(say("Tính x")), "x", "x²", "Tính x[2]"],
  ["a power that is a letter of its own", p(say("5 m²")), "m²", "cm²", "5 cm²"],
  [
    "an equation between other words",
    p(say("Tính "), "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>", say(" khi x"), two, say(" = 9")),
    "Tính ⟦equation: x⟧ khi x² = 9",
    "Tìm ⟦equation: x⟧ khi x² = 4",
    "Tìm … khi x[2] = 4",
  ],
  [
    "struck-out words",
    p(say("Thứ Hai", w("strike")), say(" thứ Ba")),
    "~~Thứ Hai~~ thứ Ba",
    "~~Thứ Hai~~ thứ Tư",
    "[Thứ Hai] thứ Tư",
  ],
  [
    "words of an old font beside those of today",
    p(say("C¸c em häc ", w("rFonts", 'ascii=".VnTime"')), say("lớp 6")),
    "học lớp 6",
    "học lớp 7",
    "C¸c em học lớp 7",
  ],
])("%s is written as it was told", async (_, content, find, replace, line) => {
  // Comparing the whole list also proves that no paragraph was added or lost.
  expect(await changedBy(content, "replace_text", { edits: [{ find, replace }] })).toEqual([line]);
});

/**
 * The `<` directly before a letter would open a tag if the html were parsed as it stands, so the
 * equation has to survive that as well.
 */
const told = "⟦equation: \\frac{1}{2}<x⟧";

// Block 0 is the table and block 1 the paragraph "b". The three tools thus write behind both, in
// place of the table, and into its only cell.
test.each([
  ["insert_content", { html: `<p>Tính ${told}.</p>`, at: "end" }],
  ["replace_blocks", { html: `<p>Tính ${told}.</p>`, first: 0, last: 0 }],
  ["set_cells", { block: 0, cells: [{ row: 0, column: 0, text: `Tính ${told}.` }] }],
])("%s writes an equation as it was told", async (tool, input) => {
  expect(await changedBy(tbl(tr(tc(p(say("a"))))) + p(say("b")), tool, input)).toContain("Tính ….");
});

// In the order of the document "Chi" lies between the two ends of the selection. It must not be
// told, since the selection counts as column 1 of both rows.
test("a selected column is told as that, with its place", async () => {
  const row = (...texts: string[]) => tr(...texts.map(text => tc(p(say(text)))));
  const { told } = await agentOf(tbl(row("An", "8"), row("Chi", "9")), ["8", "9"]);
  expect(told).toContain('rows 0 to 1, columns 1 to 1 of that table: "8\\n9"');
});
