import type { AdjustValues } from "../../model/index.ts";
import { clamp, type Pair } from "../numbers.ts";

const CONNECTOR_PRESET_PATTERN = /^(line|straightConnector\d?|(bent|curved)Connector\d)$/;

export const isConnectorPreset = (name: string): boolean => CONNECTOR_PRESET_PATTERN.test(name);

/** The route of a line through its box, x and y in turn, with the box's flips applied. */
export function connectorPoints(
  name: string,
  { w, h, flipH, flipV }: { w: number; h: number; flipH: boolean; flipV: boolean },
  adjust: AdjustValues = {},
): number[] {
  const bends = /^(bent|curved)/.test(name) ? elbows(Number(name.at(-1)), w, h, adjust) : [];
  const route: Pair[] = [[0, 0], ...bends, [w, h]];
  return route.flatMap(([x, y]) => [flipH ? w - x : x, flipV ? h - y : y]);
}

// biome-ignore format: the points of a route read best side by side
function elbows(legs: number, w: number, h: number, adjust: AdjustValues): Pair[] {
  // A bend may lie outside the box.
  const share = (name: string, usual: number) => clamp((adjust[name] ?? usual) / 100_000, -2, 3);
  if (legs <= 2) return [[w, 0]];
  const [x, y] = [w * share("adj1", legs >= 5 ? 33300 : 50000), h * share("adj2", 50000)];
  if (legs === 3) return [[x, 0], [x, h]];
  if (legs === 4) return [[x, 0], [x, y], [w, y]];
  const x2 = w * share("adj3", 66700);
  return [[x, 0], [x, y], [x2, y], [x2, h]];
}
