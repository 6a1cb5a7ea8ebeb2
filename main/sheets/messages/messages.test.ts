import { expect, test } from "vitest";
import { sheetsMessages } from "./index.ts";

const fixedIn = (texts: object) =>
  Object.entries(texts).map(([key, text]) => [
    key,
    ...(text.match(/\{\w+\}|\.xlsx|\.csv/g) ?? []).sort(),
  ]);

test("twenty languages hold the same texts, with their placeholders and file endings", () => {
  expect(Object.keys(sheetsMessages)).toHaveLength(20);
  for (const [language, texts] of Object.entries(sheetsMessages))
    expect(fixedIn(texts), language).toEqual(fixedIn(sheetsMessages.en));
});
