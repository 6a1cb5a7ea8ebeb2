/** The channels for what goes with a slide without being drawn: notes, comments, links, its transition and animations. */
import { userInfo } from "node:os";
import { lookup } from "../../common/values.ts";
import type { SlideElement, SlideModel } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import type { PptxArchive } from "../../deck/reader/index.ts";
import { type ToldSlide, toldSlide } from "../../deck/told/index.ts";
import {
  advanceTimeOf,
  elementShapeId,
  getShapeLink,
  listRunLinks,
  listShapeLinks,
  readComments,
  readHeaderFooter,
  readSlideAnimations,
  readSlideTransition,
  readSpeakerNotes,
} from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { slidesMessage } from "../messages/index.ts";
import { applyOpsChecked } from "../session/apply.ts";
import { type SlidesSession, slideAt } from "../session/session.ts";
import { editSlide, opOn, slidesMeant } from "./requests.ts";

/**
 * Reads are mostly built with about, which finds the slide and gives a fixed answer when there is
 * none. Writes go through applies, which reduces the outcome to true or false, though comment
 * edits reply with the fresh list and links with the rendered slide. Elements are known to the
 * page by sourceId, so links and animations, which come from the deck with other ids, are
 * translated on the way out.
 */
const typeLabels = {
  text: "labelTextBox",
  shape: "labelShape",
  picture: "labelPicture",
  group: "labelGroup",
  table: "labelTable",
  chart: "labelChart",
} as const;

/** A question about one slide, with the answer for a slide that the deck lacks. */
function about<T>(missing: NoInfer<T>, read: (slide: SlideModel, archive: PptxArchive) => T) {
  // The answer's type is inferred from read alone, because missing is marked NoInfer; a bare [] or
  // null must therefore fit what the reader returns.
  return (session: SlidesSession, slideIndex: number): T => {
    const slide = slideAt(session, slideIndex);
    return slide ? read(slide, session.opened.archive) : missing;
  };
}

/**
 * However many ops are given, they form one transaction with one outcome.
 */
const applies = (session: SlidesSession, ...ops: EditOp[]) =>
  applyOpsChecked(session, { ops }) !== null;

/**
 * Shared by the read channel and by adding and deleting, which call it after their op so that the
 * reply holds the list as it now stands.
 */
const commentsOf = about([], (slide, archive) => readComments(archive, slide.path));

/**
 * Only the name of the id changes, from elementId to sourceId; the other fields of the link pass
 * through.
 */
const bySourceId = <Link extends { elementId: string }>({ elementId, ...link }: Link) => ({
  sourceId: elementId,
  ...link,
});

/**
 * A null or empty reply can mean a missing slide as well as a slide without the detail. For
 * get-told the answers keep the order of the indices asked for, with null in the place of a slide
 * that the deck lacks.
 */
export const slideDetailChannels = {
  "slides:get-notes": about("", (slide, archive) => readSpeakerNotes(archive, slide.path)),
  "slides:set-notes": (session, { slideIndex, text }) =>
    applies(session, opOn({ slideIndex }, "setNotes", { text })),

  "slides:get-comments": commentsOf,
  "slides:add-comment": (session, { slideIndex, text }) =>
    applies(session, opOn({ slideIndex }, "addComment", { author: osUserName(), text }))
      ? commentsOf(session, slideIndex)
      : null,
  "slides:delete-comment": (session, { slideIndex, authorId, idx }) =>
    applies(session, opOn({ slideIndex }, "deleteComment", { authorId, idx }))
      ? commentsOf(session, slideIndex)
      : null,

  "slides:set-link": (session, request) =>
    editSlide(session, request, "setLink", { link: request.target }),
  "slides:get-link": ({ opened }, slideIndex, sourceId) =>
    getShapeLink(opened, slideIndex, sourceId),
  "slides:get-slide-links": ({ opened }, index) => listShapeLinks(opened, index).map(bySourceId),
  "slides:get-run-links": ({ opened }, index) => listRunLinks(opened, index).map(bySourceId),

  "slides:get-header-footer": about(
    { footer: null, slideNum: false, date: null },
    readHeaderFooter,
  ),

  "slides:get-transition": about("none", readSlideTransition),
  "slides:set-transition"(session, request) {
    // An index of -1 means all slides, which gives one op for each of them in a single
    // transaction.
    const slides = slidesMeant(session, request);
    return applies(session, ...slides.map(on => opOn(on, "setTransition", { kind: request.kind })));
  },
  "slides:get-advance-time": about<number | null>(null, slide => advanceTimeOf(slide.bodySuffix)),
  "slides:set-advance-times"(session, { times }) {
    // Times for slides that the deck lacks are dropped first, so they can't stop the rest. With
    // three slides, times for indices 1 and 7 leave only the one for 1.
    const known = times.filter(({ slideIndex }) => slideAt(session, slideIndex));
    return applies(session, ...known.map(time => opOn(time, "setAdvanceTime", { ms: time.ms })));
  },

  "slides:get-animations": about([], slide =>
    readSlideAnimations(slide).flatMap(({ spid, isControl, ...entry }) => {
      // Animations name their target by shape id, so it is matched against the slide's own
      // elements to find the id that the page uses. Entries without a match, and those marked
      // isControl, are left out of the reply.
      const element = slide.elements.find(one => elementShapeId(one) === spid);
      return element && !isControl
        ? [{ sourceId: element.id, targetName: nameOf(element), ...entry }]
        : [];
    }),
  ),
  "slides:set-animations": (session, { slideIndex, items }) =>
    applies(session, opOn({ slideIndex }, "setAnimations", { items })),
  "slides:get-told": (session, slideIndices) =>
    slideIndices.map(index => about<ToldSlide | null>(null, toldSlide)(session, index)),
  "slides:get-shape-keys": about([], ({ elements }) =>
    elements.map(one => ({ sourceId: one.id, spid: elementShapeId(one), name: one.name ?? "" })),
  ),
} satisfies DeckChannels;

function nameOf({ name, type }: SlideElement): string {
  // An empty name counts as no name. A type without an entry in typeLabels gets the general object
  // label.
  return name || slidesMessage(lookup(typeLabels, type) ?? "labelObject");
}

/**
 * Node's userInfo throws when the system has no entry for the current user, as can happen in
 * containers. A comment needs an author all the same, so that case and an empty name both give
 * "User".
 */
function osUserName(): string {
  try {
    return userInfo().username || "User";
  } catch {
    return "User";
  }
}
