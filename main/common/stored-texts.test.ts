/*
 * At 32,000 characters a message stays whole, one more adds the mark; tool text ends at 16,000
 * without any.
 */
import { expect, test } from "vitest";
import { storedMessage, storedToolText } from "./stored-texts.ts";

test("long texts are cut, messages with a mark", () => {
  const longest = "a".repeat(32_000);
  expect(storedMessage(longest)).toBe(longest);
  expect(storedMessage(`${longest}b`)).toBe(`${longest}\n\n[truncated]`);
  expect(storedToolText(longest)).toHaveLength(16_000);
});
