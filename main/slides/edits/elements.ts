/** The channels that make, place, arrange and remove elements. */
import type { AtWidth, OnElement, PixelBox } from "../../../bridge/records/slides-edits.ts";
import type { Box } from "../../deck/model/index.ts";
import { applyOps, type EditOp, resolveGroupChildId } from "../../deck/ops/index.ts";
import { findGroupChild, materializeSlide } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import {
  applyDirectly,
  applyOp,
  applyOpsChecked,
  checkedOp,
  isApplied,
  refusalsOf,
} from "../session/apply.ts";
import { noteBeginning } from "../session/before-room.ts";
import { inOneStep } from "../session/history.ts";
import { tidyAfter } from "../session/refit.ts";
import { renderSessionSlide } from "../session/scenes.ts";
import { markChanged, type SlidesSession, selectedElements, slideAt } from "../session/session.ts";
import { boxOf, editSlide, opOn, sceneWithId, strokeOf, toEmu } from "./requests.ts";

/**
 * Pixel boxes are converted to EMU at the request's width, become ops on the session's deck, and
 * the reply is a newly rendered slide, or null when nothing was applied. Moves, resizes and shape
 * adjustments go through drag, which uses session.transformPreview to tell whether a drag is
 * already open and so needs no new undo step. Previews apply through applyQuietly, the final
 * request through applyOp. Children of groups first get their box mapped into the group's own
 * coordinate space by childBoxOf. Handlers that make an element also reply with its id, which
 * exists only after the op has run.
 */
export const elementChannels = {
  "slides:edit-transform"(session, request) {
    const { groupId, preview, rotationDeg: rotDeg } = request;
    // A child's pixels are relative to its group's corner, so they need the group's scale and
    // origin as well as the plain conversion to EMU. An unknown group or child gives undefined
    // here, and the request ends with null before any op is made.
    const box = groupId ? childBoxOf(session, request, groupId) : boxOf(session, request);
    if (!box) return null;
    const op = opOn(request, "setTransform", {
      box,
      rotDeg,
      ...(!groupId && { resizeTableGrid: true }),
    });
    return drag(session, request, op, preview ? applyQuietly : applyOp);
  },

  "slides:set-shape-adjust": (session, request) =>
    drag(session, request, opOn(request, "setShapeAdjust", { adjust: request.adjust }), applyOp),

  "slides:batch-edit-transform"(session, { slideIndex, fitWidthPx, items }) {
    // The width is given once for the whole batch, so it is merged into each item before its box
    // is converted. All ops then travel in one transaction.
    const ops = items.map(item =>
      opOn({ slideIndex, sourceId: item.sourceId }, "setTransform", {
        box: boxOf(session, { ...item, fitWidthPx }),
        rotDeg: item.rotationDeg,
      }),
    );
    return applyOpsChecked(session, { ops }) && renderSessionSlide(session, slideIndex);
  },

  "slides:edit-connector-endpoints"(session, request) {
    const { x1Px, y1Px, x2Px, y2Px, start, end } = request;
    const point = (x: number, y: number) => ({
      x: toEmu(session, request, x),
      y: toEmu(session, request, y),
    });
    const ends = { p1: point(x1Px, y1Px), p2: point(x2Px, y2Px), start, end };
    return editSlide(session, request, "setConnectorEndpoints", ends);
  },

  "slides:add-element"(session, request) {
    const { slideIndex, kind, text, fillColor: fill } = request;
    // Each line becomes a paragraph of one run: "a\nb" gives two paragraphs. Empty text gives
    // undefined, and these lines are used only when the request brings no paragraphs of its own.
    const lines = text ? text.split("\n").map(line => ({ runs: [{ text: line }] })) : undefined;
    const op = opOn({ slideIndex }, "addElement", {
      kind,
      offset: boxOf(session, request),
      paragraphs: request.paragraphs?.length ? request.paragraphs : lines,
      fill,
      stroke: strokeOf(request.stroke),
    });
    if (!checkedOp(session, op)) return null;
    // Only when it is read does its text get the theme's font and colour.
    const slide = materializeSlide(session.opened, slideIndex);
    // The new element is taken to be the last of the slide's elements, so its id must be read
    // before anything else is added. If the slide can't be read, the id is undefined and the reply
    // is null.
    return sceneWithId(session, slideIndex, slide?.elements.at(-1)?.id);
  },

  "slides:delete-element": (session, request) =>
    applyDirectly(session, { ops: [opOn(request, "deleteElement")] }) &&
    renderSessionSlide(session, request.slideIndex),

  "slides:flip-elements": (session, request) =>
    editSlide(session, request, "flipElements", { els: request.sourceIds, axis: request.axis }),

  "slides:reorder-element": (session, request) =>
    editSlide(session, request, "reorderElement", { dir: request.dir }),

  async "slides:group-elements"(session, request) {
    const { slideIndex } = request;
    const els = selectedElements(session, request).map(({ id }) => id);
    const record = checkedOp(session, opOn({ slideIndex }, "groupElements", { els }));
    // When grouping is refused there is no created id, so sceneWithId gives null without rendering
    // and the next line passes that on.
    const made = await sceneWithId(session, slideIndex, record?.created?.[0]);
    return made && { slide: made.slide, groupId: made.sourceId };
  },

  "slides:ungroup-element": (session, request) => editSlide(session, request, "ungroupElement"),

  "slides:change-shape": (session, request) =>
    editSlide(session, request, "setShapeGeometry", { prst: request.prst }),
} satisfies DeckChannels;

type DragRequest = OnElement & { groupId?: string; preview?: boolean; alone?: boolean };

/** A request of a drag: all of them together are one step of undo, which the first one takes. */
function drag(
  session: SlidesSession,
  { slideIndex, sourceId, groupId, preview, alone }: DragRequest,
  op: EditOp,
  apply: (session: SlidesSession, op: EditOp) => object | null,
) {
  // Refusals are looked up before a step is opened, so a refused op leaves both the undo history
  // and transformPreview as they were.
  if (refusalsOf(session, { ops: [op] })) return null;
  const isUnderWay = session.transformPreview;
  // Only the first request of a drag opens a step; later ones apply straight into it, or each
  // mouse move would need its own undo.
  const applied = isUnderWay ? apply(session, op) : inOneStep(session, () => apply(session, op));
  // A failed first preview leaves the flag false, so the next request opens a step itself. Once a
  // drag is under way, a failed preview keeps it open, and a request without preview closes it.
  session.transformPreview = preview === true && (isUnderWay || applied !== null);
  const only = alone ? groupId || sourceId : undefined;
  return applied && renderSessionSlide(session, slideIndex, only);
}

/** Nobody else hears of the places that an element passes. */
function applyQuietly(session: SlidesSession, op: EditOp): object | null {
  // This must come before applyOps, while the deck is still unchanged. If the op then fails, the
  // session is neither tidied nor marked as changed.
  noteBeginning(session);
  const result = applyOps(session.opened, { ops: [op] });
  if (!isApplied(result)) return null;
  tidyAfter(session, result.records);
  markChanged(session);
  return result;
}

/** A box relative to its group's corner, as scenes have it, in the space of the group's children. */
function childBoxOf(
  session: SlidesSession,
  request: OnElement & AtWidth & PixelBox,
  groupId: string,
): Box | undefined {
  const slide = slideAt(session, request.slideIndex);
  const child = slide && resolveGroupChildId(slide, groupId, request.sourceId);
  const group = slide && child && findGroupChild(slide, groupId, child)?.grp;
  if (!group) return undefined;
  const { offset } = group.transform;
  // Without a child space the group's own box serves as one, which makes both scales 1 and leaves
  // only the shift.
  const space = group.childOffset ?? offset;
  // With a group 400 wide on the slide and a child space 200 wide, across is 2, so 50 pixels on
  // screen become 25 in the child space. A zero width on either side falls back to 1, which avoids
  // dividing by zero here or in the box below.
  const across = (space.cx && offset.cx / space.cx) || 1;
  const down = (space.cy && offset.cy / space.cy) || 1;
  const emu = (pixels: number) => toEmu(session, request, pixels);
  return {
    x: emu(request.xPx / across) + space.x,
    y: emu(request.yPx / down) + space.y,
    cx: emu(request.wPx / across),
    cy: emu(request.hPx / down),
  };
}
