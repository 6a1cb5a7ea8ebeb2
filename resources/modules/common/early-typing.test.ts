// @vitest-environment jsdom
import { expect, test } from "vitest";
import { withPress } from "../../../ui/early-keys.ts";
import { beginTyping, takeEarlyTyping, typedIn } from "./early-typing.ts";

// Ctrl+V has to come last: the presses of one row stay in the module's `early` for the next, and a
// paste would hold back those too.
test.each([
  ["Ctrl+A", { key: "a", ctrlKey: true }, true],
  ["Shift+End", { key: "End", shiftKey: true }, true],
  ["Ctrl+V", { key: "v", ctrlKey: true }, false],
])(
  "whether a document that was left with %s still to come can close at once",
  async (_, press, isSo) => {
    const event = new KeyboardEvent("keydown", press);
    takeEarlyTyping();
    beginTyping();
    dispatchEvent(new CustomEvent("tavri:typed", { detail: withPress("", event) }));
    // typedIn settles in microtasks when nothing is awaited, so it beats the timer of 0 ms;
    // otherwise `false` wins.
    const isClosed = await Promise.race([
      typedIn().then(() => true),
      new Promise(resolve => setTimeout(resolve, 0, false)),
    ]);
    expect(isClosed).toBe(isSo);
  },
);
