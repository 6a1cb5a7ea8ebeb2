/** Generated pages become slides of a deck, in one step of undo. A deck that is new, or lies in the default folder, is written at once. */

import type { LandedPages } from "../../../bridge/records/slides.ts";
import { worded } from "../../common/failures.ts";
import { errorMessage, stringOf } from "../../common/loose-values.ts";
import { openDeck } from "../../deck/reader/index.ts";
import {
  appendPptxFirstSlide,
  extractFirstSlidePayload,
  type SlidePayload,
} from "../../deck/writers/index.ts";
import type { ViewChannels } from "../channels.ts";
import { leaveDeck } from "../files/autosave.ts";
import { afterSaves, persistGeneratedDeck } from "../files/save.ts";
import { slidesMessage } from "../messages/index.ts";
import { applyAsStep } from "../session/apply.ts";
import { pushUndo } from "../session/history.ts";
import { scheduleDeckBroadcast } from "../session/notices.ts";
import { noSteps } from "../session/room-steps.ts";
import { describeDeck } from "../session/scenes.ts";
import {
  keepWidth,
  markChanged,
  newSession,
  nothingAhead,
  type SlidesSession,
} from "../session/session.ts";
import type { SlidesView } from "../views.ts";
import { readMarker } from "./page-files.ts";

/** Where the pages went. A landing that cannot be fails with the text for the page. */
type Landing = { session: SlidesSession } & Partial<LandedPages>;

/**
 * What sets the two modes apart: whether the slide at the index goes, the reply's field for the
 * index, and the messages for each refusal.
 */
const singleLandings = {
  replace_at: {
    replace: true,
    field: "replacedIndex",
    noDeck: "errNoDeckReplace",
    needsOne: "errReplaceNeedsOne",
    failed: "errReplaceFailed",
  },
  insert_at: {
    replace: false,
    field: "insertedIndex",
    noDeck: "errNoDeckInsert",
    needsOne: "errInsertNeedsOne",
    failed: "errInsertFailed",
  },
} as const;

export const landingChannels = {
  async "slides:land-generated-pages"(view, given, fitWidthPx, mode, index, title) {
    const markers = Array.isArray(given) ? given : [];
    try {
      const { session, ...place } = await land(view, markers, mode, index);
      // Width and file are settled before the deck is described, so the reply carries the path
      // that the deck has after writing. Failures from here on become an error reply too.
      keepWidth(session, fitWidthPx);
      await persistGeneratedDeck(session, stringOf(title));
      return { ...(await describeDeck(session)), ...place };
    } catch (error) {
      return { error: errorMessage(error) };
    }
  },
} satisfies ViewChannels;

/**
 * A missing index becomes -1, which landOne refuses as out of range. A mode that is none of the
 * three named here makes a new deck.
 */
function land(view: SlidesView, markers: string[], mode: string, index = -1): Promise<Landing> {
  if (mode === "append") return append(view, markers);
  if (mode === "replace_at" || mode === "insert_at") return landOne(view, markers, mode, index);
  return landAsNewDeck(view, markers);
}

async function append({ session }: SlidesView, markers: string[]): Promise<Landing> {
  if (!session) throw worded(slidesMessage("errNoDeckAppend"));
  const ops = [];
  let reason: string | undefined;
  for (const marker of markers) {
    // A page that cannot be read is left out and the others go on. If several fail, the reason of
    // the last is kept.
    try {
      ops.push({ op: "insertSlidePptx", source: await slideOf(marker) });
    } catch (error) {
      reason = errorMessage(error);
    }
  }
  // Counted before the ops run, so it is the index of the first new slide: 2 for a deck that had
  // two.
  const appendedFrom = session.opened.deck.slides.length;
  const result =
    ops.length > 0
      ? applyAsStep(session, { ops, isolation: "per_op", source: "generate" })
      : undefined;
  // A marker that failed comes before an op that failed. The reason becomes an error if nothing
  // was applied, and otherwise a note beside the pages that did land.
  reason ??= result?.failures?.[0]?.error;
  if (!result?.applied)
    throw worded(
      slidesMessage("errAppendFailed", { reason: reason ?? slidesMessage("errUnknown") }),
    );
  const fallbackReason = reason && slidesMessage("errPartialAppend", { reason });
  return { session, appendedFrom, ...(fallbackReason && { fallbackReason }) };
}

async function landOne(
  { session }: SlidesView,
  markers: string[],
  mode: keyof typeof singleLandings,
  at: number,
): Promise<Landing> {
  const { replace, field, noDeck, needsOne, failed } = singleLandings[mode];
  if (!session) throw worded(slidesMessage(noDeck));
  // Replacing needs a slide that exists, while inserting may also go behind the last. With two
  // slides the range is 0 to 1 for one and 0 to 2 for the other.
  const max = session.opened.deck.slides.length - (replace ? 1 : 0);
  if (!Number.isInteger(at) || at < 0 || at > max)
    throw worded(slidesMessage("errIndexRange", { max }));
  // Index and count are checked before the marker is read, so a refused call touches neither the
  // file nor the session.
  if (markers.length !== 1) throw worded(slidesMessage(needsOne));
  const ops = [{ op: "insertSlidePptx", source: await slideOf(markers[0]), at, replace }];
  const { applied, failures } = applyAsStep(session, { ops, source: "generate" });
  if (!applied) throw new Error(failures?.[0]?.error ?? slidesMessage(failed));
  return { session, [field]: at };
}

async function slideOf(marker: unknown): Promise<SlidePayload> {
  const slide = await extractFirstSlidePayload(await readMarker(marker));
  if (!slide) throw worded(slidesMessage("errMergeFailed"));
  return slide;
}

/** The session goes on with the new deck, for all its views. Undo brings the old slides back, but not the old file. */
async function landAsNewDeck(view: SlidesView, [first, ...others]: string[]): Promise<Landing> {
  // The whole new deck is put together before the session is touched. A single bad marker, or an
  // empty list, therefore fails the landing and leaves the old deck as it was, unlike append.
  const opened = await openDeck(await readMarker(first));
  for (const marker of others) await appendPptxFirstSlide(opened, await readMarker(marker));
  const old = view.session;
  // A view that has a deck keeps its session object, which other views may share. One without a
  // deck gets a new session around the opened pages.
  const session = old ?? newSession(view.page.id, "", opened, 0);
  await afterSaves(session, async () => {
    if (old) {
      // Leaving the deck and recording the undo step both need the old slides and path, so they
      // come before the assignment below replaces them.
      await leaveDeck(old);
      pushUndo(old);
    }
    // The empty path cuts the tie to the old file. The channel then has persistGeneratedDeck find
    // a file for the deck, so the old one is not overwritten.
    const fresh = { wcId: view.page.id, path: "", opened, opLog: [], transformPreview: false };
    const forgotten = {
      masterEdit: undefined,
      unconfirmed: undefined,
      ahead: nothingAhead,
      roomSteps: noSteps,
    };
    // Written into the existing object, not a copy, so whoever holds the session sees the new
    // deck. Edits half done or not yet confirmed belonged to the old slides and are dropped with
    // them.
    Object.assign(session, { ...fresh, ...forgotten });
    view.session = session;
    markChanged(session);
    scheduleDeckBroadcast(session);
  });
  return { session };
}
