/** The channels that make and change charts and diagrams. */
import type { ChartRequest } from "../../../bridge/records/slides-edits.ts";
import { warnBefore } from "../../common/documents/index.ts";
import { defined } from "../../common/values.ts";
import { CHART_MARKER, findElementByRef, readChartData } from "../../deck/writers/index.ts";
import type { DeckChannels } from "../channels.ts";
import { dialogParentWindow } from "../dialogs.ts";
import { slidesMessage } from "../messages/index.ts";
import { applyOpsChecked } from "../session/apply.ts";
import { type SlidesSession, slideAt } from "../session/session.ts";
import { chartColorSchemes, colorsOfScheme } from "./chart-colors.ts";
import { boxOf, editAndReadAgain, insertElement, opOn } from "./requests.ts";

/**
 * Adding goes straight to insertElement; changing sends a patch as a single setChart through
 * editAndReadAgain.
 */
export const chartChannels = {
  "slides:add-chart"(session, request) {
    const { kind, title, categories, series } = request;
    const chart = { ...kindOf(kind), title, categories, series, offset: boxOf(session, request) };
    return insertElement(session, request, "addChart", chart);
  },

  "slides:add-smartart"(session, request) {
    const diagram = {
      layout: request.layout,
      items: request.items,
      offset: boxOf(session, request),
    };
    return insertElement(session, request, "addSmartArt", diagram);
  },

  async "slides:edit-chart"(session, request) {
    const slide = slideAt(session, request.slideIndex);
    const element = slide && findElementByRef(slide, request.sourceId);
    // A chart counts as foreign when its description isn't our marker. An element that isn't found
    // isn't foreign, so no question is asked for it.
    const isForeign = element?.type === "chart" && element.descr !== CHART_MARKER;
    // Asked before the patch is built or applied, so a refusal answers null and leaves the deck as
    // it was.
    if (isForeign && !(await confirmSimplify(session))) return null;
    const op = opOn(request, "setChart", { patch: patchOf(session, request) });
    return editAndReadAgain(session, request, [op], applyOpsChecked);
  },

  "slides:get-chart-data"(session, slideIndex, sourceId) {
    const slide = slideAt(session, slideIndex);
    return slide ? readChartData(slide, sourceId) : null;
  },

  "slides:chart-color-schemes": ({ opened }) => chartColorSchemes(opened),
} satisfies DeckChannels;

/**
 * "barH" is no kind of its own in the deck: it becomes kind "bar" with barDir "bar".
 */
const kindOf = (kind: string) => (kind === "barH" ? { kind: "bar", barDir: "bar" } : { kind });

/**
 * slideIndex and sourceId only say where the chart is, so they are kept out of the patch.
 */
function patchOf({ opened }: SlidesSession, request: ChartRequest): object {
  const { slideIndex, sourceId, kind, colorScheme, legendPos, ...asGiven } = request;
  // The fields below win over those given. An unknown scheme key and an empty legendPos both
  // become undefined, while the key "default" yields an empty list.
  return defined({
    ...asGiven,
    ...(kind && kindOf(kind)),
    colorScheme: colorScheme ? colorsOfScheme(opened, colorScheme) : undefined,
    legendPos: legendPos || undefined,
  });
}

/**
 * The box belongs to the window that edits the deck, or to the focused one when the deck has no
 * editor view.
 */
function confirmSimplify(session: SlidesSession): Promise<boolean> {
  return warnBefore(dialogParentWindow(session), {
    message: slidesMessage("chartSimplifyTitle"),
    detail: slidesMessage("chartSimplifyBody"),
    goOn: slidesMessage("chartSimplifyOk"),
  });
}
