/*
 * Turns the positions from layOutChart into an SVG: first the grid with its values, then the
 * datasets over it, then the labels. A legend follows when more than one dataset has values, and a
 * button hands the drawn SVG element itself to savePicture. No state is kept; the layout is worked
 * out again at each render.
 */
import { useRef } from "react";
import type { ChatChart } from "../../bridge/records/index.ts";
import { Button } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { chartMargins, chartSize, layOutChart } from "./chart-geometry.ts";
import { savePicture } from "./save-picture.ts";

/**
 * The height is fixed and shared with the layout, while the width comes from the layout. The base
 * line lies at 226, and the labels are written at 260 - 12 = 248, within the lower margin.
 */
const { height } = chartSize;
/**
 * The grid lines must span what the layout fills: from 48 to 468 in a drawing 480 wide, with the
 * values ending at 42, left of them.
 */
const { phai, trai } = chartMargins;

/** A chart of an answer, as lines or as grouped bars. */
export function ChartView({ chart }: { chart: ChatChart }) {
  const { t } = useI18n();
  // Stays null while the chart is empty, as no SVG is drawn then; the download button checks it
  // before saving.
  const drawing = useRef<SVGSVGElement>(null);
  const { type, title, labels } = chart;
  // Undefined without labels or when no dataset has values. The title is still shown then, with a
  // note in place of the drawing.
  const layout = layOutChart(chart);
  if (!layout) {
    return (
      <figure className="answer-figure">
        <figcaption>{title}</figcaption>
        <p className="answer-note">{t("chartEmpty")}</p>
      </figure>
    );
  }
  // These datasets are the ones that have values, so drawing and legend agree in order and colour;
  // chart.datasets may hold more. The width also sets how far the drawing shrinks: 480 goes down
  // to 320, 1395 to 1235.
  const { width, grid, datasets } = layout;
  // An area is drawn as a line without a filling, and a type other than these two as bars. The
  // first point is added at the end of a line and cut off again from two points on, so a single
  // point becomes a line from itself to itself, which the round caps make a dot.
  const asLines = type === "line" || type === "area";
  return (
    <figure className="answer-figure">
      <figcaption>{title}</figcaption>
      <div className="answer-chart">
        <svg
          ref={drawing}
          role="img"
          aria-label={`${title}: ${labels.join(", ")}`}
          viewBox={`0 0 ${width} ${height}`}
          // Down to two thirds of the least size it can be read; a wider drawing scrolls.
          style={{ minWidth: width - chartSize.width / 3 }}
          fill="currentColor"
          fontSize="10"
        >
          {grid.map(({ y, text }, index) => (
            <g key={y}>
              <path
                d={`M${trai} ${y}H${width - phai}`}
                stroke="currentColor"
                opacity={index ? 0.12 : 0.45}
              />
              <text x={trai - 6} y={y + 4} textAnchor="end" opacity="0.7">
                {text}
              </text>
            </g>
          ))}
          {datasets.map(({ color, points, bars }, index) =>
            asLines ? (
              <polyline
                // biome-ignore lint/suspicious/noArrayIndexKey: datasets have no name of their own
                key={index}
                // A line of one point needs a second one to show.
                points={[...points, points[0]]
                  .slice(0, Math.max(2, points.length))
                  .map(p => `${p?.x},${p?.y}`)
                  .join(" ")}
                fill="none"
                stroke={color}
                strokeWidth="2"
                strokeLinejoin="round"
                strokeLinecap="round"
              />
            ) : (
              // biome-ignore lint/suspicious/noArrayIndexKey: as above
              <g key={index} fill={color}>
                {bars.map(bar => (
                  <rect key={bar.x} {...bar} />
                ))}
              </g>
            ),
          )}
          {layout.labels.map(({ x, text }) => (
            <text key={x} x={x} y={height - 12} textAnchor="middle" opacity="0.8">
              {text}
            </text>
          ))}
        </svg>
      </div>
      {datasets.length > 1 && (
        <ul className="chart-legend">
          {datasets.map(({ label, color }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <li key={index}>
              <i style={{ background: color }} />
              {label}
            </li>
          ))}
        </ul>
      )}
      <div className="answer-figure-actions">
        <Button
          small
          look="quiet"
          icon="download"
          onClick={() => drawing.current && savePicture(drawing.current, title)}
        >
          {t("downloadPng")}
        </Button>
      </div>
    </figure>
  );
}
