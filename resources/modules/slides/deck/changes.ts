/** Asking the host for a change, one after the other, and showing what it answers. */

import { Failure, worded } from "../../../../main/common/failures.ts";
import { takingTurns } from "../../../../main/common/taking-turns.ts";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { filled } from "../../common/index.ts";
import { loadFonts } from "../drawing/fonts.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { nodesIn } from "./nodes.ts";
import { deck, nothing, sceneOf, showScenes, showSlides } from "./state.ts";

interface RecordReply {
  readonly slide?: SlideRender;
  readonly slides?: SlideRender[] | null;
  /** The slide to go to. */
  readonly index?: number;
  /** What to select. */
  readonly sourceId?: string;
  readonly sourceIds?: string[];
  readonly groupId?: string;
  readonly error?: string;
  readonly ext?: string;
}

/** What an edit channel answers. Null and false: nothing has changed. */
export type Reply = SlideRender | SlideRender[] | RecordReply | boolean | null;

/** Runs work when all that was asked before it is done and shown. */
export const inTurn = takingTurns();

/** Makes a change of a slide, or of the open master. False when nothing changed; a refusal with a reason is thrown. */
export function change(slideIndex: number, ask: () => Promise<Reply>): Promise<boolean> {
  return inTurn(async () => {
    const reply = await ask();
    if (!reply) return false;
    if (reply !== true) take(reply, slideIndex);
    await refresh();
    return true;
  });
}

/** Asks for what an edit may have changed beside the scenes. */
export async function refresh(): Promise<void> {
  const [isDirty, sections] = await Promise.all([tavri.deck.isDirty(), tavri.sections.list()]);
  deck.set({ isDirty, sections, revision: deck.now.revision + 1 });
  void loadFonts();
}

function take(reply: Exclude<Reply, boolean | null>, slideIndex: number): void {
  if (Array.isArray(reply)) showSlides(reply);
  else if ("nodes" in reply) showScene(reply, slideIndex);
  else takeRecord(reply, slideIndex);
}

function takeRecord(reply: RecordReply, slideIndex: number): void {
  const { slide, slides, index, error, ext } = reply;
  if (ext !== undefined) throw worded(filled(texts.unsupportedPicture, ext));
  if (error) throw new Failure("EDIT_REFUSED", error);
  if (slides) showSlides(slides);
  if (index !== undefined) showScenes({ slideIndex: index, selection: nothing });
  if (slide) showScene(slide, slideIndex);
  const ids = reply.sourceIds ?? [reply.sourceId ?? reply.groupId];
  const nodes = nodesIn(sceneOf(deck.now)).filter(({ sourceId }) => ids.includes(sourceId));
  if (nodes.length && nodes[0] !== deck.now.selection.nodes[0]) deck.set({ selection: { nodes } });
}

function showScene(slide: SlideRender, slideIndex: number): void {
  const { masters, masterIndex, slides } = deck.now;
  if (!masters) showScenes({ slides: slides.with(slideIndex, slide) });
  else {
    showScenes({
      masters: masters.map((item, i) => (i === masterIndex ? { ...item, slide } : item)),
    });
  }
}
