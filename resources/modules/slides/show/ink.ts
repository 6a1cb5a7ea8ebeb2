/** What the speaker draws, on the screen and, if it is kept, on the slide. */
import { worded } from "../../common/index.ts";
import { rectAround } from "../canvas/geometry.ts";
import { change } from "../deck/changes.ts";
import { asOneStep } from "../deck/edit.ts";
import { fitWidthPx } from "../deck/state.ts";
import { svgPng } from "../drawing/png.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import type { Ink } from "./show-state.ts";

export const PEN = { colour: "#e11d2e", width: 4 };
const SHARPNESS = 2;

/** A single point shows as a dot. */
export function inkPath(strokes: Ink["strokes"]): string {
  return strokes
    .map(points => `M${points.map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}h0`)
    .join("");
}

/** Lays the lines of each slide on it as a picture, all as one step of undo. */
export function keepInk(strokes: ReadonlyMap<number, Ink["strokes"]>): Promise<unknown> {
  return asOneStep(async () => {
    for (const [slideIndex, lines] of strokes) {
      const { x, y, w, h } = rectAround(lines.flat());
      const box = {
        xPx: x - PEN.width,
        yPx: y - PEN.width,
        wPx: w + 2 * PEN.width,
        hPx: h + 2 * PEN.width,
      };
      const payload = inkPath(lines);
      const pen = `fill="none" stroke="${PEN.colour}" stroke-width="${PEN.width}" stroke-linecap="round" stroke-linejoin="round"`;
      const markup = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${Object.values(box).join(" ")}"><path d="${payload}" ${pen}/></svg>`;
      const base64 = await svgPng(markup, {
        widthPx: Math.ceil(box.wPx * SHARPNESS),
        heightPx: Math.ceil(box.hPx * SHARPNESS),
      });
      const ask = () => tavri.pictures.addInk({ slideIndex, fitWidthPx, ...box, base64, payload });
      if (!(await change(ask))) throw worded(texts.refused);
    }
  });
}
