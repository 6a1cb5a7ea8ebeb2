/**
 * Copying and pasting. What was copied here comes back whole from the page's own memory; anything else comes as
 * words and plain looks, since the XML of another file means nothing in this one.
 */
import type { DOMSerializer, Slice } from "prosemirror-model";
import { NodeSelection, Plugin, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { base64Of, bytesOf } from "../../../../main/common/base64.ts";
import { commonTexts, failed, filled, notices } from "../../common/index.ts";
import { pictureOfFile } from "../../common/office-picture.ts";
import { changed } from "../model/properties.ts";
import { inlineOf, nodes, rPrOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import type { Looks } from "../showing/looks.ts";
import type { Objects } from "../showing/objects.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { deleteSelected } from "./deleting.ts";
import { marksAt } from "./format.ts";
import { blocksOfHtml } from "./html.ts";
import { insertInline, pictureNode, roomAt } from "./insert.ts";
import { type PictureUrls, packed, pictureIdsIn, unpacked } from "./parcel.ts";
import { plainTextOf } from "./plain-text.ts";
import { openSlice, putSlice, sliceOf } from "./slices.ts";

/** The attribute of the copied HTML that only this page reads. */
const PARCEL = "data-document";

export function clipboardFor(looks: Looks, elements: DOMSerializer, objects: Objects): Plugin {
  const { source } = looks;
  let copied: { token: string; slice: Slice } | undefined;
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
    const data = (pictures: PictureUrls) => {
      holder.setAttribute(PARCEL, packed(slice, pPr, looks, pictures));
      return { "text/html": holder.outerHTML, "text/plain": plainTextOf(slice.content) };
    };
    put(data(new Map()));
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
    else if (holder.querySelector(".frame"))
      void picturesOf(slice, source)
        .then(async pictures => {
          await objects.settled();
          if (copied?.token !== token) return;
          waiting = data(pictures);
          document.execCommand("copy");
        })
        .finally(() => {
          waiting = undefined;
        });
    if (event.type === "cut" && view.editable)
      view.dispatch(deleteSelected(view.state.tr).scrollIntoView());
    return true;
  }

  async function take(view: EditorView, data: DataTransfer, asText: boolean): Promise<void> {
    const [html, text] = [asText ? "" : data.getData("text/html"), data.getData("text/plain")];
    const files = [...data.files].filter(({ type }) => type.startsWith("image/"));
    const put = (slice: Slice) => view.dispatch(putSlice(view.state.tr, slice));
    if (copied && html.includes(copied.token)) return put(copied.slice);
    const parcel =
      html && new DOMParser().parseFromString(html, "text/html").querySelector(`[${PARCEL}]`);
    if (parcel) {
      const { slice, lost } = unpacked(parcel.getAttribute(PARCEL) ?? "", source);
      put(slice);
      return tellOf(lost);
    }
    const { doc, selection } = view.state;
    const set = marksAt(view.state);
    const room = roomAt(doc, selection.from, source);
    const pPr = changed("w:pPr", selection.$from.parent.attrs.pPr ?? "", {
      "w:pageBreakBefore": null,
    });
    if (files.length > 0 && !text.trim() && !html.includes("data:image/")) {
      for (const file of files) {
        const picture = await pictureOfFile(new Uint8Array(await file.arrayBuffer()), file.type);
        view.dispatch(insertInline(view.state.tr, pictureNode(picture, room)).scrollIntoView());
      }
      return;
    }
    let missing = 0;
    const miss = () => {
      missing++;
    };
    const formatted = html
      ? await blocksOfHtml(html, { source, room, pPr, rPr: rPrOf(set), miss })
      : [];
    const lines = text
      ? text.split(/\r\n?|\n/).map(line => nodes.paragraph.create({ pPr }, inlineOf(line, set)))
      : [];
    const blocks = formatted.length > 0 ? formatted : lines;
    if (blocks.length > 0) put(openSlice(blocks));
    tellOf(missing);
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
      clipboardSerializer: elements,
      handleDOMEvents: { copy, cut: copy, keydown: noteShift, keyup: noteShift },
      handlePaste: (view, event) => taken(view, event.clipboardData, isShiftHeld),
      handleDrop(view, event) {
        if (view.dragging) return false;
        const { pos } = view.posAtCoords({ left: event.clientX, top: event.clientY }) ?? {};
        if (pos !== undefined) view.dispatch(caretAt(view.state.tr, pos));
        return taken(view, event.dataTransfer);
      },
    },
  });
}

function tellOf(missing: number): void {
  if (missing > 0) notices.note(filled(texts.notPasted, missing));
}

/** The pictures of a slice in formats that every document takes. */
async function picturesOf(slice: Slice, { context }: Source): Promise<PictureUrls> {
  const pictures = new Map<string, string>();
  const ids = new Set<string>();
  slice.content.descendants(({ attrs }) => {
    for (const id of pictureIdsIn(attrs.xml ?? "")) ids.add(id);
  });
  for (const id of ids) {
    const url = await context.pictures.loadImageByRel(context.rels, id);
    const [, type = "", base64 = ""] = /^data:([^;]*);base64,(.*)$/s.exec(url ?? "") ?? [];
    // Whoever pastes it is told of one that is missing.
    const picture = base64 && (await pictureOfFile(bytesOf(base64), type).catch(() => undefined));
    if (picture) pictures.set(id, `data:image/${picture.format};base64,${base64Of(picture.bytes)}`);
  }
  return pictures;
}

const caretAt = (tr: Transaction, pos: number) =>
  tr.setSelection(TextSelection.near(tr.doc.resolve(pos)));
