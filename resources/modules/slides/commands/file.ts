/** Other decks, and this one as pictures or on paper. */
import type { OpenDeckResult, Outcome, PrintLayout } from "../../../../bridge/records/slides.ts";
import { takingTurns } from "../../../../main/common/turns.ts";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import {
  baseName,
  command,
  commonTexts,
  type Entry,
  errorOf,
  field,
  filled,
  notices,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { isAlone } from "../cowork/relay.ts";
import { endDraft } from "../deck/draft.ts";
import { deckTitle, showDeck } from "../deck/file.ts";
import { withPictures } from "../deck/pictures.ts";
import { deck, fitWidthPx } from "../deck/state.ts";
import { pngSizeOf, pngsOf, sheetOf } from "../drawing/png.ts";
import { tavri } from "../tavri.ts";
import type { Context } from "./context.ts";

/**
 * The names on the left are the values the print form hands to the host, and `full` is also
 * compared by name below, where it decides which other fields are shown.
 */
const printLayouts = textsOf<PrintLayout>({
  full: ["Mỗi trang một tờ", "A slide on each sheet"],
  notes: ["Trang kèm ghi chú", "Slide with its notes"],
  handout2: ["Tờ phát tay: 2 trang", "Handout: 2 slides"],
  handout3: ["Tờ phát tay: 3 trang, có dòng kẻ", "Handout: 3 slides, with lines"],
  handout6: ["Tờ phát tay: 6 trang", "Handout: 6 slides"],
});
const orientations = textsOf({ portrait: ["Dọc", "Portrait"], landscape: ["Ngang", "Landscape"] });

/**
 * The entries are built from one moment's context: `path` and `savesOnClose` are plain values
 * here, so a menu built before either changed still acts on the old ones.
 */
export function fileMenu({ onSlide, isOpen, path, saving, savesOnClose }: Context): Entry[] {
  /** The host would drop unsaved work without a question. */
  const open = async (ask: () => Promise<OpenDeckResult | null>) => {
    // Ended before `isDirty` is read, so that whatever ending the draft changes in the deck counts
    // as unsaved work.
    await endDraft();
    // When saving does not succeed, nothing more happens: `ask` is not called and the present deck
    // stays on screen.
    if (deck.now.isDirty && !(await saving.save())) return;
    // Null leaves the present deck as it is, though it may have been saved by now.
    const opened = await ask();
    if (opened) await showDeck(opened);
  };
  const when = isOpen && isAlone();
  return [
    {
      label: say("Lưu và mở tệp khác…", "Save and open another file…"),
      when,
      run: () => open(() => tavri.deck.open(fitWidthPx)),
    },
    command({
      label: say("Lưu và mở tệp gần đây", "Save and open a recent file"),
      when,
      async fields() {
        // The open deck itself is left out. If that empties the list, the throw below comes
        // instead of a form, so `paths[0]` exists as the first choice.
        const paths = (await tavri.deck.recent()).filter(other => other !== path);
        if (!paths[0]) throw worded(say("chưa có tệp nào khác.", "there is no other yet."));
        const choices = paths.map(value => ({ value, label: baseName(value) }));
        return { file: field.choice(say("Tệp", "File"), paths[0], choices) };
      },
      run: ({ file }) => open(() => tavri.deck.openPath(file, fitWidthPx)),
    }),
    {
      label: say("Lưu khi đóng, không hỏi", "Save on closing without asking"),
      checked: savesOnClose,
      run() {
        // The host and the deck's state are given the same new value; setting just one would leave
        // the tick and the host's behaviour apart.
        tavri.deck.setAutosave(!savesOnClose);
        deck.set({ savesOnClose: !savesOnClose });
      },
    },
    "-",
    { label: say("Xuất PDF…", "Export as PDF…"), when: onSlide, run: exportPdf },
    { label: say("Xuất ảnh PNG…", "Export as PNG pictures…"), when: onSlide, run: exportImages },
    command({
      label: say("In", "Print"),
      keys: "Ctrl+P",
      when: onSlide,
      fields: () => ({
        layout: field.choice(say("Cách in", "Layout"), "full", printLayouts),
        orientation: field.choice(say("Hướng giấy", "Paper"), "portrait", orientations, {
          when: ({ layout }) => layout !== "full",
        }),
        frame: field.check(say("Kẻ viền quanh trang", "Frame the slides"), false, {
          when: ({ layout }) => layout === "full",
        }),
      }),
      async run(options) {
        // Drawing, fetching the notes and printing share one turn, because the pictures go to the
        // host one by one before the call that uses them. Another export in between would mix its
        // slides with these.
        const reply = await inExportTurn(async () => {
          // `indices` is split off because the host is not sent it; it serves to find the notes.
          // With the second of three slides hidden it is [0, 2], and `notes` gets two entries in
          // that same order.
          const { indices, ...images } = await drawn({ withHidden: false });
          const notes = await Promise.all(indices.map(index => tavri.slides.getNotes(index)));
          return tavri.exports.print({ ...images, ...options, notes });
        });
        succeeded(reply);
      },
    }),
  ];
}

/** What the slides of one export are sent ahead for ends before the next begins. */
const inExportTurn = takingTurns();

/**
 * The path is asked for before a turn is taken, so cancelling costs no drawing and a slow choice
 * holds up no other export.
 */
async function exportPdf(): Promise<void> {
  const filePath = await tavri.exports.pickPdfPath(`${deckTitle()}.pdf`);
  if (!filePath) return;
  const reply = await inExportTurn(async () => {
    const images = await drawn({ withHidden: false });
    return notices.during(commonTexts.exporting, () => tavri.exports.pdf({ ...images, filePath }));
  });
  if (succeeded(reply)) notices.done(filled(commonTexts.exported, filePath));
}

async function exportImages(): Promise<void> {
  const dir = await tavri.exports.pickFolder();
  if (!dir) return;
  const reply = await inExportTurn(async () => {
    // Each file has its slide's number.
    const { pngsBase64 } = await drawn({ withHidden: true });
    return tavri.exports.images({ pngsBase64, dir, baseName: deckTitle() });
  });
  if (succeeded(reply)) notices.done(filled(commonTexts.exported, dir));
}

/** Draws the slides, and sends each ahead to the host. */
async function drawn({ withHidden }: { withHidden: boolean }) {
  // Comes before `slides` is read, so that the pictures show the deck as it is once the draft has
  // ended.
  await endDraft();
  const { slides } = deck.now;
  // `entries()` runs before the filter, so each slide keeps its index in the deck even when hidden
  // ones before it drop out.
  const shown = [...slides.entries()].filter(([, scene]) => withHidden || !scene.hidden);
  if (!shown[0]) throw worded(say("mọi trang đều đang ẩn.", "all slides are hidden."));
  // A generator does nothing until its first `next()`, so the drawing starts inside the loop,
  // under the progress notice.
  const drawing = drawnSlides(shown.map(([, scene]) => scene));
  const progress = say("Đang vẽ trang {n} / {count}…", "Drawing slide {n} of {count}…");
  // `at` counts the slides sent, from 0, and not their places in the deck. The two agree when
  // hidden slides are included.
  for (const at of shown.keys()) {
    const text = filled(progress, at + 1, shown.length);
    const { value } = await notices.during(text, () => drawing.next());
    // Awaited before the next slide is asked for, so pictures arrive in order and this loop holds
    // one at a time.
    await tavri.exports.addSlide(value ?? "", at);
  }
  // The list of pictures is empty because they have already been sent. The size is that of the
  // first slide drawn and stands for the whole export.
  return { pngsBase64: [], ...pngSizeOf(shown[0][1]), indices: shown.map(([index]) => index) };
}

/** So many are held with their pictures at a time. */
const DRAWN_TOGETHER = 20;

/**
 * Works in sheets of twenty. For 45 slides `i` is 20, 40 and 60 as the sheets of 20, 20 and 5 are
 * packed, and 60 ends it. Exactly 20 slides end on the first pass, with no empty sheet after them.
 */
async function* drawnSlides(scenes: readonly SlideRender[]): AsyncGenerator<string, undefined> {
  const sheetFrom = async (first: number) =>
    sheetOf(await Promise.all(scenes.slice(first, first + DRAWN_TOGETHER).map(withPictures)));
  let next = sheetFrom(0);
  for (let i = DRAWN_TOGETHER; ; i += DRAWN_TOGETHER) {
    const sheet = await next;
    const isLast = i >= scenes.length;
    // It is read while the slides of this one are packed.
    if (!isLast) next = sheetFrom(i);
    // If the sheet read ahead fails while this one is still being packed, nobody is waiting for it
    // yet, and the rejection would count as unhandled. The failure is not lost: `await next` on
    // the following pass still throws it.
    next.catch(() => {});
    yield* pngsOf(sheet);
    if (isLast) return;
  }
}

/** False when the user cancelled; a failure is thrown. */
export function succeeded(outcome: Outcome): boolean {
  if (!outcome.ok && outcome.error) throw errorOf(outcome);
  return outcome.ok;
}
