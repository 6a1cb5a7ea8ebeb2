/**
 * Copied slides and elements, for all decks of a run. They stay here; a marker on the system's clipboard tells whether
 * another program has copied something since.
 */
import type {
  AtWidth,
  OnSlide,
  PastedPart,
  PastedSlide,
} from "../../../bridge/records/slides-edits.ts";
import { platform } from "../../../platform/current.ts";
import type { ClipboardContent } from "../../../platform/index.ts";
import { recordOf } from "../../common/loose-values.ts";
import type { OpRecord } from "../../deck/ops/index.ts";
import {
  clipsOfContents,
  copyElementPayload,
  type DeckSnapshot,
  type Drawings,
  type ElementClipboardItem,
  elementsForOthers,
  exportSlideClip,
  readComments,
  type SlideClip,
} from "../../deck/writers/index.ts";
import type { DeckChannels, ViewChannels } from "../channels.ts";
import { boxOf, opOn, toEmu } from "../edits/requests.ts";
import { applyOp, checkedOp } from "../session/apply.ts";
import { inOneStep, restoreSlidesSnapshot } from "../session/history.ts";
import { broadcastDeck } from "../session/notices.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, type SlidesSession, selectedElements, slideAt } from "../session/session.ts";
import type { SlidesView } from "../views.ts";

/**
 * Names of formats on the system's clipboard. What is stored under them is a bare sign; the copies
 * themselves are in the two variables below.
 */
const markers = { slide: "io.dunmo.slides.slide", internal: "io.dunmo.slides.elements" };
/** Each paste of the same elements lands this much further down and right. */
const pasteStepPx = 16;

/**
 * `notes` is undefined for a slide that is merely copied and set for one that is cut, which is how
 * copy-slide tells the two apart.
 */
let slideClipboard: { bundle: SlideClip; png?: string; notes?: string } | undefined;
let elementClipboard: { items: ElementClipboardItem[]; pasteCount: number } | undefined;
/**
 * What repaste-slide needs to take back a view's last paste and do it again. The weak keys let a
 * closed view go.
 */
const lastSlidePaste = new WeakMap<
  SlidesView,
  { afterIndex: number; step: DeckSnapshot | undefined; changes: number }
>();

export const copyChannels = {
  async "slides:copy-slide"(session, slideIndex, png, notes) {
    const bundle = exportSlideClip(session.opened, slideIndex);
    if (!bundle) return false;
    const { archive, deck } = session.opened;
    // One that is cut takes them along, as its notes.
    const comments =
      notes === undefined ? [] : readComments(archive, deck.slides[slideIndex]?.path ?? "");
    slideClipboard = { bundle: comments.length ? { ...bundle, comments } : bundle, png, notes };
    // The copy is stored before the mark is written, because `ownContent` believes a mark only
    // when it finds the copy beside it.
    await mark("slide", png ? { png: Buffer.from(png, "base64") } : {});
    return true;
  },

  async "slides:copy-elements"(session, request) {
    const items = itemsOf(session, request);
    // With nothing to copy, the earlier copy and the system's clipboard stay as they are.
    if (items.length === 0) return 0;
    elementClipboard = { items, pasteCount: 0 };
    await mark("internal", forOthers(session, request));
    return items.length;
  },

  "slides:paste-elements"(session, request) {
    const held = elementClipboard;
    // The first paste lands 16 pixels away, the second 32, the third 48. A new copy starts again
    // at 16, and a paste that was refused does not count.
    const shift = pasteStepPx * ((held?.pasteCount ?? 0) + 1);
    const pasted = held && pasteElements(session, request, held.items, shift, shift);
    if (pasted) held.pasteCount++;
    return pasted ?? null;
  },

  async "slides:paste-contents"(session, request) {
    const { slideIndex, slides, fitWidthPx } = request;
    // All that follows is one step, so a single undo takes back the contents together with the
    // slides added for them.
    const sourceIds = inOneStep(session, () => {
      // The first group goes on the slide asked for, the others each on a new slide after it.
      // Three groups at index 2 fill the slides 2, 3 and 4.
      const [first, ...others] = slides.map(parts => ({ items: clipsOf(session, request, parts) }));
      const made = applyOp(session, opOn(request, "pasteElements", { ...first, dx: 0, dy: 0 }));
      // If the first paste was refused, no slides are added for the rest.
      for (const [i, more] of made ? others.entries() : []) {
        // For the first of the others, with slideIndex 2, `before` is 2: the blank slide is added
        // there and filled at 3. The next one builds on 3, so the groups keep their order.
        const before = slideIndex + i;
        if (!applyOp(session, opOn({ slideIndex: before }, "addBlankSlide"))) break;
        const place = { slideIndex: before + 1 };
        applyOp(session, opOn(place, "pasteElements", { ...more, dx: 0, dy: 0 }));
      }
      return made?.created ? [...made.created] : null;
    });
    if (!sourceIds) return null;
    keepWidth(session, fitWidthPx);
    // New slides shift those behind them, so all scenes are sent; a single group changes just the
    // one slide.
    if (slides.length > 1)
      return { slides: await renderAllSlides(session), index: slideIndex, sourceIds };
    const slide = await renderSessionSlide(session, slideIndex);
    return slide && { slide, sourceIds };
  },

  "slides:duplicate-elements": (session, request) =>
    pasteElements(session, request, itemsOf(session, request), request.dxPx, request.dyPx),
} satisfies DeckChannels;

export const clipboardChannels = {
  "slides:has-slide-clipboard": () => slideClipboard !== undefined,
  "slides:paste-slide": (view, request) => pasteSlideFromClipboard(view, request),

  // Does the last paste over, for instance in another mode: the deck goes back to how it stood
  // before, and the slide is pasted again after the same index.
  async "slides:repaste-slide"(view, request) {
    const { session } = view;
    const last = lastSlidePaste.get(view);
    // Both the count of changes and the top of the undo stack must be as the paste left them,
    // otherwise later work would be thrown away. Without a session and an earlier paste both sides
    // are undefined and equal, hence the further tests below.
    const isNewest = last?.changes === session?.changes && last?.step === session?.undoStack.at(-1);
    if (!session || !last?.step || !isNewest) return null;
    // The step is taken off the stack before the snapshot is restored, so the new paste takes its
    // place and one undo still suffices.
    session.undoStack.pop();
    restoreSlidesSnapshot(session, last.step);
    const pasted = await pasteSlideFromClipboard(view, { ...request, afterIndex: last.afterIndex });
    // Null tells a page that nothing has changed, but the first paste is gone.
    if (!pasted) await broadcastDeck(session);
    return pasted;
  },

  async "slides:clipboard-probe"() {
    if (await ownContent()) return true;
    const { clipboard } = platform;
    if ((await clipboard.formats()).some(format => format.startsWith("image/"))) return true;
    return (await clipboard.readText()).trim() !== "";
  },

  async "slides:clipboard-external"() {
    // Asked first, because our own copies put a picture, HTML or text beside the mark. Without
    // this order a copied slide would come back as a mere picture.
    const kind = await ownContent();
    if (kind) return { kind };
    // A picture is preferred to text when the clipboard holds both.
    const png = await platform.clipboard.readPng();
    if (png?.length)
      return { kind: "image", base64: Buffer.from(png).toString("base64"), ext: "png" };
    const text = await platform.clipboard.readText();
    return text.trim() ? { kind: "text", text } : { kind: "none" };
  },

  "slides:native-clipboard": ({ page }, command) =>
    page.edit(command === "cut" || command === "copy" ? command : "paste"),
} satisfies ViewChannels;

/**
 * The single byte has no meaning beyond making the format non-empty, which is what
 * `clipboardHasFormat` tests. `beside` is written in the same call.
 */
function mark(kind: keyof typeof markers, beside: ClipboardContent): Promise<void> {
  return platform.clipboard.writeFormat(markers[kind], Buffer.from("1"), beside);
}

/** What was copied, for documents of other kinds and other programs. */
function forOthers(
  session: SlidesSession,
  { drawings = {}, ...request }: OnSlide & { sourceIds: string[]; drawings?: Drawings },
): ClipboardContent {
  const { archive } = session.opened;
  const slide = slideAt(session, request.slideIndex);
  const elements = selectedElements(session, request);
  const { html = "", text = "" } = slide
    ? elementsForOthers(slide, elements, archive, drawings)
    : {};
  // A picture is offered only for one element that has no text. With several elements, or with
  // text, other programs get just the HTML and the text.
  const [alone] = request.sourceIds.length === 1 && !text ? Object.values(drawings) : [];
  return { html, text, ...(alone && { png: Buffer.from(alone, "base64") }) };
}

/** Which of our copies is what was copied last, if either. */
async function ownContent(): Promise<keyof typeof markers | undefined> {
  // Both are needed. The mark can outlast the run that wrote it, while the variables start empty;
  // and the copy stays held here after another program has replaced the mark.
  if (slideClipboard && (await clipboardHasFormat(markers.slide))) return "slide";
  return elementClipboard && (await clipboardHasFormat(markers.internal)) ? "internal" : undefined;
}

async function clipboardHasFormat(format: string): Promise<boolean> {
  // A format that cannot be read counts as absent, as does an empty one.
  return !!(await platform.clipboard.readFormat(format).catch(() => undefined))?.length;
}

function itemsOf(session: SlidesSession, request: OnSlide & { sourceIds: string[] }) {
  const slide = slideAt(session, request.slideIndex);
  if (!slide) return [];
  return selectedElements(session, request).map(element =>
    copyElementPayload(session.opened, slide, element),
  );
}

function clipsOf(session: SlidesSession, request: AtWidth, parts: readonly PastedPart[]) {
  // At least 1, so that a very narrow column or low row is not rounded away to nothing.
  const emu = (pixels: number) => Math.max(1, toEmu(session, request, pixels));
  return clipsOfContents(
    parts.map(({ contents, ...place }) => ({
      box: boxOf(session, { ...place, fitWidthPx: request.fitWidthPx }),
      contents:
        contents.kind === "table"
          ? { ...contents, widths: contents.widths.map(emu), heights: contents.heights.map(emu) }
          : contents,
    })),
  );
}

/**
 * Gives null at once if the op is refused and otherwise a promise of the new scene. That lets
 * paste-elements count a paste without waiting for the drawing.
 */
function pasteElements(
  session: SlidesSession,
  request: OnSlide & AtWidth,
  items: ElementClipboardItem[],
  dxPx: number,
  dyPx: number,
) {
  const { slideIndex } = request;
  const fields = { items, dx: toEmu(session, request, dxPx), dy: toEmu(session, request, dyPx) };
  const created = checkedOp(session, opOn({ slideIndex }, "pasteElements", fields))?.created;
  if (!created) return null;
  keepWidth(session, request.fitWidthPx);
  return renderSessionSlide(session, slideIndex).then(
    slide => slide && { slide, sourceIds: [...created] },
  );
}

async function pasteSlideFromClipboard(
  view: SlidesView,
  { afterIndex, mode, fitWidthPx }: AtWidth & { afterIndex: number; mode?: string },
): Promise<PastedSlide> {
  const { session } = view;
  if (!session || !slideClipboard) return null;
  const { png, bundle, notes } = slideClipboard;
  const isPicture = mode === "picture";
  // As a picture, the slide goes in as its PNG with the size of the deck it came from; otherwise
  // the bundle itself is pasted.
  const content = isPicture ? { png, size: bundle.size } : { bundle };
  // The notes are set within the same step, so one undo removes slide and notes together.
  const record = inOneStep(session, () => {
    const pasted = applyOp(session, { op: "pasteSlide", afterIndex, mode, ...content });
    // In a transaction of its own: in a room an op names its slide as it stood before.
    if (pasted && notes && !isPicture)
      applyOp(session, opOn({ slideIndex: indexIn(pasted) }, "setNotes", { text: notes }));
    return pasted;
  });
  if (!record) return null;
  keepWidth(session, fitWidthPx);
  // Noted after the step has ended and before the scenes are drawn, so that an edit made during
  // the drawing is not mistaken for part of this paste.
  lastSlidePaste.set(view, {
    afterIndex,
    step: session.undoStack.at(-1),
    changes: session.changes,
  });
  const sourceId = record.created?.[0];
  return {
    slides: await renderAllSlides(session),
    index: indexIn(record),
    ...(sourceId && { sourceId }),
  };
}

/**
 * Reads from the op's record where the pasted slide now stands; the notes, and the page's reply,
 * go by this index.
 */
const indexIn = ({ after }: OpRecord) => Number(recordOf(after).index);
