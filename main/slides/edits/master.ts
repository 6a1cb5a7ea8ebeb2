/** The master view: masters and layouts are shown and edited in the place of the slides, for all views of the deck. */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { MasterItem } from "../../../bridge/records/slides-edits.ts";
import { listMastersAndLayouts, loadMasterOrLayoutView } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyAndLog, applyOpsChecked, type Transaction } from "../session/apply.ts";
import { pushUndo } from "../session/history.ts";
import { renderAllSlides, renderModel } from "../session/scenes.ts";
import { keepWidth, type SlidesSession } from "../session/session.ts";
import { boxOf, fillOf, strokeOf } from "./requests.ts";

/**
 * Keeps one open master or layout in session.masterEdit, the model that both edits and rendering
 * use. Entering lists and renders all of them and opens the first if none is open; opening another
 * replaces the model, and closing drops it and renders the slides again. Edits go through
 * applyMasterOp, which needs an open view and answers null without one. Transform previews change
 * the open model directly, and the request that ends the drag applies a real op.
 */
export const masterChannels = {
  async "slides:master-enter"(session, fitWidthPx) {
    keepWidth(session, fitWidthPx);
    const items: MasterItem[] = [];
    for (const entry of listMastersAndLayouts(session.opened.archive)) {
      const { partPath } = entry;
      // The open view is rendered from the session's model rather than loaded again, so the list
      // agrees with what is being edited.
      const open = session.masterEdit?.partPath === partPath ? session.masterEdit.slide : undefined;
      const slide = open ?? loadMasterOrLayoutView(session.opened.archive, partPath);
      if (!slide) continue;
      // Only the first entry that loads can become the open one, and ??= leaves a view that is
      // already open in place.
      if (items.length === 0) session.masterEdit ??= { partPath, slide };
      items.push({ ...entry, slide: await renderModel(session, slide) });
      // Waiting for the next turn of the event loop between renders lets other work of the process
      // run while a long list is made.
      await nextTurn();
    }
    return items.length > 0 ? { items } : null;
  },

  "slides:master-open"(session, partPath) {
    const { archive } = session.opened;
    // Only a path that the deck lists is loaded; any other gives null and leaves the current view
    // open.
    const isListed = listMastersAndLayouts(archive).some(entry => entry.partPath === partPath);
    const slide = isListed && loadMasterOrLayoutView(archive, partPath);
    if (!slide) return null;
    session.masterEdit = { partPath, slide };
    return renderMasterView(session);
  },

  "slides:master-close"(session) {
    delete session.masterEdit;
    return renderAllSlides(session);
  },

  "slides:master-edit-text": (session, { sourceId, paragraphs }) =>
    applyMasterOp(session, sourceId, "setText", { paragraphs }),
  "slides:master-edit-fill": (session, { sourceId, fill }) =>
    applyMasterOp(session, sourceId, "setFill", { fill: fillOf(fill) }),
  "slides:master-edit-stroke": (session, { sourceId, stroke }) =>
    applyMasterOp(session, sourceId, "setStroke", { stroke: strokeOf(stroke) }),
  "slides:master-delete-element": (session, { sourceId }) =>
    applyMasterOp(session, sourceId, "deleteElement", {}),

  "slides:master-edit-transform"(session, request) {
    const { sourceId, rotationDeg: rotDeg, preview } = request;
    const element = session.masterEdit?.slide.elements.find(({ id }) => id === sourceId);
    if (!element) return null;
    const box = boxOf(session, request);
    // The old flag must be read before the next line overwrites it, since it tells whether an
    // earlier preview has already pushed the undo step.
    const isUnderWay = session.transformPreview;
    session.transformPreview = preview === true;
    if (!preview) {
      // After previews the undo step exists, so the final op is applied through withinStep to keep
      // the drag a single step. Without previews the checked apply is used.
      const apply = isUnderWay ? withinStep : applyOpsChecked;
      return applyMasterOp(session, sourceId, "setTransform", { box, rotDeg }, apply);
    }
    // An op would read all slides again at every step.
    if (!isUnderWay) pushUndo(session);
    // Rotation is stored in 60,000ths of a degree, so 90 degrees become 5,400,000. The transform
    // is replaced on the element of the open model, which the next line renders.
    element.transform = { ...element.transform, offset: box, rot: Math.round(rotDeg * 60_000) };
    return renderMasterView(session);
  },
} satisfies DeckChannels;

function renderMasterView(session: SlidesSession) {
  return session.masterEdit ? renderModel(session, session.masterEdit.slide) : null;
}

/**
 * Turns a result without records into null, so that applyMasterOp can treat it like the result of
 * applyOpsChecked.
 */
function withinStep(session: SlidesSession, transaction: Transaction): object | null {
  return applyAndLog(session, transaction).records ?? null;
}

function applyMasterOp(
  session: SlidesSession,
  el: string,
  op: string,
  fields: object,
  apply: typeof withinStep = applyOpsChecked,
) {
  if (!session.masterEdit) return null;
  const { partPath: part, slide } = session.masterEdit;
  const ops = [{ op, target: { part, el }, ...fields }];
  // The open model is handed along under its part's path, so the ops have the view being edited
  // for their target part.
  return apply(session, { ops, parts: new Map([[part, slide]]) }) && renderMasterView(session);
}
