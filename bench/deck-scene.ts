/*
 * Builds one crowded slide of 40 text boxes and 3 charts in memory and times two stages on it:
 * `render` turns the elements into a scene, and `drawSlide` turns that scene into SVG. The first
 * rendering is timed by itself, because it also reads the fonts, and its scene serves the SVG
 * runs.
 */
import { getFontMetrics, waitForShapingReady } from "../main/deck/fonts/index.ts";
import type { SlideElement } from "../main/deck/model/index.ts";
import { drawSlide } from "../main/deck/svg/index.ts";
import { body, chart, placed, run, sceneOf, series, shape } from "../main/deck/testing/models.ts";
import { report, shortest } from "./common/measure.ts";

/** How long the scene of a full slide takes, measured with real fonts, and its SVG. */

const words = "Kế hoạch giảng dạy của tổ bộ môn trong học kỳ này";

/** The first must be shrunk through every step. */
function textBox(i: number): SlideElement {
  const runs = [true, false].map(bold => run(words, { fontFamily: "Calibri", fontSize: 12, bold }));
  const paragraphs = Array.from({ length: i ? 3 : 12 }, () => ({
    runs,
    bullet: { type: "char" as const },
  }));
  const text = body(paragraphs, { autofit: i ? "none" : "shrink" });
  // Eight boxes to a row: box 10 stands at 320, 90. The last row ends at 440, above the charts,
  // which start at 460.
  return shape({ ...placed((i % 8) * 160, Math.floor(i / 8) * 90, 150, 80), type: "text", text });
}

const marks = ["6A", "6B", "7A", "7B"].map((name, i) =>
  series(
    Array.from({ length: 12 }, (_, month) => 5 + ((month * 7 + i * 3) % 5)),
    { name, dataLabels: true },
  ),
);
const charts = (["bar", "line", "pie"] as const).map(
  (kind, i): SlideElement => ({
    ...placed(i * 420, 460, 410, 250),
    type: "chart",
    chart: chart(kind, marks, {
      title: "Điểm trung bình",
      legendPos: "b",
      valAxis: { gridColor: "#D9D9D9" },
    }),
  }),
);
const elements = [...Array.from({ length: 40 }, (_, i) => textBox(i)), ...charts];

// Awaited before the clock starts, so that getting the shaping ready is not counted as part of the
// first scene.
await waitForShapingReady();
const render = () => sceneOf(elements, {}, { metrics: getFontMetrics() });
const start = performance.now();
const scene = render();
report("the first scene, which reads two fonts", performance.now() - start, 300, " ms");
const times = await shortest(
  async () => render(),
  async () => drawSlide(scene, { idPrefix: "bench" }),
  20,
);
report("a scene of 40 text boxes and 3 charts", times.ours, 30, " ms");
report("its SVG", times.plain, 30, " ms");
