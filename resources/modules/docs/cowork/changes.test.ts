import { expect, test } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { latestWithin } from "./changes.ts";

test.each([
  ["words half typed and mended", "hai|hai b|hai bâ|hai bân|hai bâ|hai ba|hai ba b|hai ba bố", 5],
  ["a paragraph that somebody has begun", "hai|hai ba|hai ba/|hai ba/b|hai ba/bố", 1],
])("a text goes on from the latest state that it knows, before %s", async (_, typed, place) => {
  const docOf = async (text: string) => {
    const paragraphs = text.split("/").map(line => p(say(line)));
    return (await readSource(await smallDocx(paragraphs.join("")))).doc;
  };
  const states = await Promise.all(typed.split("|").map(docOf));
  const found = latestWithin(await docOf("hai ba/năm"), states);
  expect(found).toBe(states[place]);
});
