/*
 * Checks the colours in theme.css as plain text, without a browser. The stylesheet is read once
 * into a map from variable name to its light and dark values, and both tests look colours up
 * there. One measures contrast in each theme, the other compares light values with the brand's.
 */
import { readFileSync } from "node:fs";
import { expect, it } from "vitest";
import { brand } from "../main/common/brand.ts";

const css = readFileSync(new URL("theme.css", import.meta.url), "utf8");
/**
 * A variable enters the map only in this exact spacing with two six-digit hex colours.
 */
const pairs = css.matchAll(/--([\w-]+): light-dark\((#\w{6}), (#\w{6})\);/g);
const colours = new Map([...pairs].map(([, name, light, dark]) => [name, [light, dark]]));
const colour = (name: string, theme: 0 | 1) => colours.get(name)?.[theme] ?? "#ffffff";

function lightness(hex: string): number {
  const [r = 0, g = 0, b = 0] = [1, 3, 5]
    .map(at => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}
/**
 * Sorting makes argument order irrelevant; black and white give 1.05 / 0.05 = 21.
 */
function contrast(one: string, other: string): number {
  const [low = 0, high = 0] = [lightness(one), lightness(other)].sort((a, b) => a - b);
  return (high + 0.05) / (low + 0.05);
}

const surfaces = ["sidebar", "canvas", "card", "hover", "pressed", "accent-soft"];
const texts = ["text", "muted", "accent-text", "danger-text"];

it.each([
  ["light", 0],
  ["dark", 1],
] as const)("keeps every text readable on every surface, %s", (_name, theme) => {
  // Gathers the failing pairs, so one run names them all.
  const pale = texts
    .flatMap(text => surfaces.map(surface => [text, surface] as const))
    .concat(["accent-fill", "accent-fill-hover", "danger-fill"].map(fill => ["on-fill", fill]))
    .concat(["danger", "success", "warning"].map(tone => [`${tone}-text`, `${tone}-soft`]))
    .filter(([text, surface]) => contrast(colour(text, theme), colour(surface, theme)) < 4.5);
  expect(pale).toEqual([]);
});

it("wears the brand's colours", () => {
  for (const name of ["canvas", "sidebar", "accent", "text", "card", "line"] as const) {
    // The name sits in both arrays so that a failure shows which colour differs.
    expect([name, colour(name, 0)]).toEqual([name, brand.colors[name]]);
  }
  expect(colour("accent-soft", 0)).toBe(brand.colors.accentSoft);
});
