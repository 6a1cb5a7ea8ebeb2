/** Undo, the clipboard, and searching. */
import { redo, redoDepth, undo, undoDepth } from "prosemirror-history";
import type { SlidePasteMode } from "../../../../bridge/records/slides-edits.ts";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { readCopied } from "../../common/copied/read.ts";
import {
  type Command,
  clipboardNow,
  command,
  type Entry,
  field,
  filled,
  notices,
  say,
  textsOf,
  usualCommands,
  worded,
} from "../../common/index.ts";
import { copiedNow } from "../contents/copied-now.ts";
import { putContents } from "../contents/put.ts";
import { isAlone, stepOut } from "../cowork/relay.ts";
import { travel } from "../cowork/undo.ts";
import { inTurn, isChanging, meantBy } from "../deck/changes.ts";
import { endDraft } from "../deck/draft.ts";
import { deckEdit, goTo, nodesOf, select, type Target, targetOf } from "../deck/edit.ts";
import { nodesIn, textOf } from "../deck/nodes.ts";
import { withPictures } from "../deck/pictures.ts";
import { deck, fitWidthPx, nothing } from "../deck/state.ts";
import { slidePng } from "../drawing/png.ts";
import { tavri } from "../tavri.ts";
import { cellsIn, fillTable } from "../text/cells.ts";
import { texts } from "../texts.ts";
import type { Context } from "./context.ts";
import { deleteSlide } from "./slides.ts";

const pasteModes = textsOf<SlidePasteMode>({
  destination: ["Theo mẫu của bài này", "In this presentation's design"],
  source: ["Giữ mẫu gốc", "In its own design"],
  picture: ["Thành ảnh trên trang này", "As a picture on this slide"],
});

/**
 * Two histories stand behind each command: that of the text being edited and that of the deck. A
 * command applies as soon as either has a step to offer.
 */
export function historyCommands({ canUndo, canRedo, text }: Context): Command[] {
  const step = (typed: typeof undo, ask: typeof tavri.history.undo) => () => {
    const view = text.session?.view;
    // A ProseMirror command returns false when it has no step to take, and only then does the
    // request travel to the deck's history. So typing is taken back letter group by letter group
    // before an edit of the deck is.
    return (view && typed(view.state, view.dispatch)) || travel(ask);
  };
  return [
    {
      ...usualCommands.undo,
      when: canUndo || (!!text.state && undoDepth(text.state) > 0),
      run: step(undo, tavri.history.undo),
    },
    {
      ...usualCommands.redo,
      when: canRedo || (!!text.state && redoDepth(text.state) > 0),
      run: step(redo, tavri.history.redo),
    },
  ];
}

/** Keys do not wait to hear that there is a step: the host tells so only after the edit that made it. */
export const historyKeys = (c: Context): Command[] =>
  historyCommands({ ...c, canUndo: true, canRedo: true });

/**
 * Cutting and deleting mean the whole slide only while the keyboard is in the list of slides and
 * no element is selected. Copying is less strict: with nothing selected it takes the slide
 * wherever the keyboard is.
 */
const meansSlide = ({ onSlide, isInStrip, nodes }: Context) =>
  onSlide && isInStrip && !nodes.length;

/** `copied` has an earlier turn: nothing goes that could not be copied. */
function remove(c: Context, copied?: Promise<void>): Promise<void> {
  if (meansSlide(c)) return deleteSlide(c, copied);
  const ask = c.masters ? tavri.master.deleteElement : tavri.elements.delete;
  // copy rejects when nothing could be copied, so the await throws before `ask` is reached. A
  // plain delete passes no promise and goes straight on.
  return c.editEach(async target => {
    await copied;
    return ask(target);
  });
}

/** Both have their turns at once: what is asked for next must not come between, and go in the place of what was cut. */
function cut(c: Context): Promise<unknown> {
  // copy runs without a pause up to inTurn, so its turn is asked for before the one of remove. The
  // order must stay: remove waits for `copied` inside its own turn, and would otherwise be waiting
  // for a copy queued behind it.
  const copied = copy(c, true);
  return Promise.all([copied, remove(c, copied)]);
}

/** For the selected letters, else the selected elements, else the slide. */
export function clipboardCommands(c: Context, canPaste = true): Command[] {
  const { onSlide, hasTop, nodes } = c;
  const isTyping = c.text.session !== undefined;
  const isSlide = meansSlide(c);
  // While a text is being edited, all three commands go to the native clipboard, which deals with
  // the selected letters. Otherwise the deck's own function runs.
  const inText = (what: "cut" | "copy" | "paste", otherwise: () => unknown) => () =>
    isTyping ? tavri.clipboard.native(what) : otherwise();
  return [
    {
      label: say("Cắt", "Cut"),
      keys: "Ctrl+X",
      when: isTyping || hasTop || isSlide,
      run: inText("cut", () => cut(c)),
    },
    {
      label: say("Chép", "Copy"),
      keys: "Ctrl+C",
      when: isTyping || hasTop || (onSlide && !nodes.length),
      run: inText("copy", () => copy(c)),
    },
    {
      label: say("Dán", "Paste"),
      keys: "Ctrl+V",
      when: canPaste && (isTyping || onSlide),
      run: inText("paste", () => paste(c)),
    },
  ];
}

export function duplicateAndDelete(c: Context): Command[] {
  const { hasTop, nodes, selection, text } = c;
  const words = text.session?.view;
  return [
    {
      label: say("Nhân đôi", "Duplicate"),
      keys: "Ctrl+D",
      when: hasTop,
      // Set off by 16 pixels both ways, so that the copy does not lie exactly over the original.
      run: () => c.edit(target => tavri.elements.duplicate({ ...target, dxPx: 16, dyPx: 16 })),
    },
    {
      label: say("Xoá", "Delete"),
      keys: ["Delete", "Backspace"],
      when: meansSlide(c) || (nodes.length > 0 && !selection.group),
      // Letters selected in an open text are all that is deleted. With a mere cursor there, or no
      // open text, the selected elements go, or the slide if that is what is meant.
      run: () =>
        words && !words.state.selection.empty
          ? words.dispatch(words.state.tr.deleteSelection())
          : remove(c),
    },
  ];
}

export function editMenu(c: Context): Entry[] {
  const { onSlide, nodes, scene, beforeAgent, selection } = c;
  return [
    ...historyCommands(c),
    {
      label: say("Về trước lần sửa gần nhất của Pirro", "Go back to before Pirro's last change"),
      when: onSlide && isAlone() && beforeAgent !== undefined,
      // stepOut may refuse, and then nothing has been touched yet. Clearing `beforeAgent` makes
      // the entry stop applying; the number to restore is still at hand, as it was read from the
      // Context when the menu was listed.
      run() {
        if (!stepOut()) return notices.note(texts.noUndoInRoom);
        deck.set({ beforeAgent: undefined });
        return deckEdit(() => tavri.history.restoreSnapshot(beforeAgent as number));
      },
    },
    "-",
    ...clipboardCommands(c),
    command({
      label: say("Dán trang theo cách khác", "Paste the slide another way"),
      when: onSlide,
      async fields() {
        if (await tavri.clipboard.hasSlide())
          return { mode: field.choice(say("Cách dán", "Way"), "source", pasteModes) };
        throw worded(say("hãy chép một trang trước.", "copy a slide first."));
      },
      // Taking the last paste back would not reach the others in a room.
      run: ({ mode }) =>
        c.edit(
          async target =>
            (!c.isShared && (await tavri.clipboard.repasteSlide({ fitWidthPx, mode }))) ||
            pasteSlide(target, mode),
        ),
    }),
    ...duplicateAndDelete(c),
    {
      label: say("Chọn tất cả", "Select all"),
      keys: "Ctrl+A",
      when: onSlide,
      // During a change the scene listed here may soon be outdated, so the selection then waits
      // for its turn and reads the deck afresh.
      run: () => (isChanging() ? selectAllLater(c) : select({ nodes: nodesIn(scene) })),
    },
    {
      label: say("Bỏ chọn", "Select nothing"),
      keys: "Escape",
      when: nodes.length > 0,
      // Leaves one level at a time: from an element inside a group to the group, and from there to
      // nothing.
      run: () => select(selection.group ? { nodes: [selection.group] } : nothing),
    },
    "-",
    command({
      label: say("Tìm", "Find"),
      keys: "Ctrl+F",
      when: onSlide,
      fields: () => ({
        find: field.text(say("Chữ cần tìm", "Text to find"), sought, {
          required: true,
          takesBlanks: true,
        }),
      }),
      run: ({ find }) => findNext(find),
    }),
    {
      label: say("Tìm tiếp", "Find next"),
      keys: "F3",
      when: onSlide && sought !== "",
      run: () => findNext(sought),
    },
    command({
      label: say("Thay thế", "Replace"),
      keys: "Ctrl+H",
      when: onSlide,
      fields: () => ({
        find: field.text(say("Chữ cần tìm", "Text to find"), sought, {
          required: true,
          takesBlanks: true,
        }),
        replace: field.text(say("Thay bằng", "Replace with")),
        matchCase: field.check(say("Phân biệt chữ hoa, chữ thường", "Match case")),
        here: field.check(say("Chỉ ở trang này", "On this slide only")),
      }),
      // `here` is no part of the request and is taken out of it.
      run: ({ here, ...request }) =>
        c.edit(async ({ slideIndex }) => {
          // Spreading false adds nothing, so without `here` the request names no slide.
          const reply = await tavri.deck.findReplace({ ...request, ...(here && { slideIndex }) });
          // No reply and a count of zero both end as an error, so the notice of success never
          // speaks of zero places.
          if (!reply?.count) throw notFound(request.find);
          notices.done(filled(say("Đã thay {count} chỗ.", "Replaced: {count}."), reply.count));
          return reply;
        }),
    }),
  ];
}

/** Whoever has just pasted something means that, too. */
function selectAllLater(c: Context): Promise<unknown> {
  // Asks no channel for a change. It answers, as an edit would, with the slide and the ids of its
  // elements, taken from the deck as it stands in this turn and not from `c.scene`.
  return c.tryEdit(async ({ slideIndex: index }) => {
    const all = nodesIn(deck.now.slides[index]);
    return { index, sourceIds: all.map(({ sourceId }) => sourceId) };
  });
}

/** The selected elements, else the slide: one that is cut takes its notes along. */
async function copy(c: Context, isCut = false): Promise<void> {
  // Not awaited, because cut relies on this function reaching inTurn before it first pauses.
  void endDraft();
  // Called now but resolved only inside the turn, when the edits queued earlier have had their
  // effect.
  const meant = meantBy(c);
  // In its turn, so that a paste waits for it.
  const isCopied = await inTurn(async () => {
    const chosen = meant();
    const target = targetOf(chosen);
    if (chosen.selection.nodes.length)
      return tavri.clipboard.copyElements({
        ...target,
        drawings: await drawingsOf(nodesOf(target)),
      });
    // With no element selected, the slide itself is copied, along with a picture if its scene is
    // there. A cut reads the notes here, before remove deletes the slide they belong to.
    const { slideIndex } = target;
    const scene = deck.now.slides[slideIndex];
    return tavri.clipboard.copySlide(
      slideIndex,
      scene && (await withPictures(scene).then(slidePng)),
      isCut ? await tavri.slides.getNotes(slideIndex) : undefined,
    );
  });
  // For a cut, this error is also what keeps the original from being deleted.
  if (!isCopied) throw worded(say("phần này không chép được.", "this cannot be copied."));
}

/** Pictures of all that is neither text nor table: in no other document can it be what it is, or look as it does. */
async function drawingsOf(nodes: readonly RenderNode[]): Promise<Record<string, string>> {
  const drawings: Record<string, string> = {};
  for (const node of nodes) {
    if (node.type === "table" || textOf(node)) continue;
    const { w: widthPx, h: heightPx } = node.box;
    // A scene exactly as large as the element, which is moved to its corner: a node of 200 by 100
    // at (50, 30) is drawn at (0, 0) on a white ground of 200 by 100.
    const scene = {
      ...{ widthPx, heightPx, scale: 1 },
      background: { kind: "solid", color: "#FFFFFF" } as const,
      nodes: [{ ...node, box: { ...node.box, x: 0, y: 0 } }],
    };
    // An element without width or height, such as a level line, gets no picture, since its scene
    // would have no area.
    if (widthPx && heightPx) drawings[node.sourceId] = await slidePng(await withPictures(scene));
  }
  return drawings;
}

/** In one turn, so that what is typed next is typed in what was pasted. */
function paste(c: Context): Promise<unknown> {
  return c.edit(async target => {
    // The cases are tried in a fixed order. If the first selected element is a table and the
    // clipboard holds cells, they fill the table; otherwise a copied slide, then copied elements,
    // and last whatever came from elsewhere.
    const [node] = nodesOf(target);
    const cells = node?.type === "table" ? cellsIn(await clipboardNow()) : undefined;
    if (cells) return fillTable(target, cells);
    const held = await tavri.clipboard.external();
    switch (held.kind) {
      case "slide":
        return pasteSlide(target, "destination");
      case "internal":
        return tavri.clipboard.pasteElements(target);
      default: {
        // Content from outside the deck is turned into blocks first; only when there are none is
        // the user told that there is nothing to paste.
        const copied = await readCopied(await copiedNow());
        if (copied.blocks.length > 0) return putContents(copied, target);
        notices.note(say("Chưa có gì để dán.", "There is nothing to paste."));
        return true;
      }
    }
  });
}

/**
 * The slide goes in behind the one the target names.
 */
const pasteSlide = ({ slideIndex }: Target, mode: SlidePasteMode) =>
  tavri.clipboard.pasteSlide({ afterIndex: slideIndex, fitWidthPx, mode });

/**
 * The text last searched for, shared by the three search commands. Only findNext sets it, even
 * when nothing is found; Replace merely offers it as a start, and F3 applies once it is set.
 */
let sought = "";

const notFound = (text: string) =>
  worded(filled(say("không thấy “{text}”.", "“{text}” was not found."), text));

/** Selects the next element that holds a text, going round the deck. */
async function findNext(text: string): Promise<void> {
  sought = text;
  // Awaited before the deck is read, so that words still being typed are searched too.
  await endDraft();
  const { slides, slideIndex, selection } = deck.now;
  // Normalizing matters for Vietnamese, where ế may be one character or an e with combining marks;
  // both must match. Lower case makes the search ignore capitals.
  const plain = (words: string) => words.normalize().toLowerCase();
  const all = slides.flatMap((scene, index) => nodesIn(scene).map(node => ({ node, index })));
  // Found by identity. For an element inside a group, the place of the group counts.
  const selected = all.findIndex(({ node }) => node === (selection.group ?? selection.nodes[0]));
  // Starts just behind the selected element, so that a repeated search moves on; with none
  // selected, at the first element on this slide or a later one.
  const start = selected >= 0 ? selected + 1 : all.findIndex(({ index }) => index >= slideIndex);
  // The whole list follows the rest, so the search wraps round. With five elements and the third
  // selected it looks at 4 and 5, then 1, 2 and 3: the selected one is found again only if no
  // other matches.
  const found = [...all.slice(start), ...all].find(({ node }) =>
    plain(textOf(node)).includes(plain(text)),
  );
  if (!found) throw notFound(text);
  // Awaited, so that the slide is in place before its element is selected.
  await goTo(found.index);
  select({ nodes: [found.node] });
}
