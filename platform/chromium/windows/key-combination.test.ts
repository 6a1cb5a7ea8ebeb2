/*
 * Checks how accelerators are turned into the names of pressed keys, without and with the Mac
 * flag.
 */
import { expect, test } from "vitest";
import { combinationOf } from "./key-combination.ts";

// The second row is written with Alt first and still comes out with Meta first.
test.each([
  ["CmdOrCtrl+Shift+S", "Ctrl+Shift+s", "Meta+Shift+s"],
  ["Alt+Command+I", "Meta+Alt+i", "Meta+Alt+i"],
  ["CmdOrCtrl+=", "Ctrl+=", "Meta+="],
  ["CmdOrCtrl++", "Ctrl+=", "Meta+="],
  ["CmdOrCtrl+/", "Ctrl+/", "Meta+/"],
  ["F11", "f11", "f11"],
])("%s is pressed as %s, on a Mac as %s", (accelerator, usual, mac) => {
  expect([combinationOf(accelerator, false), combinationOf(accelerator, true)]).toEqual([
    usual,
    mac,
  ]);
});
