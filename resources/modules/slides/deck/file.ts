/** The deck and its file: opening, following what happens to it elsewhere, and saving. */
import type { OpenDeckResult, SlidesSaveReply } from "../../../../bridge/records/slides.ts";
import { worded } from "../../../../main/common/failures.ts";
import { errorOf, filled, isForFile, notices, type SaveWay, titleOf } from "../../common/index.ts";
import { loadFonts } from "../drawing/fonts.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { inTurn, refresh } from "./changes.ts";
import { sendDraft } from "./draft.ts";
import { tabDeck } from "./first-request.ts";
import { headingOf } from "./nodes.ts";
import { fetchPictures } from "./pictures.ts";
import { deck, fitWidthPx, nothing, showSlides } from "./state.ts";

let hasMadeUpName = false;

/** Shows the tab's deck, or a new one. */
export async function openDeck(): Promise<void> {
  tavri.history.onChanged(history => deck.set(history));
  tavri.deck.onRenamed(path => deck.set({ path }));
  tavri.fonts.onChanged(loadFonts);
  tavri.deck.onChanged(({ slides }) => {
    showSlides(slides);
    void refresh();
  });
  const opened = await tabDeck;
  if (!opened && isForFile()) throw worded(texts.noDeck);
  await showDeck(opened ?? (await tavri.deck.newBlank(fitWidthPx)));
}

export async function showDeck(opened: OpenDeckResult): Promise<void> {
  const { path, slides, defaultFont, isBeginning } = opened;
  await loadFonts(opened.privateFaces);
  // Before the slide is shown, whose panes ask for more: the host answers them when it has the deck.
  const whole = isBeginning && tavri.deck.pending(fitWidthPx, { picturesLater: true });
  const start = { slideIndex: 0, selection: nothing, masters: undefined };
  deck.set({ isOpen: true, path: path || null, slides, defaultFont, ...start });
  if (whole) await inTurn(async () => showRest(await whole));
  else if (opened.lacksPictures) void fetchPictures(slides.slice(1));
  await inTurn(refresh);
  hasMadeUpName = path !== "" && (await tavri.deck.isUntitled(path));
  const downloaded = (await tavri.fonts.catalog()).filter(({ installed }) => installed);
  deck.set({ addedFonts: [...deck.now.addedFonts, ...downloaded.map(({ family }) => family)] });
  const missing = await tavri.fonts.missing();
  if (missing.length) notices.note(filled(texts.missingFonts, missing.join(", ")));
}

/** Edits wait for it, unseen: the user may have begun on the first slide. */
function showRest(whole: OpenDeckResult | null): void {
  if (!whole) throw worded(texts.noDeck);
  showSlides(whole.slides);
  if (whole.lacksPictures) void fetchPictures(whole.slides.slice(1));
}

/** The name, without extension, for a copy or an export. */
export function deckTitle(): string {
  const { path, slides } = deck.now;
  if (path && !hasMadeUpName) return titleOf(path);
  const heading = headingOf(slides[0]).replace(/[/\\:*?"<>|.\s]+/g, " ");
  return heading.slice(0, 40).trim() || texts.untitled;
}

/** False when the user has changed their mind. */
export async function writeDeck(way: SaveWay): Promise<boolean> {
  await sendDraft();
  const reply = await askToSave(way);
  if (!reply.ok && reply.error) throw errorOf(reply);
  if (!reply.ok) return false;
  hasMadeUpName = await tavri.deck.isUntitled(reply.path);
  // Not its scenes: edits went on during the save, and their answers are newer.
  deck.set({ path: reply.path });
  await inTurn(refresh);
  return true;
}

function askToSave(way: SaveWay): Promise<SlidesSaveReply> {
  if (way.to === "place") return tavri.deck.saveTo(way.fileName, way.place);
  return way.to === "dialog" ? tavri.deck.saveAs(`${deckTitle()}.pptx`) : tavri.deck.save();
}
