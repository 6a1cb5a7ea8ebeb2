/*
 * Checks that the room for a picture at the caret is the width of the page's text less the indents
 * of the paragraph around it.
 */
import { EditorState } from "prosemirror-state";
import { expect, test } from "vitest";
import { p, pPr, say, smallDocx, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { roomAt, roomInText } from "./insert.ts";

test("a picture in an indented line ends at the margin", async () => {
  const indented = p(pPr(w("ind", 'left="700" right="300"')), say("x"));
  const { doc, source } = await readSource(await smallDocx(indented));
  const { tr } = EditorState.create({ doc });
  // A fresh state has its caret at 2 as well, and this width leaves indents out: 700 + 300 twips.
  const room = roomAt(doc, 2, source);
  expect(roomInText(tr, new Looks(source))).toEqual({ ...room, width: room.width - 1000 });
});
