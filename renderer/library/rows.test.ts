/*
 * Pins the size labels around the unit borders, with their rounding and decimal comma.
 */
import { expect, it } from "vitest";
import { librarySizeLabel } from "./rows.ts";

it.each([
  [1023, "1023 B"],
  [1536, "2 KB"],
  [1024 * 1024, "1,0 MB"],
  [5.25 * 1024 * 1024, "5,3 MB"],
])("writes %d bytes as %s", (size, label) => expect(librarySizeLabel(size)).toBe(label));
