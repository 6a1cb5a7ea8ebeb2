/*
 * Builds small documents in memory, types or pastes into them through the plugins of the editor,
 * and compares what results in a compact notation. The first table gives lines such as
 * `text(Mai)|.`, which become XML, a parsed document and a selection, are edited, and are written
 * back by `lineOf` in the same notation without the bars. The second table puts a control around a
 * whole paragraph or cell and calls `freeChangedControls` before it compares.
 */
import { Node } from "prosemirror-model";
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { expect, test } from "vitest";
import {
  p,
  say,
  smallDocx,
  style,
  tbl,
  tc,
  tr,
  val,
  w,
  within,
} from "../../../../main/docx/testing.ts";
import { freeChangedControls } from "../model/controls.ts";
import { nodes, pathOf, rPrOf, schema, type Wrapper } from "../model/schema.ts";
import { readSource, type Source } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { keysFor } from "./keys.ts";
import { openSlice, putSlice } from "./slices.ts";
import { controlsFor } from "./writing-in-controls.ts";

/**
 * Wraps the XML of a run, for instance in a paragraph or a cell.
 */
type Around = (run: string) => string;
type Kind = (text: string, around?: Around) => string;
/**
 * `around` applies inside the content of the control, so with `p` the control encloses the
 * paragraph instead of standing in it.
 */
const control =
  (properties: string, look = ""): Kind =>
  (text, around = run => run) =>
    w("sdt", "", within("sdtPr")(properties), w("sdtContent", "", around(say(text, look))));
/**
 * The run refers to the character style by the id "Hint", which `read` has to define.
 */
const hint = (kind: string) => control(w("showingPlcHdr") + kind, val("rStyle", "Hint"));
/**
 * The keys are the names in the notation. `lineOf` takes the first entry whose XML begins with the
 * opening of a wrapper, so no two may open alike.
 */
const kinds: Readonly<Record<string, Kind>> = {
  text: control(w("text")),
  rich: control(""),
  date: control(w("date")),
  bound: control('<w:dataBinding w:xpath="/a"/>'),
  locked: control(val("lock", "contentLocked")),
  tick: control("<w14:checkbox/>"),
  hint: hint(w("text")),
  dateHint: hint(w("date")),
  // These two are no controls and ignore `around`.
  link: text => w("hyperlink", 'anchor="a"', say(text)),
  inserted: text => w("ins", 'id="1"', say(text)),
};
const read = async (body: string) => {
  const styles = within("styles")(style("character", "Hint", val("name", "Placeholder Text")));
  const related = ["styles", "styles", "styles.xml"] as const;
  return readSource(await smallDocx(body, { "word/styles.xml": styles }, related));
};
/**
 * Without `to` this sets a caret.
 */
function select(doc: Node, source: Source, from: number, to = from): EditorState {
  const state = EditorState.create({ doc, plugins: keysFor(new Looks(source)) });
  return state.apply(state.tr.setSelection(TextSelection.create(doc, from, to)));
}

/** A line in which `kind(words)` stands for what holds words, and "~" before those that look like a hint. */
function lineOf(doc: Node): string {
  const pieces: { id?: number; kind?: string; words: string }[] = [];
  doc.descendants(({ text = "", marks }, pos) => {
    if (!text) return;
    const $pos = doc.resolve(pos);
    // From the outermost block inwards, then the marks on the text. Only the first wrapper found
    // counts, so a nested one does not show.
    const around = Array.from(
      { length: $pos.depth },
      (_, i) => $pos.node(i + 1).attrs.within ?? [],
    );
    const [wrapper]: readonly Wrapper[] = [...around.flat(), ...pathOf(marks)];
    const words = (rPrOf(marks).includes("Hint") ? "~" : "") + text;
    const last = pieces.at(-1);
    // Neighbours of one kind stay apart, as their ids differ. Text without a wrapper joins too,
    // since both ids are undefined.
    if (last && last.id === wrapper?.id) last.words += words;
    else {
      // No XML starts with "-", so text without a wrapper gets no kind and is written bare.
      const kind = Object.keys(kinds).find(name =>
        kinds[name]?.("").startsWith(wrapper?.open ?? "-"),
      );
      pieces.push({ id: wrapper?.id, kind, words });
    }
  });
  return pieces.map(({ kind, words }) => (kind ? `${kind}(${words})` : words)).join("");
}

/** What the browser makes of each key; "<" is Backspace. */
function type(before: EditorState, keys: string): EditorState {
  let state = before;
  const dispatch = (tr: Transaction) => {
    state = state.apply(tr);
  };
  // Made anew for each call, because a view holds the state of the moment and a handler may have
  // dispatched since.
  const view = () => ({ state, dispatch, editable: true }) as unknown as EditorView;
  for (const key of keys) {
    if (key === "<") {
      // Deletes directly, without asking the plugins about the key.
      const { from, to, empty } = state.selection;
      dispatch(state.tr.delete(empty ? from - 1 : from, to));
      continue;
    }
    // A handler may move or change the selection here, so it is read only afterwards.
    for (const { props } of state.plugins)
      props.handleKeyPress?.call({} as never, view(), { key } as KeyboardEvent);
    const { from, to } = state.selection;
    const write = () => state.tr.insertText(key, from, to);
    // The first plugin that handles the text ends the search; plain insertion follows only if none
    // does.
    const isWritten = state.plugins.some(({ props }) =>
      props.handleTextInput?.call({} as never, view(), from, to, key, write),
    );
    if (!isWritten) dispatch(write());
  }
  return state;
}

function paste(state: EditorState, words: string, source: Source): EditorState {
  const slice = openSlice([nodes.paragraph.create(null, schema.text(words))]);
  return state.apply(putSlice(state.tr, slice, source, controlsFor(state)));
}

// biome-ignore format: a table
test.each([
  ["at the end of a control", "Cô text(Mai)|.", "An", "Cô text(MaiAn)."],
  ["between two", "text(a)|rich(b)", "x", "text(ax)rich(b)"],
  ["over all of one", "text(a)|rich(b)|", "xy", "text(a)rich(xy)"],
  ["over a hint", "Em là |hint(Bấm)|.", "Hoa", "Em là text(Hoa)."],
  ["over a hint that is taken back first", "|hint(Bấm)|", "<Hoa", "text(Hoa)"],
  ["over a hint, and corrected", "Em là |hint(Bấm)|", "d<đi", "Em là text(đi)"],
  ["over a hint and more", "|hint(Bấm) và| c", "x", "x c"],
  ["into a hint", "hint(Bấ|m)", "x", "text(Bấxm)"],
  ["behind a hint", "hint(Bấm)|", "x", "hint(~Bấm)x"],
  ["over the hint of a date", "|dateHint(Bấm)|", "5/9", "date(5/9)"],
  ["behind a date of the file", "date(5/9)|", "xy", "date(5/9)xy"],
  ["over its end", "date(5/|9)|", "10", "date(5/10)"],
  ["over all of it", "date(|5/9)|", "6/10", "date(6/10)"],
  ["behind a tick", "tick(x)|", "Nam", "tick(x)Nam"],
  ["over a tick", "a |tick(x)|", "b", "a b"],
  ["behind a title of the file", "bound(Kế hoạch)|", " 2", "bound(Kế hoạch) 2"],
  ["behind locked words", "locked(Tên:)|", "An", "locked(Tên:)An"],
  ["in the place of a sign behind a control", "text(Mai).|", "<!", "text(Mai)!"],
  ["behind a link", "link(a)|", "xy", "link(a)xy"],
  ["over the last of a tracked insertion", "inserted(a|b|)", "xy", "inserted(a)xy"],
  ["behind a tracked insertion", "inserted(a)|", "xy", "inserted(a)xy"],
])("what is typed or pasted %s", async (_, before, keys, after) => {
  // Text starts at position 2, and each earlier bar shifts an index by one: `text(a)|rich(b)|`
  // becomes `a|b|`, with bars at 1 and 3, which gives positions 3 and 4.
  const places = [...before.replace(/\w+\(|\)/g, "").matchAll(/\|/g)].map(({ index }, i) => index - i + 2);
  // `Cô text(Mai).` splits into `Cô `, `text(Mai)` and `.`; a piece without a kind becomes a plain
  // run.
  const pieces = before.replaceAll("|", "").match(/\w+\(.*?\)|.+?(?=\w+\(|$)/g) ?? [];
  const xml = pieces.map(piece => {
    const [, kind = "", words = ""] = /^(\w+)\((.*)\)$/.exec(piece) ?? [];
    return kinds[kind]?.(words) ?? say(piece);
  });
  const { doc, source } = await read(p(...xml));
  const state = select(doc, source, places[0] ?? 0, places.at(-1));
  const typed = type(state, keys).doc;
  expect(lineOf(typed)).toBe(after);
  // The others in a room get it as text.
  expect(Node.fromJSON(schema, JSON.parse(JSON.stringify(typed))).eq(typed)).toBe(true);
  // Pasting must give the same as typing. Keys up to the last Backspace are still typed: of
  // `d<đi`, `d<` is typed and `đi` pasted. Keys must not end in "<", as the slice by a length of
  // zero would then drop all of them.
  const words = keys.slice(keys.lastIndexOf("<") + 1);
  const pasted = paste(type(state, keys.slice(0, -words.length)), words, source);
  expect(lineOf(pasted.doc)).toBe(after);
});

const inCell: Around = run => tc(p(run));
// biome-ignore format: a table
test.each<[what: string, kind: string, around: Around, edit: (state: EditorState, source: Source) => EditorState, after: string]>([
  ["typed behind the tick of a line", "tick", p, state => type(state, " b"), "tick(a) b"],
  ["typed behind the tick of a cell", "tick", inCell, state => type(state, " b"), "tick(a) b"],
  ["typed behind the hint of a line", "hint", p, state => type(state, " b"), "hint(~a) b"],
  ["typed behind the words of a line", "text", p, state => type(state, " b"), "text(a b)"],
  ["pasted over a line", "text", p, (state, source) => paste(type(state, "<"), "b", source), "text(b)"],
])("a control is around a whole line or cell, and something is %s", async (_, kind, around, edit, after) => {
  // The words are a single letter, which the search for the end below relies on.
  const control = kinds[kind]?.("a", around) ?? "";
  const { doc, source } = await read((around === p ? control : tbl(tr(control))) + p());
  let end = 0;
  // The last text wins, and one position further is behind its only letter.
  doc.descendants((node, pos) => {
    if (node.isText) end = pos + 1;
  });
  // A fresh transaction on the edited state, which `freeChangedControls` changes in place.
  const { tr: saved } = edit(select(doc, source, end), source);
  freeChangedControls(saved, source);
  expect(lineOf(saved.doc)).toBe(after);
});
