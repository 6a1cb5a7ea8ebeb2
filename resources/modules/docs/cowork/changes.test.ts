import { expect, test } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { latestWithin } from "./changes.ts";

test("a text goes on from the latest state that it knows, among words half typed and mended", async () => {
  const docOf = async (text: string) => (await readSource(await smallDocx(p(say(text))))).doc;
  const typed = ["hai", "hai b", "hai bâ", "hai bân", "hai bâ", "hai ba", "hai ba b", "hai ba bố"];
  const states = await Promise.all(typed.map(docOf));
  const found = latestWithin(await docOf("hai ba năm"), states);
  expect(found?.textContent).toBe("hai ba");
});
