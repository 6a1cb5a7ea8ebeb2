/*
 * Checks the conversion of custom geometry into path data and the guide formulas under it. Small
 * helpers assemble the XML as text, so a conversion runs from finding the a:custGeom element to
 * the finished string, while the guide tests call the evaluator directly. Expected coordinates are
 * fractions, of the path's own w and h where it has them and of the box otherwise.
 */
import { expect, test } from "vitest";
import { customGeometryToPaths } from "./custom-geometry.ts";
import { evaluateGeometryGuides } from "./geometry-guides.ts";

const pt = (x: string | number, y: string | number) => `<a:pt x="${x}" y="${y}"/>`;
const to = (kind: string, ...points: string[]) => `<a:${kind}>${points.join("")}</a:${kind}>`;
const start = to("moveTo", pt(0, 0));
const path = (inner: string, attributes = `w="100" h="100"`) =>
  `<a:path ${attributes}>${inner}</a:path>`;
const geometry = (paths: string, guides = "") =>
  `<p:spPr><a:custGeom><a:avLst/><a:gdLst>${guides}</a:gdLst><a:pathLst>${paths}</a:pathLst></a:custGeom></p:spPr>`;
const arc = (swAng: number, wR = 100, hR = 100) =>
  `<a:arcTo wR="${wR}" hR="${hR}" stAng="0" swAng="${swAng}"/>`;

test.each([
  [
    "lines in fractions of the path",
    path(`${start}${to("lnTo", pt(50, 100))}<a:close/>`),
    "M 0 0 L 0.5 1 Z",
  ],
  ["box units without a path size", path(start + to("lnTo", pt("hc", "b")), ""), "M 0 0 L 0.5 1"],
  [
    "curves",
    path(
      start +
        to("quadBezTo", pt(0, 50), pt(100, 100)) +
        to("cubicBezTo", pt(0, 0), pt(0, 0), pt(10, 0)),
    ),
    "M 0 0 Q 0 0.5 1 1 C 0 0 0 0 0.1 0",
  ],
  [
    "a quarter turn",
    path(to("moveTo", pt(200, 100)) + arc(5_400_000)),
    "M 2 1 C 2 1.552285 1.552285 2 1 2",
  ],
  ["no turn", path(start + arc(0) + to("lnTo", pt(100, 0))), "M 0 0 L 1 0"],
  [
    "a point too few",
    path(`${to("moveTo")}${start}${to("quadBezTo", pt(0, 50))}${to("lnTo", pt(100, 0))}`),
    "M 0 0 L 1 0",
  ],
])("an outline becomes path data: %s", (_, paths, expected) => {
  // The box is 200 by 100, so the path without a size turns hc and b, both 100, into 0.5 and 1.
  expect(customGeometryToPaths(geometry(paths), 200, 100)).toEqual({ path: expected });
});

test("a full turn ends where it began, and endless turns end too", () => {
  const round = (swAng: number, hR = 50) =>
    customGeometryToPaths(geometry(path(to("moveTo", pt(100, 50)) + arc(swAng, 50, hR))), 1, 1)
      ?.path ?? "";
  // 21600000 is 360 degrees, cut into four quarter curves; rounding must not add a fifth.
  expect(round(21_600_000).match(/C/g)).toHaveLength(4);
  // Unequal radii take the branch that converts angles, which must keep the full turn instead of
  // folding it to zero.
  expect(round(21_600_000, 20)).toMatch(/ 1 0\.5$/);
  // A sweep beyond two turns is reduced to less than two, hence at most eight quarters.
  expect(round(1e300).match(/C/g)?.length).toBeLessThanOrEqual(8);
});

test("paths without a fill or without a line are kept apart", () => {
  const line = start + to("lnTo", pt(100, 100));
  // The first and last are both filled and stroked, so they join in one string; the fourth is
  // neither and vanishes.
  const paths = ["", `fill="none"`, `stroke="0"`, `fill="none" stroke="false"`, `stroke="1"`];
  const drawn = paths.map(attributes => path(line, `w="100" h="100" ${attributes}`)).join("");
  expect(customGeometryToPaths(geometry(drawn), 1, 1)).toEqual({
    path: "M 0 0 L 1 1 M 0 0 L 1 1",
    strokePath: "M 0 0 L 1 1",
    fillPath: "M 0 0 L 1 1",
  });
});

test.each([
  ["no geometry", "<p:spPr/>"],
  ["an empty one", "<a:custGeom/>"],
  ["an empty path", geometry(path(""))],
  ["a mere point", geometry(path(`${start}<a:close/>`))],
])("%s draws nothing", (_, xml) => expect(customGeometryToPaths(xml, 1, 1)).toBeUndefined());

test.each([
  ["*/ w 1 0", 0],
  ["*/ w 3 h", 6],
  ["+- w h 50", 250],
  ["+/ w h 3", 100],
  ["?: 0 1 2", 2],
  ["pin 10 5 20", 10],
  ["pin 10 25 20", 20],
  ["mod 2 3 6", 7],
  ["sqrt -4", 0],
  ["at2 1 1", 2_700_000],
  ["cat2 10 3 4", 6],
  ["sat2 10 3 4", 8],
  ["sin 10 5400000", 10],
  ["nonsense 1 2 3", 0],
])("the guide %s is %d", (fmla, value) => {
  // Results that are not finite, such as 200 * 1 / 0, count as 0.
  expect(evaluateGeometryGuides([{ name: "g", fmla }], 200, 100)("g")).toBeCloseTo(value, 6);
});

test("a guide may take over a name for all that follow", () => {
  const valueFor = evaluateGeometryGuides(
    [
      { name: "w", fmla: "val 7" },
      { name: "twice", fmla: " */  w 2 1 " },
    ],
    200,
    100,
  );
  // wd2 stays 100 because it was worked out from the width of 200 before any guide ran; twice sees
  // the new w, 7 * 2 / 1.
  expect([valueFor("w"), valueFor("twice"), valueFor("wd2"), valueFor("x")]).toEqual([
    7, 14, 100, 0,
  ]);
});
