/**
 * Whatever is done to a document, the saved file has to show other readers what the page shows. They compute fields
 * anew, take what a content control shows from where it is bound, and tell notes by their order.
 */
import { joinBackward } from "prosemirror-commands";
import { history, redo, undo } from "prosemirror-history";
import type { Node, Slice } from "prosemirror-model";
import { type Command, EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import { readZip } from "../../../../main/common/archive/zip.ts";
import {
  edge,
  field,
  instruction,
  p,
  say,
  smallDocx,
  tbl,
  tc,
  tr,
  val,
  w,
  within,
} from "../../../../main/docx/testing.ts";
import { parseXml, type XmlElement } from "../../../../main/docx/xml/nodes.ts";
import { deleteSelected } from "../editing/deleting.ts";
import { keysFor, selectAll, splitParagraph } from "../editing/keys.ts";
import { putSlice, sliceOf } from "../editing/slices.ts";
import { takeRows } from "../editing/whole-rows.ts";
import { nodes } from "../model/schema.ts";
import { readSource, type Source } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { bytesOfDocument } from "./index.ts";

/**
 * Each seed starts anew from the opened document and makes its edits one upon another, with a save
 * and a comparison after each.
 */
const SEEDS = Number(process.env.TAVRI_SEEDS ?? 12);
/**
 * A failure names its seed; that number here and 1 for TAVRI_SEEDS play the same edits again.
 */
const FIRST_SEED = Number(process.env.TAVRI_FIRST_SEED ?? 1);
const EDITS = 25;

const control = (properties: string, ...content: string[]) =>
  w("sdt", "", within("sdtPr")(properties), w("sdtContent", "", ...content));
/**
 * Both bound controls of the body point at this one place, though one shows Lan and the other Mai.
 * A control whose text has been changed must lose its binding, which othersLines checks.
 */
const bound = '<w:dataBinding w:xpath="/ten" w:storeItemID="{1}"/>';
const note = (kind: string, id: number) => within("r")(w(`${kind}Reference`, `id="${id}"`));
const commented = (id: number, text: string) =>
  w("commentRangeStart", `id="${id}"`) +
  say(text) +
  w("commentRangeEnd", `id="${id}"`) +
  note("comment", id);
/**
 * The place in the list becomes the number. The empty first text makes a separator with number 0,
 * so the real footnotes run from 1 to 4, while the comments start at 0.
 */
const part = (kind: string, ...texts: string[]) =>
  `<w:${kind}s xmlns:w="w">${texts.map((text, id) => w(kind, `id="${id}"${text ? "" : ' type="separator"'}`, p(say(text)))).join("")}</w:${kind}s>`;

const lines = w("tblPr", "", w("tblBorders", "", val("insideH", "single")));
const mergedCell = (text: string, merge: string) =>
  tc(within("tcPr")(w("vMerge", `val="${merge}"`)), p(text && say(text)));

/**
 * The TOC field begins in one paragraph and ends in the next, so an edit can cut it in two.
 * Footnotes 1, 2 and 3 are referred to in reading order, and the fourth has no reference.
 */
const body = [
  p(say("Hà Nội, ngày "), field("DATE", say("5/9"))),
  p(field("PAGE", say("7")), field("SEQ", say("1")), say(" trang")),
  p(say("một"), note("footnote", 1), say(" hai"), note("footnote", 2)),
  control(bound, p(say("Lan"))),
  p(say("ghi "), commented(0, "chú"), say(" và "), commented(1, "nhận")),
  p(control(bound, say("Mai")), say(" "), control(w("showingPlcHdr"), say("Nhập tên"))),
  p(edge("begin"), instruction("TOC"), edge("separate"), say("Mục lục")),
  p(say("Bài 1"), edge("end")),
  tbl(
    lines,
    tr(tc(p(say("ô"), note("footnote", 3))), tc(p(w("fldSimple", 'instr="DATE"', say("6/9"))))),
  ),
  tbl(
    lines,
    tr(mergedCell("gộp", "restart"), tc(p(say("8")))),
    tr(mergedCell("", "continue"), tc(p(say("9")))),
  ),
  p(w("bookmarkStart", 'id="5" name="a"'), say("cuối"), w("bookmarkEnd", 'id="5"')),
].join("");

/**
 * Read once and shared by all seeds, since edits make new documents and leave this one as it is.
 */
const opened = smallDocx(
  body,
  {
    "word/footnotes.xml": part("footnote", "", "chú một", "chú hai", "chú ba", "chú không dùng"),
    "word/comments.xml": part("comment", "hay", "sai"),
    "[Content_Types].xml": "<Types/>",
  },
  ["notes", "footnotes", "footnotes.xml"],
  ["comments", "comments", "comments.xml"],
).then(bytes => readSource(bytes));

/** The lines of the page, with what its notes and comments say. */
function shownLines(doc: Node, source: Source): string[] {
  const lines: string[] = [];
  const pieceOf = ({ type, attrs, text }: Node) => {
    if (type !== nodes.object) return text ?? attrs.text ?? "";
    const [, kind, id] = /^<w:(\w+)Reference w:id="(\d+)"/.exec(attrs.xml) ?? [];
    const all = kind === "comment" ? source.comments : source.footnotes;
    return `[${all.find(one => one.id === id)?.text}]`;
  };
  doc.descendants((node, _, parent, index) => {
    if (!node.isTextblock) return true;
    const line = node.children.map(pieceOf).join("");
    const closesCell =
      parent?.type === nodes.cell &&
      index + 1 === parent.childCount &&
      parent.maybeChild(index - 1)?.type === nodes.table;
    // A cell that ends with a table needs an empty paragraph behind it, which says nothing.
    if (line || !closesCell) lines.push(line);
    return false;
  });
  return lines;
}

/**
 * These are also the results that the body holds, so an untouched field agrees on both sides. A
 * date changed on the page to 5gõ has to be saved as text, or 5/9 would still come out here.
 */
const computed: Readonly<Record<string, string>> = { DATE: "5/9", PAGE: "7", SEQ: "1" };

/** The lines of a saved file as another program has them. */
async function othersLines(bytes: Uint8Array): Promise<string[]> {
  const files = await readZip(bytes);
  const root = (name: string) => parseXml(new TextDecoder().decode(files.get(`word/${name}.xml`)));
  const textOf = (element: XmlElement): string =>
    element.children.map(child => (typeof child === "string" ? child : textOf(child))).join("");
  // An entry goes when its reference is met, so whatever is left at the end has no place in the
  // text.
  const comments = new Map(
    root("comments").children.map(one => [
      (one as XmlElement).attributes["w:id"],
      textOf(one as XmlElement),
    ]),
  );
  // Separators have a type and drop out. The rest wait in the order of their numbers, and each
  // reference takes the next one whatever number it names itself, so a save has to number notes as
  // their references follow each other.
  const notes = (root("footnotes").children as XmlElement[])
    .filter(one => !one.attributes["w:type"])
    .toSorted((a, b) => Number(a.attributes["w:id"]) - Number(b.attributes["w:id"]))
    .map(textOf);
  const lines: string[] = [];
  // The open fields, the innermost last. Text counts only while all of them are showing, so what
  // lies in a hidden outer field stays hidden too.
  const fields: { code: string; isShown: boolean }[] = [];
  const ids = new Set<string>();
  const add = (text: string) => {
    if (fields.every(({ isShown }) => isShown)) lines.push((lines.pop() ?? "") + text);
  };
  const visit = (element: XmlElement) => {
    const { name, attributes, children } = element;
    const inside = () => {
      for (const child of children) if (typeof child !== "string") visit(child);
    };
    // An edge is known by its name and number, as in "w:commentRangeStart 0". The start, the end
    // and the reference of one comment may thus share a number, but none of them may come twice.
    const own = /Start$|End$|Reference$/.test(name) && `${name} ${attributes["w:id"]}`;
    if (own && ids.has(own)) throw new Error(`${own} twice`);
    if (own) ids.add(own);
    if (name === "w:p") {
      // A paragraph that begins in the hidden part of a field opens no line; text behind the end
      // of that field joins the line before.
      if (fields.every(({ isShown }) => isShown)) lines.push("");
      inside();
    } else if (name === "w:t") add(textOf(element));
    else if (name === "w:instrText")
      Object.assign(fields.at(-1) ?? {}, { code: textOf(element).trim() });
    else if (name === "w:fldChar") {
      const type = attributes["w:fldCharType"];
      const last = fields.at(-1);
      if (type === "begin") fields.push({ code: "", isShown: false });
      else if (!last) throw new Error(`a field's ${type} without its beginning`);
      else if (type === "separate") last.isShown = last.code === "TOC";
      else {
        // The field leaves the stack before its value is added, or its own hidden state would
        // swallow the value. For DATE the stored result was skipped and the computed one goes in;
        // TOC has shown its result already and adds nothing.
        fields.pop();
        add(computed[last.code] ?? "");
      }
    } else if (name === "w:tc") {
      inside();
      // The empty paragraph behind a table that ends a cell is no line here either, to match
      // shownLines.
      if ((children.at(-2) as XmlElement)?.name === "w:tbl" && lines.at(-1) === "") lines.pop();
    } else if (name === "w:fldSimple") add("6/9");
    else if (name === "w:footnoteReference") add(`[${notes.shift()}]`);
    else if (name === "w:commentReference") {
      add(`[${comments.get(attributes["w:id"])}]`);
      comments.delete(attributes["w:id"]);
    } else if (name === "w:sdt") {
      const [properties, content] = children as XmlElement[];
      const isBound = properties?.children.some(
        one => (one as XmlElement).name === "w:dataBinding",
      );
      if (isBound) expect(["Lan", "Mai"]).toContain(textOf(content as XmlElement));
      if (properties?.children.some(one => (one as XmlElement).name === "w:showingPlcHdr"))
        expect(textOf(content as XmlElement)).toBe("Nhập tên");
      inside();
    } else inside();
  };
  visit(root("document"));
  if (fields.length > 0) throw new Error("a field without its end");
  if (comments.size > 0) throw new Error("a comment without its place");
  return lines;
}

/** Numbers from 0 to 1 that are the same at every run. */
function randomOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by 0 makes the number unsigned and the division keeps it below 1, so its product
    // with a length, rounded down, is a valid index.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

test("what the page shows after random edits is what other programs read in the saved file", async () => {
  const { doc, source } = await opened;
  const looks = new Looks(source);
  // Both readings must agree before any edit, or a later difference would say nothing about the
  // edits.
  expect(await othersLines(source.bytes)).toEqual(shownLines(doc, source));
  for (let seed = FIRST_SEED; seed < FIRST_SEED + SEEDS; seed++) {
    const random = randomOf(seed);
    const done: string[] = [];
    let state = EditorState.create({
      doc,
      plugins: [history({ newGroupDelay: 0 }), ...keysFor(looks)],
    });
    let clip: Slice | undefined;
    const place = () => state.doc.resolve(Math.floor(random() * (state.doc.content.size + 1)));
    const apply = (next: Transaction) => {
      state = state.apply(next);
    };
    const run = (command: Command) => command(state, apply);
    const edit = (change: (next: Transaction) => unknown) => {
      const { tr: next } = state;
      change(next);
      apply(next);
    };
    const copy = () => {
      if (!state.selection.empty) clip = sliceOf(state.selection, source);
    };
    const edits: Record<string, () => unknown> = {
      type: () => edit(next => deleteSelected(next).insertText("gõ")),
      delete: () => edit(next => deleteSelected(next)),
      copy,
      cut() {
        // The copy comes first because the selection is empty once its content is gone.
        // deleteSelected steps in only when takeRows returns nothing.
        copy();
        edit(next => takeRows(next, looks) ?? deleteSelected(next));
      },
      paste: () => clip && edit(next => putSlice(next, clip as Slice, source)),
      split: () => edit(next => splitParagraph(next, looks)),
      join() {
        // joinBackward needs a cursor at the start of a textblock, so the cursor moves there
        // first; run then reads the state that edit has left.
        const { $from } = state.selection;
        if ($from.parent.isTextblock)
          edit(next => next.setSelection(TextSelection.create(next.doc, $from.start())));
        run(joinBackward);
      },
      undo: () => run(undo),
      redo: () => run(redo),
    };
    const names = Object.keys(edits);
    for (let count = 0; count < EDITS; count++) {
      const $anchor = place();
      const $head = random() < 0.4 ? $anchor : place();
      // A random place may lie between blocks, where no text can be selected;
      // TextSelection.between looks for a valid selection near it.
      if (random() < 0.03) run(selectAll);
      else edit(next => next.setSelection(TextSelection.between($anchor, $head)));
      const name = names[Math.floor(random() * names.length)] as string;
      done.push(`${name} ${state.selection.from}-${state.selection.to}`);
      edits[name]?.();
      state.doc.check();
      // What othersLines throws becomes a string, which equals no list of lines, so the failure
      // still comes with the seed and the edits that led to it.
      const lines = await othersLines(await bytesOfDocument(state.doc, source)).catch(String);
      expect(lines, `seed ${seed}: ${done.join(", ")}`).toEqual(shownLines(state.doc, source));
    }
  }
});
