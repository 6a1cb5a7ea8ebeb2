/** The channels for the list of slides, their layouts and sections, and what holds for the whole deck. */
import type { AddedSlide } from "../../../bridge/records/slides-structure.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import {
  builtinLayoutOffers,
  listLayouts,
  masterOfSlide,
  onlyBuiltinLayouts,
  readSections,
  type ThemeChanges,
} from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyAndLog, applyDirectly, checkedOp, refusalsOf } from "../session/apply.ts";
import { inOneStep } from "../session/history.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, type SlidesSession } from "../session/session.ts";
import { editDeck, editSlide, opOn } from "./requests.ts";

/**
 * Changes to the list of slides go through checked or direct ops and reply with all slides
 * rendered again, since one change can shift the others. Adding also tells where the new slide
 * stands, and moving slides or sections returns the sections read after the op. Section edits
 * reply with the sections alone. A new width is kept only once the op has been applied, so a
 * refused request leaves the session's width as it was.
 */
export const slideChannels = {
  "slides:add-slide": (session, request) =>
    addSlide(session, request, target =>
      checkedOp(session, { op: "duplicateSlide", target, clearText: request.clearText === true }),
    ),
  "slides:add-blank-slide": (session, request) =>
    addSlide(session, request, target => checkedOp(session, { op: "addBlankSlide", target })),
  "slides:add-slide-with-layout": (session, request) =>
    addSlide(session, request, target =>
      applyDirectly(session, {
        ops: [{ op: "addSlideWithLayout", target, layoutPath: request.layoutPath }],
      }),
    ),

  "slides:delete-slide": (session, slideIndex) =>
    editDeck(session, opOn({ slideIndex }, "deleteSlide")),
  "slides:move-slide": (session, { fromIndex: slideIndex, toIndex: to }) =>
    reorder(session, opOn({ slideIndex }, "moveSlide", { to })),
  "slides:set-hidden": (session, request) =>
    editSlide(session, request, "setHidden", { hidden: request.hidden }),

  "slides:get-layouts"({ opened }, slideIndex = -1) {
    const { archive, deck } = opened;
    // Without a slide index, -1 is passed on to masterOfSlide. The layouts found come first in the
    // reply, and built-in offers follow only if onlyBuiltinLayouts holds for them.
    const own = listLayouts(archive, masterOfSlide(opened, slideIndex));
    const names = new Set(own.map(({ name }) => name));
    const offers = onlyBuiltinLayouts(own) ? builtinLayoutOffers(deck.size, names) : [];
    return { layouts: [...own, ...offers], size: { ...deck.size } };
  },
  "slides:set-slide-layout": (session, { slideIndex, layoutPath }) =>
    applyDirectly(session, { ops: [opOn({ slideIndex }, "setSlideLayout", { layoutPath })] }) &&
    renderSessionSlide(session, slideIndex),

  "slides:get-sections": ({ opened }) => readSections(opened),
  "slides:set-sections": (session, sections) =>
    applySectionOp(session, "setSections", { sections }),
  "slides:add-section": (session, request) => applySectionOp(session, "addSection", request),
  "slides:rename-section": (session, request) => applySectionOp(session, "renameSection", request),
  "slides:remove-section": (session, request) => applySectionOp(session, "removeSection", request),
  "slides:move-section": (session, { id, dir }) => reorder(session, { op: "moveSection", id, dir }),

  "slides:get-slide-size": ({ opened }) => ({ ...opened.deck.size }),
  "slides:set-slide-size": (session, { cx, cy }) =>
    editDeck(session, { op: "setSlideSize", cx, cy }),
  "slides:apply-header-footer": (session, { fitWidthPx, ...settings }) =>
    editDeck(session, { op: "applyHeaderFooter", settings }, fitWidthPx),

  "slides:apply-theme"(session, { fitWidthPx, ...theme }) {
    // The width concerns only rendering, so it is kept out of the op. The op's name comes after
    // the spread so that no field of the theme can replace it.
    const transaction = { ops: [{ ...theme, op: "applyTheme" }] };
    // Asked before inOneStep, so a refused theme never opens a step. The variable is assigned
    // again inside the callback, because failures can also turn up while applying.
    let failures = refusalsOf(session, transaction);
    const changes =
      !failures &&
      inOneStep(session, () => {
        const result = applyAndLog(session, transaction);
        failures = result.failures;
        const counts = result.records?.[0]?.after as ThemeChanges | undefined;
        // If every count is zero the callback gives null, as for an edit that did nothing; a
        // single count above zero is enough to return them.
        return counts && Object.values(counts).some(Boolean) ? counts : null;
      });
    // The page can tell the two outcomes apart: a refusal or failure gives an error text, while a
    // theme that changed nothing gives null.
    if (failures) return { error: failures[0]?.error ?? "applyTheme failed" };
    if (!changes) return null;
    keepWidth(session, fitWidthPx);
    return renderAllSlides(session);
  },
} satisfies DeckChannels;

async function addSlide(
  session: SlidesSession,
  { sourceIndex, fitWidthPx }: { sourceIndex: number; fitWidthPx: number },
  add: (target: { slide: number }) => object | null,
): Promise<AddedSlide> {
  // Worked out before the slide is added, because afterwards the deck is no longer empty. Adding
  // after source 2 gives 3; in an empty deck the new slide gets 0 whatever the source index.
  const index = session.opened.deck.slides.length ? sourceIndex + 1 : 0;
  if (!add({ slide: sourceIndex })) return null;
  keepWidth(session, fitWidthPx);
  return { slides: await renderAllSlides(session), index };
}

async function reorder(session: SlidesSession, op: EditOp) {
  // editDeck gives either null at once or a promise of the slides, and await takes both. The
  // sections are read only after the op, so they match the new order.
  const slides = await editDeck(session, op);
  return slides && { slides, sections: readSections(session.opened) };
}

function applySectionOp(session: SlidesSession, op: string, fields: object) {
  // The op's name follows the spread, so a field called op in the request can't change which op
  // runs. A refused op gives null instead of the unchanged sections.
  return checkedOp(session, { ...fields, op }) && readSections(session.opened);
}
