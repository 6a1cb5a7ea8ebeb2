import { toHundredths } from "../../../common/values.ts";
import { cosDeg, type Pair, radians, sinDeg } from "../numbers.ts";

/** Writes SVG path data with the absolute commands M, L, Q, C and Z and numbers of two decimals. */
export class PathBuilder {
  readonly #parts: string[] = [];

  M(x: number, y: number): this {
    return this.#write("M", x, y);
  }

  L(x: number, y: number): this {
    return this.#write("L", x, y);
  }

  Q(x1: number, y1: number, x: number, y: number): this {
    return this.#write("Q", x1, y1, x, y);
  }

  C(x1: number, y1: number, x2: number, y2: number, x: number, y: number): this {
    return this.#write("C", x1, y1, x2, y2, x, y);
  }

  Z(): this {
    return this.#write("Z");
  }

  /** A new, open stretch through the points. */
  through(points: readonly Pair[]): this {
    for (const [i, point] of points.entries()) this.#write(i ? "L" : "M", ...point);
    return this;
  }

  polygon(points: readonly Pair[]): this {
    return this.through(points).Z();
  }

  /** A part of an ellipse, clockwise for a positive sweep. Without `move` it starts where the path stands. */
  arc(
    x: number,
    y: number,
    rx: number,
    ry: number,
    startDeg: number,
    sweepDeg: number,
    move?: "M" | "L",
  ): this {
    if (move) this.#write(move, x + rx * cosDeg(startDeg), y + ry * sinDeg(startDeg));
    const pieces = Math.ceil(Math.abs(sweepDeg) / 90);
    const step = sweepDeg / pieces;
    const handle = (4 / 3) * Math.tan(radians(step) / 4);
    const beside = (angle: number, k: number): Pair => [
      x + rx * (cosDeg(angle) - k * sinDeg(angle)),
      y + ry * (sinDeg(angle) + k * cosDeg(angle)),
    ];
    for (let i = 0; i < pieces; i++) {
      const [from, to] = [startDeg + i * step, startDeg + (i + 1) * step];
      this.C(...beside(from, handle), ...beside(to, -handle), ...beside(to, 0));
    }
    return this;
  }

  /** Reversed, it cuts a hole into what was written before. */
  ellipse(x: number, y: number, rx: number, ry: number, reverse = false): this {
    return this.arc(x, y, rx, ry, 0, reverse ? -360 : 360, "M").Z();
  }

  d(): string {
    return this.#parts.join(" ");
  }

  #write(command: string, ...numbers: number[]): this {
    this.#parts.push([command, ...numbers.map(toHundredths)].join(" "));
    return this;
  }
}

export const path = (): PathBuilder => new PathBuilder();

/** What a construction gives: the outline, a part that is only filled, a part that is only stroked. */
export interface Drawing {
  path?: PathBuilder;
  fillPath?: PathBuilder;
  strokePath?: PathBuilder;
}
