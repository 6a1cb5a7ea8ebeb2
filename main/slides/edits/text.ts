/** The channels that change words, and how they stand. */

import type { Requests } from "../../../bridge/define.ts";
import { recordOf } from "../../common/loose-values.ts";
import type { Paragraph } from "../../deck/model/index.ts";
import { findElementByRef } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyDirectly, checkedOp } from "../session/apply.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { type SlidesSession, slideAt } from "../session/session.ts";
import { editSlide, opOn } from "./requests.ts";

/** Elements that refuse the format are passed over. */
function formatEach(op: string, field: string) {
  // Makes a handler that sends one op for each element. What the request holds besides the address
  // is the patch: sourceIds a and b with bold: true give two ops, each with { font: { bold: true }
  // } when the field is "font".
  return (
    session: SlidesSession,
    request: { slideIndex: number; sourceIds: string[]; groupId?: string },
  ) => {
    const { slideIndex, sourceIds, groupId, ...patch } = request;
    const ops = sourceIds.map(sourceId =>
      opOn({ slideIndex, sourceId, groupId }, op, { [field]: patch }),
    );
    // With "per_op" each element stands for itself, so a refusal does not take the format from the
    // others. The slide is drawn once, after all ops.
    const applied = applyDirectly(session, { ops, isolation: "per_op" });
    return applied && renderSessionSlide(session, slideIndex);
  };
}

/** The paragraphs of a shape or cell; those of a shape without text are the one that its first text will be. */
export function readText(
  session: SlidesSession,
  { slideIndex, sourceId, groupId, cell, inMaster }: Parameters<Requests["slides:get-text"]>[0],
): Paragraph[] | null {
  // Without an open master there is no slide here, and the answer is null as for an element that
  // is not found.
  const slide = inMaster ? session.masterEdit?.slide : slideAt(session, slideIndex);
  const top = slide && findElementByRef(slide, groupId ?? sourceId);
  // A child is sought by its id among the direct children of its group, which is itself found by
  // groupId. Where that reference leads to something other than a group, the element found is used
  // as it is.
  const element =
    groupId && top?.type === "group" ? top.children.find(({ id }) => id === sourceId) : top;
  if (element?.type === "table") {
    // A table has no text of its own: without a cell, or with one outside the grid, the answer is
    // null. A cell without text gives one empty paragraph, so that there is something to type
    // into.
    const found = cell && element.rows[cell.row]?.[cell.col];
    return found ? (found.text?.paragraphs ?? [{ runs: [] }]) : null;
  }
  if (element?.type !== "text" && element?.type !== "shape") return null;
  if (element.text?.paragraphs.length) return element.text.paragraphs;
  // The empty paragraph is centred in a plain shape, but not in a placeholder or a text box.
  return [{ runs: [], ...(!element.placeholder && !element.txBox && { align: "center" }) }];
}

export const textChannels = {
  "slides:get-text": readText,

  "slides:edit-text"(session, request) {
    const ops = [opOn(request, "setText", { paragraphs: request.paragraphs })];
    return applyDirectly(session, { ops }) && renderSessionSlide(session, request.slideIndex);
  },

  "slides:set-element-font": formatEach("setFont", "font"),
  "slides:set-element-paragraph-format": formatEach("setParagraphFormat", "format"),

  "slides:set-text-anchor": (session, request) =>
    editSlide(session, request, "setTextAnchor", { anchor: request.anchor }),

  "slides:set-text-body-props": (session, request) =>
    editSlide(session, request, "setTextBodyProps", { props: request.props }),

  async "slides:find-replace"(session, request) {
    const record = checkedOp(session, { ...request, op: "findReplace" });
    // No record means that nothing was applied, so there are no slides to show. Otherwise all are
    // drawn, since the op is not bound to the slide in view.
    if (!record) return { count: 0, slides: null };
    return { count: Number(recordOf(record.after).count), slides: await renderAllSlides(session) };
  },
} satisfies DeckChannels;
