/** The channels that change words, and how they stand. */
import { recordOf } from "../../common/loose-values.ts";
import type { DeckChannels } from "../channels.ts";
import { type Applied, applyDirectly, applyOpsChecked, checkedOp } from "../session/apply.ts";
import { tidyAfter } from "../session/refit.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import type { SlidesSession } from "../session/session.ts";
import { editSlide, opOn } from "./requests.ts";

function refitted(session: SlidesSession, slideIndex: number, result: Applied | null) {
  if (!result) return null;
  tidyAfter(session, result.records);
  return renderSessionSlide(session, slideIndex);
}

/** Elements that refuse the format are passed over. */
function formatEach(op: string, field: string) {
  return (
    session: SlidesSession,
    request: { slideIndex: number; sourceIds: string[]; groupId?: string },
  ) => {
    const { slideIndex, sourceIds, groupId, ...patch } = request;
    const ops = sourceIds.map(sourceId =>
      opOn({ slideIndex, sourceId, groupId }, op, { [field]: patch }),
    );
    return refitted(session, slideIndex, applyDirectly(session, { ops, isolation: "per_op" }));
  };
}

export const textChannels: DeckChannels = {
  "slides:edit-text"(session, request) {
    const ops = [opOn(request, "setText", { paragraphs: request.paragraphs })];
    return refitted(session, request.slideIndex, applyDirectly(session, { ops }));
  },

  "slides:set-element-font": formatEach("setFont", "font"),
  "slides:set-element-paragraph-format": formatEach("setParagraphFormat", "format"),

  "slides:set-text-anchor": (session, request) =>
    editSlide(session, request, "setTextAnchor", { anchor: request.anchor }),

  "slides:set-text-body-props"(session, request) {
    const ops = [opOn(request, "setTextBodyProps", { props: request.props })];
    return refitted(session, request.slideIndex, applyOpsChecked(session, { ops }));
  },

  async "slides:find-replace"(session, request) {
    const record = checkedOp(session, { ...request, op: "findReplace" });
    if (!record) return { count: 0, slides: null };
    return { count: Number(recordOf(record.after).count), slides: await renderAllSlides(session) };
  },
};
