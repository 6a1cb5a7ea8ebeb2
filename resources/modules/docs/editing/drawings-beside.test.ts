/*
 * Checks what becomes of drawings beside the text when the words around them are deleted, replaced
 * or parted by Enter. Each row spells a paper in signs, which is built as a docx, read, edited in
 * one transaction and spelled again. Besides the signs, the mapping of the transaction must tell
 * whether the drawings stayed in place throughout.
 */
import type { Node } from "prosemirror-model";
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import { drawing, p, picture, say, smallDocx } from "../../../../main/docx/testing.ts";
import { nodes } from "../model/schema.ts";
import { readSource, type Source } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { cutSelected, deleteSelected } from "./deleting.ts";
import { isPassed } from "./drawings-beside.ts";
import { insertInline, pageBreakNode, setLink } from "./insert.ts";
import { splitParagraph } from "./keys.ts";
import { openSlice, putSlice, sliceOf } from "./slices.ts";

type Edit = (tr: Transaction, source: Source) => unknown;

/**
 * For ab[]o partedAt gives the end of the paragraph, and for o[]ab its start. For o[] nothing lies
 * behind the caret, so the place stays the caret's and the drawing remains above.
 */
const split: Edit = (tr, source) => splitParagraph(tr, new Looks(source));
const paste: Edit = (tr, source) =>
  putSlice(tr, openSlice([nodes.paragraph.create(null, tr.doc.type.schema.text("x"))]), source);
/**
 * The slice brings the drawing along, so the signs come out as they were and only the mapping
 * shows that it was replaced.
 */
const pasteItself: Edit = (tr, source) => putSlice(tr, sliceOf(tr.selection, source), source);

const signOf = (node: Node): string =>
  node.type === nodes.object ? (isPassed(node) ? "o" : "i") : (node.text ?? node.attrs.text);

/** "o" is a drawing beside the text, "i" one in its line; "[" and "]" stand around what is selected, "/" between paragraphs. */
// biome-ignore format: a table
test.each<[what: string, before: string, edit: Edit, after: string, stays?: boolean]>([
  ["words are deleted around them", "[abocod]", deleteSelected, "oo"],
  ["one in the line goes with its words", "a[bicod]", deleteSelected, "ao"],
  ["one between two paragraphs goes with both", "a[bo/c]d", deleteSelected, "ad", false],
  ["one that is cut with its words goes along", "[abo]", cutSelected, "", false],
  ["what is pasted over words leaves them", "[abo]", paste, "xo"],
  ["what brings one replaces it", "[abo]", pasteItself, "abo", false],
  ["a sign takes the place of the words", "[abo]", tr => insertInline(tr, pageBreakNode()), "\fo"],
  ["another text of a link, too", "[aob]", tr => setLink(tr, tr.selection, "#a", "xyz"), "xyzo"],
  ["at the end of its words, Enter leaves it with them", "ab[]o", split, "abo/"],
  ["at their start it goes with them", "o[]ab", split, "/oab"],
  ["between them it stays where it is", "a[]bo", split, "a/bo"],
  ["without words it stays above", "o[]", split, "o/"],
])("%s", async (_, before, edit, after, stays = true) => {
  const inlineOf = (sign: string) =>
    sign === "o" || sign === "i" ? drawing(picture(), sign === "o" ? "" : undefined) : say(sign);
  const body = before.replace(/[[\]]/g, "").split("/").map(line => p(...Array.from(line, inlineOf)));
  const { doc, source } = await readSource(await smallDocx(body.join("")));
  /** The place of a bracket: between two paragraphs lie two. */
  const placeOf = (bracket: string) =>
    before.slice(0, before.indexOf(bracket)).replace("[", "").replace("/", "//").length + 2;
  // For a[bo/c]d this selects 3 to 8: one letter before the first bracket, six places before the
  // second, and 2 for the openings of the outer node and of the paragraph.
  const selection = TextSelection.create(doc, placeOf("["), placeOf("]"));
  const { tr } = EditorState.create({ doc, selection });
  // Gathered before the edit, because the mapping leads on from the document as it was then.
  const drawings: number[] = [];
  doc.descendants((node, pos) => {
    if (node.isInline && signOf(node) === "o") drawings.push(pos);
  });
  // For [abocod] the selection is 2 to 8 with drawings at 4 and 6: deleteAround removes 7 to 8, 5
  // to 6 and 2 to 4, from the back so that the earlier places still hold.
  edit(tr, source);
  const paragraphs = tr.doc.firstChild?.children ?? [];
  expect(paragraphs.map(({ children }) => children.map(signOf).join("")).join("/")).toBe(after);
  // To the others in a room, one that is taken out and put back is another.
  expect(drawings.every(pos => !tr.mapping.mapResult(pos).deletedAfter)).toBe(stays);
});
