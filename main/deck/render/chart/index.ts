/** Charts as lists of lines, labels and shapes. */
import type { ChartModel } from "../../model/index.ts";
import { scaleChannels } from "../colors.ts";
import { path } from "../geometry/path-builder.ts";
import type { FontMetricsProvider } from "../metrics.ts";
import { clamp } from "../numbers.ts";
import type { ChartPath, ChartPrimitives, ChartRect, Viewport } from "../scene/index.ts";
import { layoutArea3dChart } from "./area-3d.ts";
import { layoutCategoryChart } from "./category/index.ts";
import { layoutBar3dChart } from "./column-3d.ts";
import { layoutFunnelChart } from "./funnel.ts";
import { layoutHorizontalBarChart } from "./horizontal-bar.ts";
import { layoutPieChart } from "./pie.ts";
import { layoutRadarChart } from "./radar.ts";
import { layoutScatterChart } from "./scatter.ts";
import { type ChartLayout, ChartSheet } from "./sheet.ts";
import { layoutSunburstChart } from "./sunburst.ts";
import { isStacked } from "./values.ts";

/**
 * The step from one title line to the next, in title font sizes.
 */
const TITLE_LINE = 1.4;

/** What a chart of this size is drawn with; nothing when it has nothing to show. */
export function layoutChart(
  chart: ChartModel,
  { w, h }: { w: number; h: number },
  vp: Viewport,
  metrics: FontMetricsProvider,
): ChartPrimitives | undefined {
  const sheet = new ChartSheet(chart, w, h, vp.scale, metrics);
  const layOut = layoutOf(chart);
  const font = {
    px: sheet.px(chart.titlePt, 1.2 * sheet.textPx),
    color: chart.titleColor ?? sheet.textColor(chart.hasStylePart ? "#333333" : "#000000"),
    bold: chart.titleBold !== false,
    italic: chart.titleItalic,
  };
  const title = chart.title ? sheet.wrapWords(chart.title, Math.max(w - 16, 40), font) : [];
  // Two lines at 20 px take a band of 62. A floating title takes none and is drawn over the chart.
  const band =
    title.length && !titleFloats(chart) ? font.px * (TITLE_LINE * title.length + 0.3) : 0;
  // The layout must see the shortened height before it runs. It still works from y = 0, and
  // `moveDown` then shifts its result below the title.
  if (band) sheet.h = Math.max(h - band, 10);
  // A layout that returns false leaves no drawing at all, not even the title.
  if (!layOut(sheet)) return undefined;

  const { drawn } = sheet;
  if (band) moveDown(drawn, band);
  // The faces are built from bars that have already moved, so they need no `dy` of their own. They
  // replace whatever paths the layout left.
  if (chart.pseudo3D && drawn.bars.length) drawn.paths = drawn.bars.flatMap(pseudo3dBarFaces);
  // Title lines are added after the move, or they would be pushed down with the plot. A line wider
  // than the sheet starts at 4 instead of a negative x.
  for (const [i, line] of title.entries())
    sheet.label(
      line,
      Math.max((w - sheet.measure(line, font)) / 2, 4),
      font.px * (0.3 + i * TITLE_LINE),
      font,
    );
  return drawn;
}

function layoutOf(chart: ChartModel): ChartLayout {
  // A series without a kind of its own counts as the chart's kind.
  const unmixed = chart.series.every(({ plotKind = chart.kind }) => plotKind === chart.kind);
  switch (chart.kind) {
    case "pie":
      return layoutPieChart;
    case "scatter":
      return layoutScatterChart;
    case "radar":
      return layoutRadarChart;
    case "funnel":
      return layoutFunnelChart;
    case "sunburst":
      return layoutSunburstChart;
    case "bar":
      if (chart.barDir === "bar") return layoutHorizontalBarChart;
      // The 3D layout is used only for unstacked columns without series of another kind; the rest
      // fall back to the flat category layout.
      return chart.bar3D && unmixed && !isStacked(chart) ? layoutBar3dChart : layoutCategoryChart;
    case "area":
      return chart.area3D && unmixed ? layoutArea3dChart : layoutCategoryChart;
    case "line":
      return layoutCategoryChart;
  }
}

/** A plot that was placed by hand has left room for the title already. */
function titleFloats({ titleOverlay, plotLayout, kind, barDir }: ChartModel): boolean {
  // For the other kinds, horizontal bars among them, a hand-placed plot does not make the title
  // float.
  const placeable = kind === "line" || kind === "area" || (kind === "bar" && barDir !== "bar");
  return !!titleOverlay || (!!plotLayout && placeable);
}

/**
 * Changes the primitives in place, so it must run once for each drawing, and an object listed
 * twice would move twice.
 */
function moveDown(drawn: ChartPrimitives, dy: number): void {
  for (const line of [...drawn.gridLines, ...drawn.axisLines]) {
    line.y1 += dy;
    line.y2 += dy;
  }
  for (const placed of [...drawn.labels, ...drawn.bars, ...drawn.markers, ...drawn.swatches])
    placed.y += dy;
  for (const line of drawn.polylines) {
    // Points are a flat list of x and y in turn, so only odd places shift: with dy 5, [10, 20, 30,
    // 40] becomes [10, 25, 30, 45].
    line.points = line.points.map((n, i) => (i % 2 ? n + dy : n));
    if (line.clip) line.clip.y += dy;
  }
  for (const wedge of drawn.wedges ?? []) wedge.cy += dy;
  // A path is finished text, so its shift is recorded beside it instead of being worked into its
  // coordinates.
  for (const face of drawn.paths ?? []) face.dy = dy;
  if (drawn.plotRect) drawn.plotRect.y += dy;
}

/** A top and a right side that give a flat bar depth. */
function pseudo3dBarFaces({ x, y, w, h, color }: ChartRect): ChartPath[] {
  // A bar of 20 by 100 gets a depth of 7; the limits keep thin bars from looking flat and large
  // ones from growing too deep.
  const depth = clamp(0.35 * Math.min(w, h), 3, 14);
  const [right, bottom] = [x + w, y + h];
  const top = path()
    .M(x, y)
    .L(right, y)
    .L(right + depth, y - depth)
    .L(x + depth, y - depth);
  const side = path()
    .M(right, y)
    .L(right + depth, y - depth)
    .L(right + depth, bottom - depth)
    .L(right, bottom);
  return [
    { d: top.Z().d(), fill: scaleChannels(color, 1.18) },
    { d: side.Z().d(), fill: scaleChannels(color, 0.78) },
  ];
}
