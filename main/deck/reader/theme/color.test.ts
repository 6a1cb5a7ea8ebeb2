/*
 * Checks how a colour element turns into a hex string, which colour map counts for a slide, and
 * what a theme yields for fonts and for parts it lacks. The colour cases are tables of XML
 * snippets that run through one helper, which wraps each snippet in a holder element and resolves
 * it against a theme parsed once for the whole file.
 */
import { expect, test } from "vitest";
import { PRESET_COLORS } from "../../../common/preset-colors.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import { themeXml } from "../../testing/small-deck.ts";
import { resolveColor } from "./color.ts";
import { resolveColorMap } from "./color-map.ts";
import { parseTheme, resolveThemeFont } from "./theme.ts";

const theme = parseTheme(themeXml());

/**
 * The theme is spread into a new object, so one case's `clrMap` cannot reach the next. With the
 * default empty map, "bg1" falls back to the usual slot "lt1".
 */
function colorOf(inner: string, { clrMap = {}, phClr = "#123456" } = {}) {
  return resolveColor(parseXml(`<a:solidFill>${inner}</a:solidFill>`), { ...theme, clrMap }, phClr);
}
const rgb = (val: string, transforms = "") => `<a:srgbClr val="${val}">${transforms}</a:srgbClr>`;
const change = (changes: Record<string, number>) =>
  Object.entries(changes)
    .map(([name, val]) => `<a:${name} val="${val}"/>`)
    .join("");

// Transforms apply in a fixed order, so `lumOff` written before `lumMod` changes nothing. A
// `hueOff` of 7200000 is 120 degrees, which turns red into green. Half alpha is 127.5, rounded up
// to 80 in hex; full alpha adds no digits, while alpha 0 adds "00".
test.each([
  ["4472C4", { lumMod: 75000 }, "#2F5597"],
  ["4472C4", { lumOff: 40000, lumMod: 60000 }, "#8FAADC"],
  ["4472C4", { lumMod: 20000, lumOff: 80000 }, "#DAE3F3"],
  ["4472C4", { shade: 50000 }, "#32538F"],
  ["4472C4", { tint: 40000 }, "#CDD4EA"],
  ["4472C4", { alpha: 50000 }, "#4472C480"],
  ["FFFFFF", { lumMod: 85000 }, "#D9D9D9"],
  ["000000", { tint: 50000 }, "#BABABA"],
  ["FF0000", { hueOff: 7200000 }, "#00FF00"],
  ["ED7D31", { shade: 75000, alpha: 40000 }, "#D06E2B66"],
  ["ed7d31", { alpha: 100000 }, "#ED7D31"],
  ["ED7D31", { alpha: 0 }, "#ED7D3100"],
])("%s with %o is %s", (color, transforms, expected) => {
  expect(colorOf(rgb(color, change(transforms)))).toBe(expected);
});

// "constructor" must not find what plain objects inherit. In the last case no pair of characters
// reads as hex, so each channel becomes 0 and none of the attribute's text reaches the result.
test.each([
  ["a theme colour by its usual slot", `<a:schemeClr val="bg1"/>`, {}, "#FFFFFF"],
  ["through the colour map", `<a:schemeClr val="bg1"/>`, { clrMap: { bg1: "dk1" } }, "#000000"],
  ["a slot by its own name", `<a:schemeClr val="dk2"/>`, {}, "#44546A"],
  ["the colour of the reference", `<a:schemeClr val="phClr"/>`, {}, "#123456"],
  ["a system colour", `<a:sysClr val="window" lastClr="fffffe"/>`, {}, "#FFFFFE"],
  ["a system colour never resolved", `<a:sysClr val="window"/>`, {}, "#000000"],
  ["a preset, long", `<a:prstClr val="darkBlue"/>`, {}, "#00008B"],
  ["a preset, short", `<a:prstClr val="dkBlue"/>`, {}, "#00008B"],
  ["a preset in the wrong case", `<a:prstClr val="DkBlue"/>`, {}, undefined],
  ["an unknown slot", `<a:schemeClr val="accent9"/>`, {}, undefined],
  ["a word of the language", `<a:schemeClr val="constructor"/>`, {}, undefined],
  ["a colour that only looks like one", rgb("x&quot;/&gt;"), {}, "#000000"],
])("resolves %s", (_, xml, settings, expected) => expect(colorOf(xml, settings)).toBe(expected));

test("all preset colours are known", () => {
  // Counts names, not distinct colours: "darkBlue" and "dkBlue" are two entries for one colour.
  expect(PRESET_COLORS.size).toBe(190);
  expect(PRESET_COLORS.get("medAquamarine")).toBe("#66CDAA");
});

test("a slide's colour map wins over its layout's, which wins over the master's", () => {
  // The empty `tx1` is dropped, and the master's `tx1` does not fill the gap, because an override
  // replaces the whole map.
  const override = (bg1: string) =>
    `<p:clrMapOvr><a:overrideClrMapping bg1="${bg1}" tx1=""/></p:clrMapOvr>`;
  const master = `<p:clrMap bg1="lt1" tx1="dk1" other="x"/>`;
  const deferring = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";
  expect(resolveColorMap(master, override("dk2"), override("dk1"))).toEqual({ bg1: "dk1" });
  expect(resolveColorMap(master, override("dk2"), deferring)).toEqual({ bg1: "dk2" });
  expect(resolveColorMap(master, undefined, deferring)).toEqual({ bg1: "lt1", tx1: "dk1" });
  expect(resolveColorMap(undefined, undefined, deferring)).toBeUndefined();
});

test("a theme's fonts stand behind the references to them", () => {
  expect(
    ["+mj-lt", "+mn-ea", "+mn-xx", "Arial", ""].map(font => resolveThemeFont(font, theme)),
  ).toEqual(["Calibri Light", "Calibri", "Calibri", "Arial", undefined]);
  expect(resolveThemeFont("+mn-lt", undefined)).toBeUndefined();
});

test("what a theme lacks is absent", () => {
  // Scheme slots are read from RGB and system colours only, so a preset colour leaves "dk2"
  // absent.
  const sparse = `<a:theme><a:themeElements><a:clrScheme><a:dk2><a:prstClr val="red"/></a:dk2></a:clrScheme></a:themeElements></a:theme>`;
  expect(parseTheme(sparse)).toEqual({ colors: {} });
  expect(parseTheme("no theme")).toEqual({ colors: {} });
});
