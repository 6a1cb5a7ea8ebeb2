/**
 * Copying and pasting. What was copied here comes back whole from the page's own memory; anything else comes as
 * words and plain looks, since the XML of another file means nothing in this one.
 */
import type { DOMSerializer, Fragment, Node, Slice } from "prosemirror-model";
import {
  type EditorState,
  NodeSelection,
  Plugin,
  type Selection,
  TextSelection,
  type Transaction,
} from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { isFileLink, isWebAddress, mayBeCopied } from "../../../../main/common/allowed-url.ts";
import { splitTabbed } from "../../../../main/common/delimited.ts";
import { mathmlToOmml } from "../../../../main/common/equations/read-mathml.ts";
import { tagsOf } from "../../../../main/common/look-tags.ts";
import { raisedText } from "../../../../main/common/told/raised.ts";
import { tryParseXml } from "../../../../main/common/xml/tree.ts";
import { heightOfRise } from "../../../../main/docx/text/rise.ts";
import { hasCells, onlyTable } from "../../common/copied/content.ts";
import { writeLetters } from "../../common/copied/letters.ts";
import { NOTES } from "../../common/copied/notes.ts";
import { readCopiedWords } from "../../common/copied/read.ts";
import { equationText } from "../../common/copied/words.ts";
import { clipboardNow, commonTexts, failed, filled, notices } from "../../common/index.ts";
import { pictureOfFile } from "../../common/office-picture.ts";
import { outsideField } from "../model/fields.ts";
import { changed } from "../model/properties.ts";
import { inlineOf, nodes, rPrOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import type { Looks } from "../showing/looks.ts";
import type { Objects } from "../showing/objects.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { cellAround, selectedRanges } from "./cells.ts";
import { writeLists } from "./copied-lists.ts";
import { writeNotes } from "./copied-notes.ts";
import { cutSelected } from "./deleting.ts";
import { pictureEntry, pictureUrl } from "./file-pictures.ts";
import { marksAt, marksForLetters } from "./format.ts";
import { blocksOfHtml } from "./html.ts";
import { pictureNode, replaceInline, roomAt, roomInText, tableNode } from "./insert.ts";
import { land } from "./landing.ts";
import { dispatchAsOne } from "./one-step.ts";
import { packed, type Unpacked, unpacked } from "./parcel.ts";
import { labelsIn, plainTextOf } from "./plain-text.ts";
import { withNewNumbers, withSharedNumbers } from "./shared-numbers.ts";
import { openSlice, putSlice, sliceOf } from "./slices.ts";
import { refusesWords } from "./typing-on-objects.ts";
import { takeRows } from "./whole-rows.ts";
import { controlsFor } from "./writing-in-controls.ts";

/** The browser lets a page write to the clipboard for so many milliseconds after a key. */
const LONGEST_WAIT = 4000;
/** In bytes. */
const MOST_PICTURES = 100 * 2 ** 20;
/** The attribute of the copied HTML that only this page reads. */
const PARCEL = "data-document";

export function clipboardFor(looks: Looks, elements: DOMSerializer, objects: Objects): Plugin {
  const { source } = looks;
  let copied: { token: string; slice: Slice } | undefined;
  /** Of the file. A copy cannot wait for them, so they are read before the first. */
  const pictures = new Map<string, string>();
  let loading: Promise<boolean> | undefined;
  let areLoaded = false;
  const load = () => {
    loading ??= loadPictures(source, pictures).then(() => (areLoaded = true));
    return loading;
  };
  // While many drawings are made there is no idle time, and a copy starts this itself.
  requestIdleCallback(load);
  /** What waited for drawings, to be put on the clipboard by the copy event that it asks for. */
  let waiting: Readonly<Record<string, string>> | undefined;

  function copy(view: EditorView, event: ClipboardEvent): boolean {
    const { selection } = view.state;
    const { clipboardData } = event;
    if (!clipboardData || (selection.empty && !waiting)) return true;
    event.preventDefault();
    const put = (data: Readonly<Record<string, string>>) => {
      for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text);
    };
    if (waiting) {
      put(waiting);
      return true;
    }
    const [token, slice] = [crypto.randomUUID(), sliceOf(selection, source)];
    copied = { token, slice };
    const pPr: string = selection.$from.parent.attrs.pPr ?? "";
    const holder = document.createElement("div");
    holder.dataset.copy = token;
    elements.serializeFragment(slice.content, {}, holder);
    const labels = labelsIn(selection, looks);
    writeLists(holder, slice, labels, looks);
    writeNotes(holder, view, source, elements);
    const text = plainTextOf(slice.content, labels, looks, pPr);
    const pack = () => holder.setAttribute(PARCEL, packed(slice, pPr, looks, pictures));
    const data = () => {
      // Drawings come into it while it waits for them.
      writeForOthers(holder, source);
      return { "text/html": holder.outerHTML, "text/plain": text };
    };
    pack();
    put(data());
    const image =
      selection instanceof NodeSelection &&
      (view.nodeDOM(selection.from) as Element).querySelector("img");
    // Other programs take a picture only as a picture.
    if (image)
      void tavri.images.copy(
        image.src,
        JSON.stringify({
          token,
          imageWidthPx: image.offsetWidth,
          imageHeightPx: image.offsetHeight,
        }),
      );
    else if (holder.querySelector(".frame")) void putDrawings(token, pack, data);
    if (event.type === "cut" && view.editable) {
      const { tr } = view.state;
      dispatchAsOne(view, (takeRows(tr, looks) ?? cutSelected(tr)).scrollIntoView());
    }
    return true;
  }

  /** Puts the copied text on the clipboard again once its pictures are read, and once they are drawn. */
  async function putDrawings(
    token: string,
    pack: () => void,
    data: () => typeof waiting,
  ): Promise<void> {
    const late = new Promise<"late">(resolve => setTimeout(resolve, LONGEST_WAIT, "late"));
    const inTime = async (work: Promise<unknown>) => (await Promise.race([work, late])) !== "late";
    /** Whether the clipboard now holds this, or something newer. */
    const putAgain = () => {
      if (copied?.token !== token) return true;
      waiting = data();
      const isPut = document.hasFocus() && document.execCommand("copy");
      waiting = undefined;
      return isPut;
    };
    // Before the event of the copy is over, its own data would still take the place of these.
    await new Promise(resolve => setTimeout(resolve));
    if (!areLoaded && (await inTime(load()))) {
      pack();
      putAgain();
    }
    if (!(await inTime(objects.settled())) || !putAgain()) notices.note(texts.stillDrawing);
  }

  async function take(view: EditorView, data: DataTransfer, asText: boolean): Promise<void> {
    const [html, text] = [asText ? "" : data.getData("text/html"), data.getData("text/plain")];
    const files = [...data.files].filter(({ type }) => type.startsWith("image/"));
    const { $from } = view.state.selection;
    const put = (slice: Slice) =>
      dispatchAsOne(view, putSlice(view.state.tr, slice, source, controlsFor(view.state)));
    const mayLead = linksFor(view.state, source);
    if (copied && html.includes(copied.token))
      return put(withNewNumbers(copied.slice, $from, looks));
    const parcel =
      html && new DOMParser().parseFromString(html, "text/html").querySelector(`[${PARCEL}]`);
    if (parcel) {
      const { slice, ...changes } = unpacked(parcel.getAttribute(PARCEL) ?? "", source, mayLead);
      put(withSharedNumbers(slice, $from, looks));
      return tellOf(changes);
    }
    const { doc, selection } = view.state;
    const set = marksForLetters(marksAt(view.state), selection.$from.parent.attrs, looks);
    const room = roomAt(doc, selection.from, source);
    const pPr = changed("w:pPr", selection.$from.parent.attrs.pPr ?? "", {
      "w:pageBreakBefore": null,
    });
    if (files.length > 0 && !text.trim() && !html.includes("data:image/")) {
      const pictures = files.map(async file =>
        pictureOfFile(new Uint8Array(await file.arrayBuffer()), file.type),
      );
      const landings = pictures.map(picture =>
        land(view, picture, (tr, read) =>
          replaceInline(tr, pictureNode(read, roomInText(tr, looks))),
        ),
      );
      await Promise.all(landings);
      return;
    }
    const linesOf = (text: string, pPr = "") =>
      text.split(/\r\n?|\n/).map(line => nodes.paragraph.create({ pPr }, inlineOf(line, set)));
    const lines = text ? linesOf(text, pPr) : [];
    const putBlocks = (tr: Transaction, blocks: readonly Node[]) =>
      blocks.length > 0
        ? putSlice(tr, openSlice(blocks), source, controlsFor(view.state, tr.selection))
        : tr;
    if (asText && cellAround($from)) {
      // The event of such a paste does not tell that cells were copied.
      const cells = clipboardNow().then(copiedRows, () => undefined);
      return land(view, cells, (tr, rows) => {
        const filling = rows?.map(row => row.map(cell => ({ blocks: linesOf(cell) })));
        return putBlocks(tr, filling ? [tableNode(filling, room.width, source)] : lines);
      });
    }
    if (!html) return dispatchAsOne(view, putBlocks(view.state.tr, lines));
    let lost = 0;
    const miss = (count: number) => {
      lost = count;
    };
    const around = {
      ...{ looks, room, pPr, rPr: rPrOf(set), miss, mayLead },
      inCell: cellAround($from) !== undefined,
      inLine: $from.parentOffset > 0,
    };
    const reading = blocksOfHtml(html, around, data.getData("text/rtf"));
    await land(view, reading, (tr, blocks) => putBlocks(tr, blocks.length > 0 ? blocks : lines));
    tellOf({ lost });
  }

  /** Puts what is dragged within the page elsewhere, as cutting or copying and pasting would. */
  function move(view: EditorView, dragged: Selection, target: number, isCut: boolean): void {
    if (selectedRanges(dragged).some(({ from, to }) => target > from && target < to)) return;
    const slice = sliceOf(dragged, source);
    const tr = view.state.tr.setSelection(dragged);
    if (isCut && !takeRows(tr, looks)) cutSelected(tr);
    caretAt(tr, tr.mapping.map(target));
    dispatchAsOne(view, putSlice(tr, withNewNumbers(slice, tr.selection.$from, looks), source));
    view.focus();
  }

  const taken = (view: EditorView, data: DataTransfer | null, asText = false) => {
    if (data)
      take(view, data, asText).catch(error => notices.problem(failed(commonTexts.notDone, error)));
    return true;
  };

  let isShiftHeld = false;
  const noteShift = (_: EditorView, { shiftKey, key }: KeyboardEvent) => {
    isShiftHeld = shiftKey && key !== "Insert";
  };
  return new Plugin({
    props: {
      clipboardSerializer: serializerForOthers(elements, source),
      clipboardTextSerializer: (slice, view) =>
        plainTextOf(
          slice.content,
          labelsIn(view.state.selection, looks),
          looks,
          view.state.selection.$from.parent.attrs.pPr,
        ),
      handleDOMEvents: { copy, cut: copy, keydown: noteShift, keyup: noteShift },
      handlePaste: (view, event) =>
        refusesWords(view) || taken(view, event.clipboardData, isShiftHeld),
      handleDrop(view, event, _, isCut) {
        const { pos } = view.posAtCoords({ left: event.clientX, top: event.clientY }) ?? {};
        if (pos === undefined) return true;
        const dragging: (typeof view.dragging & { node?: NodeSelection }) | null = view.dragging;
        if (dragging) {
          move(view, dragging.node ?? view.state.selection, pos, isCut);
          return true;
        }
        view.dispatch(caretAt(view.state.tr, pos));
        return taken(view, event.dataTransfer);
      },
    },
  });
}

/** Which links may be pasted. Who else is in a room does not have the files of this computer. */
function linksFor({ plugins }: EditorState, { context }: Source): (href: string) => boolean {
  const isShared = plugins.some(({ spec }) => spec.historyPreserveItems);
  const isKnown = (href: string) => context.rels.values().some(({ target }) => target === href);
  return href => mayBeCopied(href) && (!isShared || isWebAddress(href) || isKnown(href));
}

/** What stands in the cells that were copied, where these are all. */
function copiedRows(data: DataTransfer): readonly (readonly string[])[] | undefined {
  const table = onlyTable(readCopiedWords(data).blocks);
  return table && hasCells(table) ? splitTabbed(data.getData("text/plain")) : undefined;
}

/** Tells what has not come along, or not as it was. */
function tellOf({ lost, hasFields, hasObjects }: Omit<Unpacked, "slice">): void {
  const told = [
    lost > 0 && filled(commonTexts.notPasted, lost),
    hasFields && texts.fieldsPasted,
    hasObjects && texts.objectsPasted,
  ].filter(Boolean);
  if (told.length > 0) notices.note(told.join(" "));
}

/** For what is dragged to other programs. */
function serializerForOthers(elements: DOMSerializer, source: Source): DOMSerializer {
  const serializeFragment = (content: Fragment) => {
    const holder = document.createElement("div");
    elements.serializeFragment(content, {}, holder);
    writeForOthers(holder, source);
    return holder;
  };
  return Object.assign(Object.create(elements), { serializeFragment });
}

/** Other programs know no equations in a text, and do not see what only the page's style says. */
function writeForOthers(holder: Element, { context }: Source): void {
  // Nor are words that were deleted, and are only kept for who reviews them, part of the text.
  for (const gone of holder.querySelectorAll(".deleted")) gone.remove();
  // It lies below a merged one, and would move its row to the right.
  for (const cell of holder.querySelectorAll("td[hidden]")) cell.remove();
  for (const run of holder.querySelectorAll<HTMLElement>(".run")) tagLooks(run);
  for (const math of holder.querySelectorAll("math")) {
    const element = tryParseXml(new XMLSerializer().serializeToString(math));
    const omml = element && mathmlToOmml(element);
    const shown = document.createElement("span");
    shown.dataset.omml = omml;
    shown.textContent = omml ? equationText(omml, ...wordsBeside(math, holder)) : math.textContent;
    math.replaceWith(shown);
  }
  writeLetters(holder, context.oldFonts);
  for (const link of holder.querySelectorAll<HTMLElement>("a[data-href]")) {
    const { href = "" } = link.dataset;
    // The page itself would follow it.
    if (isFileLink(href)) link.setAttribute("href", href);
    link.removeAttribute("title");
  }
  for (const line of holder.querySelectorAll<HTMLElement>("div.p:not(:has(div, table, p))"))
    line.replaceWith(paragraphLike(line));
  for (const image of holder.querySelectorAll<HTMLElement>(".frame img")) sizePicture(image);
  for (const table of holder.querySelectorAll("table")) sizeColumns(table);
  colourLetters(holder);
  // Some programs read nothing of a style in which one of the page's own words stands.
  for (const element of holder.querySelectorAll<HTMLElement>("[style*='--']"))
    for (const name of [...element.style])
      if (name.startsWith("--")) element.style.removeProperty(name);
}

/** What stands before and behind an element in its line. Where only a part of that is copied, it is all there is. */
function wordsBeside(element: Element, copied: Element): [before: string, behind: string] {
  const [before, behind] = [new Range(), new Range()];
  const line = element.closest(".p") ?? copied;
  before.selectNodeContents(line);
  before.setEndBefore(element);
  behind.selectNodeContents(line);
  behind.setStartAfter(element);
  return [wordsIn(before), wordsIn(behind)];
}

/** Without the notes below it. 2 above a 10 must not read as 102. */
function wordsIn(range: Range): string {
  const words = range.cloneContents();
  words.querySelector(`[${NOTES}]`)?.remove();
  for (const small of words.querySelectorAll("sup, sub"))
    small.textContent = raisedText(
      small.textContent,
      small.matches("sup") ? "superscript" : "subscript",
    );
  return words.textContent ?? "";
}

/** There are programs that run the words of two blocks together where these are no paragraphs. */
function paragraphLike(line: HTMLElement): HTMLElement {
  const paragraph = document.createElement("p");
  for (const { name, value } of line.attributes) paragraph.setAttribute(name, value);
  const { style } = paragraph;
  if (!style.marginBlockStart) style.marginTop ||= "0";
  if (!style.marginBlockEnd) style.marginBottom ||= "0";
  paragraph.append(...line.childNodes);
  // Without a line break in it, an empty paragraph is none elsewhere.
  if (!paragraph.firstChild) paragraph.append(document.createElement("br"));
  return paragraph;
}

/** What the innermost style around an element, or its own, says of one of the page's own words. */
const saidAround = (element: Element | null, name: string) =>
  element?.closest<HTMLElement>(`[style*='${name}']`)?.style.getPropertyValue(name);

/** On a dark ground they are white without a word in the file. */
function colourLetters(holder: Element): void {
  for (const ground of holder.querySelectorAll<HTMLElement>("[style*='--automatic']")) {
    const colour = saidAround(ground, "--automatic") ?? "";
    const isOther = colour !== (saidAround(ground.parentElement, "--automatic") ?? "#000");
    if (isOther && !saidAround(ground, "--own-colour")) ground.style.color = colour;
  }
}

function tagLooks(run: HTMLElement): void {
  const { style } = run;
  const isDrawn = (name: string) => {
    const said = saidAround(run, name);
    return !!said && said !== "initial";
  };
  const { verticalAlign } = style;
  // Lines are aligned with a formula or a picture by moving that.
  const rise = run.querySelector("img, math, [data-omml]")
    ? 0
    : 2 * Number.parseFloat(verticalAlign);
  const height =
    ({ super: "superscript", sub: "subscript" } as const)[verticalAlign] ?? heightOfRise(rise);
  if (height) {
    // The tag makes them smaller by itself.
    const size = Number(/^([\d.]+)pt$/.exec(style.fontSize)?.[1]);
    style.fontSize = size ? `${size * 1.5}pt` : "";
    style.verticalAlign = "";
    style.lineHeight = "";
  }
  const look = { height, underline: isDrawn("--underline"), strike: isDrawn("--strike") };
  for (const tag of tagsOf(look).reverse()) {
    const tagged = document.createElement(tag);
    tagged.append(...run.childNodes);
    run.append(tagged);
  }
}

/** Shares of a frame, which other programs take for shares of the paper. */
function sizePicture(image: HTMLElement): void {
  const frame = image.closest<HTMLElement>(".frame");
  for (const side of ["width", "height"] as const) {
    const share = Number.parseFloat(image.style[side]) / 100;
    const size = Math.round(Number.parseFloat(frame?.style[side] ?? "") * share);
    if (!(size > 0)) continue;
    image.setAttribute(side, `${size}`);
    image.style[side] = "";
  }
}

/** There are programs that only read the widths of columns in pixels, and break the words of all others. */
function sizeColumns(table: HTMLTableElement): void {
  const { width } = table.style;
  if (!width.endsWith("px")) return;
  for (const column of table.querySelectorAll<HTMLTableColElement>(":scope > colgroup > col")) {
    const share = Number.parseFloat(column.style.width) / 100;
    if (share > 0) column.width = `${Math.round(Number.parseFloat(width) * share)}`;
  }
  table.width = `${Math.round(Number.parseFloat(width))}`;
}

/** Fills in the pictures of the text. Whoever pastes one that is missing is told of it. */
async function loadPictures(source: Source, pictures: Map<string, string>): Promise<void> {
  let size = 0;
  const all = [...source.context.rels.keys()].map(async id => {
    size += pictureEntry(source, id)?.size ?? 0;
    const url = size <= MOST_PICTURES && (await pictureUrl(source, id));
    if (url) pictures.set(id, url);
  });
  await Promise.allSettled(all);
}

function caretAt(tr: Transaction, pos: number): Transaction {
  const { from } = TextSelection.near(tr.doc.resolve(pos));
  return tr.setSelection(TextSelection.near(tr.doc.resolve(outsideField(tr.doc.resolve(from)))));
}
