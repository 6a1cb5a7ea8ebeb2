import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import {
  type ChartElement,
  type ElementAnchor,
  newElementId,
  type PassthroughElement,
  type PassthroughKind,
  type TableElement,
} from "../../model/index.ts";
import { parseChartEx } from "../chart/chart-ex.ts";
import { parseChartSpace } from "../chart/chart-space.ts";
import { readChartUserLines } from "../chart/user-lines.ts";
import type { SlideReadContext } from "../context.ts";
import { readFill } from "../paint/fill.ts";
import { readSmartArtPreview } from "../smartart/preview.ts";
import { readTable } from "../table/table.ts";
import { defined, flag, notEmpty } from "../values.ts";
import { objectIn, readObjectPreview } from "./object-preview.ts";
import { parseXfrm } from "./transform.ts";

/** What a frame may hold, by a part of its content's type; the first that fits names the kind. */
const kinds: readonly (readonly [type: string, kind: PassthroughKind])[] = [
  ["/table", "table"],
  ["/chart", "chart"],
  ["/diagram", "smartart"],
  ["SmartArt", "smartart"],
  ["/ole", "ole"],
];

/** Reads a p:graphicFrame: a table, a chart, or something that is kept as it is, with a preview when there is one. */
export function readGraphicFrame(
  frame: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): TableElement | ChartElement | PassthroughElement {
  ctx.budget?.keepToTime();
  const data = firstChild(frame, "a:graphic", "a:graphicData");
  const type = data?.attributes.uri ?? "";
  const kind = kinds.find(([part]) => type.includes(part))?.[1] ?? "unknown";
  const table = kind === "table" && firstChild(data, "a:tbl");
  const read =
    (table && readTable(frame, table, anchor, ctx)) ||
    (kind === "chart" && readChart(frame, data, anchor, ctx));
  if (read) return read;
  const transform = parseXfrm(firstChild(frame, "p:xfrm"));
  return defined<PassthroughElement>({
    id: newElementId("gf"),
    type: "passthrough",
    anchor,
    transform,
    kind,
    formula: flag(/^(Equation|MathType)\b/.test(objectIn(data)?.attributes.progId ?? "")),
    previewShapes:
      kind === "smartart" ? readSmartArtPreview(data, transform.offset, ctx) : undefined,
    previewPicture: kind === "ole" ? readObjectPreview(data, anchor, transform, ctx) : undefined,
  });
}

function readChart(
  frame: XmlElement,
  data: XmlElement | undefined,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): ChartElement | undefined {
  const properties = firstChild(frame, "p:nvGraphicFramePr", "p:cNvPr")?.attributes;
  const extendedXml = ctx.chartXmls?.get(relationOf(firstChild(data, "cx:chart")));
  const extended =
    extendedXml === undefined ? undefined : parseChartEx(extendedXml, ctx.theme, ctx.budget);
  const chart = extended ?? readChartPart(relationOf(firstChild(data, "c:chart")), ctx);
  if (!chart) return undefined;
  return defined<ChartElement>({
    id: newElementId("chart"),
    type: "chart",
    anchor,
    transform: parseXfrm(firstChild(frame, "p:xfrm")),
    name: properties?.name,
    descr: extended ? undefined : notEmpty(properties?.descr),
    chart,
  });
}

function relationOf(chart: XmlElement | undefined): string {
  return chart?.attributes["r:id"] ?? "";
}

function readChartPart(relation: string, ctx: SlideReadContext): ChartElement["chart"] | undefined {
  const xml = ctx.chartXmls?.get(relation);
  if (xml === undefined) return undefined;
  // Pictures inside the chart are named by the chart part.
  const inChart = { ...ctx, mediaRels: ctx.chartMediaRels?.get(relation) };
  const chart = parseChartSpace(
    xml,
    ctx.theme,
    properties => readFill(properties, inChart),
    ctx.budget,
  );
  const userShapes = ctx.chartUserShapes?.get(relation);
  ctx.budget?.spendOnXml(userShapes);
  const userLines = userShapes === undefined ? [] : readChartUserLines(userShapes, ctx);
  return (
    chart &&
    defined({
      ...chart,
      hasStylePart: flag(ctx.chartStyleRels?.has(relation)),
      userLines: userLines.length > 0 ? userLines : undefined,
    })
  );
}
