import { expect, test } from "vitest";
import { picturesInRtf } from "./rtf-pictures.ts";

const picture = "{\\pict\\pngblip 8950}";

test.each([
  ["bytes as they are", "\\bin3 }}}"],
  ["no number of bytes", "\\bin"],
  ["a number below none", "\\bin-9"],
  ["more bytes than there are", "\\bin999999", 0],
])("a text with %s is read to its end", (_, bytes, found = 1) => {
  expect(picturesInRtf(`{\\rtf1 ${bytes}${picture}}`)).toHaveLength(found);
});
