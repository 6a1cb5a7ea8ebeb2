/*
 * Pins the exact outlines of preset shapes and connector routes, with tables of a name, its adjust
 * values and the expected text. Polygons and routes go through `written` and are compared as
 * rounded points, while curved shapes are compared as whole path strings. Many rows use values far
 * out of range, to hold the clamping in place. A null stands for a name that the function under
 * test does not draw, which keeps polygons and paths apart.
 */
import { expect, test } from "vitest";
import { toHundredths } from "../../../common/values.ts";
import type { AdjustValues } from "../../model/index.ts";
import { pairs } from "../numbers.ts";
import { connectorPoints, isConnectorPreset } from "./connectors.ts";
import { presetPath } from "./paths.ts";
import { presetPolygon } from "./polygons.ts";

/**
 * Null passes through, so a row can expect that there is no polygon.
 */
const written = (points: number[] | null) => points && pairs(points.map(toHundredths)).join(" ");

// The box is 100 by 80, so a mix-up of width and height shows. An adj1 of -900000 is held at -2
// and puts the callout's tip at 50 - 200 = -150. "constructor" guards against names found on the
// prototype of the table.
test.each<[string, AdjustValues, string | null]>([
  ["triangle", { adj: -5000 }, "0,0 100,80 0,80"],
  ["chevron", { adj: 200000 }, "0,0 20,0 100,40 20,80 0,80 80,40"],
  ["leftArrow", {}, "100,20 40,20 40,0 0,40 40,80 40,60 100,60"],
  ["upArrow", {}, "25,80 25,40 0,40 50,0 100,40 75,40 75,80"],
  ["leftRightArrow", { adj2: 100000 }, "0,40 50,0 50,20 50,20 50,0 100,40 50,80 50,60 50,60 50,80"],
  [
    "rightArrowCallout",
    { adj1: 900000, adj4: 900000 },
    "80,0 80,20 80,20 80,20 100,40 80,60 80,60 80,60 80,80 0,80 0,0",
  ],
  ["wedgeRectCallout", {}, "0,0 100,0 100,80 37.17,80 29.17,90 21.17,80 0,80"],
  ["wedgeRectCallout", { adj1: -900000, adj2: 0 }, "0,0 100,0 100,80 0,80 0,48 -150,40 0,32"],
  ["star4", { adj: 0 }, "50,0 50,40 100,40 50,40 50,80 50,40 0,40 50,40"],
  ["mathMinus", { adj1: 50000 }, "13.26,20 86.75,20 86.75,60 13.26,60"],
  ["ellipse", {}, null],
  ["constructor", {}, null],
])("polygon %s %j", (name, adjust, points) =>
  expect(written(presetPolygon(name, 100, 80, adjust))).toBe(points),
);

test.each<[string, AdjustValues, object | null]>([
  [
    "pie",
    {},
    {
      path: "M 50 50 L 100 50 C 100 77.61 77.61 100 50 100 C 22.39 100 0 77.61 0 50 C 0 22.39 22.39 0 50 0 Z",
    },
  ],
  [
    "arc",
    { adj1: 0 },
    {
      fillPath: "M 50 50 L 100 50 C 100 77.61 77.61 100 50 100 Z",
      strokePath: "M 100 50 C 100 77.61 77.61 100 50 100",
    },
  ],
  [
    "snipRoundRect",
    { adj1: 10000, adj2: 20000 },
    { path: "M 10 0 L 80 0 L 100 20 L 100 100 L 0 100 L 0 10 C 0 4.48 4.48 0 10 0 Z" },
  ],
  [
    "wave",
    { adj1: 90000 },
    {
      path: "M 0 25 C 16.67 0 33.33 0 50 25 C 66.67 50 83.33 50 100 25 L 100 75 C 83.33 100 66.67 100 50 75 C 33.33 50 16.67 50 0 75 Z",
    },
  ],
  ["triangle", {}, null],
])("path %s %j", (name, adjust, paths) =>
  expect(presetPath(name, 100, 100, adjust)).toEqual(paths),
);

// Unclamped, the angle would be about -1.7e10 degrees, and an arc takes one curve for every 90.
test("a damaged angle does not make an endless arrow", () => {
  expect(presetPath("circularArrow", 100, 100, { adj2: -1e15 })?.path?.length).toBeLessThan(2000);
});

// The flips in a row override the two false defaults. The -300000 is held at -2, which puts the
// bend at -200, outside the box.
test.each<[string, object, AdjustValues, string]>([
  ["line", { flipH: true }, {}, "100,0 0,80"],
  ["bentConnector2", {}, {}, "0,0 100,0 100,80"],
  ["bentConnector3", { flipV: true }, { adj1: -300000 }, "0,80 -200,80 -200,0 100,0"],
  ["curvedConnector5", {}, {}, "0,0 33.3,0 33.3,40 66.7,40 66.7,80 100,80"],
])("route of %s %j %j", (name, flips, adjust, route) => {
  expect(
    written(connectorPoints(name, { w: 100, h: 80, flipH: false, flipV: false, ...flips }, adjust)),
  ).toBe(route);
});

test("only whole names are connectors", () => {
  // A digit is optional after "straightConnector", but the bent and curved names need exactly one.
  const names = ["straightConnector", "bentConnector", "curvedConnector12", "lineInv", "line"];
  expect(names.filter(isConnectorPreset)).toEqual(["straightConnector", "line"]);
});
