/*
 * Checks small functions that turn loose input into fixed forms: chat history, agent error codes,
 * file paths and office words. None of them needs a platform or a window.
 */
import { expect, test } from "vitest";
import { baseName } from "../../common/base-name.ts";
import { officeKindOf } from "../tabs/office-kind.ts";
import { agentHistory, isAgentNotReady } from "./agent-messages.ts";

// Blank and system messages go before the last eight are counted: nine of the eleven remain, so
// "too old" falls out. Each result is shown as its first five characters and its length, so "1"
// reads "11" and the text of 20,001 shows its cut to 20,000.
test("a document's agent gets the texts of the last eight messages", () => {
  const part = (text: string) => ({ type: "text", text });
  const spoken = (n: number) => ({ role: "user", content: ` ${n} ` });
  expect(agentHistory("none")).toEqual([]);
  expect(
    agentHistory([
      { role: "user", content: "too old" },
      spoken(1),
      spoken(2),
      { role: "system", content: "left out" },
      spoken(3),
      spoken(4),
      { role: "assistant", content: [part("a"), part(""), { type: "image_url" }, part("b")] },
      { role: "user", content: "  " },
      { role: "user", content: "x".repeat(20_001) },
      spoken(5),
      spoken(6),
    ]).map(message => message.content.slice(0, 5) + message.content.length),
  ).toEqual(["11", "21", "31", "41", "a\nb3", "xxxxx20000", "51", "61"]);
});

// The code alone is not enough: the event has to be an error too.
test.each([
  ["error", "not_ready", true],
  ["error", "busy", true],
  ["error", "model_error", false],
  ["status", "no_agent", false],
])("%s %s: not ready is %s", (event, code, expected) => {
  expect(isAgentNotReady(event, code)).toBe(expected);
});

// Both kinds of slash separate, whichever comes last.
test.each([
  ["/a/b.txt", "b.txt"],
  ["C:\\a/b\\c.txt", "c.txt"],
  ["c.txt", "c.txt"],
  ["/a/", ""],
])("the base name of %s", (path, name) => expect(baseName(path)).toBe(name));

test.each([
  [" Excel ", "sheets"],
  ["word", "docs"],
  ["PPTX", "slides"],
  ["pdf", undefined],
  [null, undefined],
])("office word %s", (word, kind) => expect(officeKindOf(word)).toBe(kind));
