import { expect, test, vi } from "vitest";
import { docx } from "../../../../main/docs-main/extract/told/docx.ts";
import { sorts } from "../../../../main/docs-main/extract/told/sorts.ts";
import { drawing, p, say, smallDocx, tbl, tc, textBox, tr } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { blocksOf, describer } from "./blocks.ts";
import { Memory } from "./memory.ts";

vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

async function opened(file: Uint8Array) {
  const { doc, source } = await readSource(file);
  return { blocks: blocksOf(doc), describe: describer(doc, new Looks(source), new Map()) };
}

test.each(Object.entries(docx))("an open document: %s", async (sort, make) => {
  const { blocks, describe } = await opened(await make());
  const text = blocks.flatMap(describe).join("\n");
  // Here a label must not look like text that can be replaced.
  expect(text.replace(/\(list (.*?)\)/g, "$1")).toContain(sorts[sort as keyof typeof sorts]);
});

test("all that a text box says is told", async () => {
  const long = "Câu hỏi dài. ".repeat(100);
  const { blocks, describe } = await opened(
    await smallDocx(p(say("Đề"), drawing(textBox(p(say(long)), p(say("Hết")))))),
  );
  expect(blocks.flatMap(describe)).toEqual([`[0] Đề⟦text box: ${long} ¶ Hết⟧`]);
});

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
  expect(() => memory.check(table, 0, 47)).not.toThrow();
  const rest = memory.read(blocks, describe, 0, 47);
  expect(rest.text).toMatch(/row 47: .*row 59: .*Hết/s);
  expect(rest.readOn).toBeUndefined();
  expect(() => memory.check(table, 0)).not.toThrow();
});
