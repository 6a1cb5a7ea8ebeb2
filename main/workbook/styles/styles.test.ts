/*
 * Runs the stylesheet interner and the short date functions against one small stylesheet. The
 * expected values are mostly fragments of the serialized XML, so they pin down the order of
 * elements and attributes as well as their content.
 */
import { expect, onTestFinished, test } from "vitest";
import type { StyleDelta } from "../records/index.ts";
import { StyleSheetInterner } from "./interner.ts";
import { detectShortDatePattern, setShortDatePattern } from "./short-date.ts";

/**
 * There is no borders or dxfs list, so the tests also cover creating one. The cell format has no
 * numFmtId, and its wrapText is spelled "true", which comes out as 1.
 */
const stylesheet =
  '<styleSheet><numFmts count="1"><numFmt numFmtId="170" formatCode="0&quot;đ&quot;"/></numFmts>' +
  '<fonts count="1"><font><b/><name val="A"/><scheme val="minor"/></font></fonts><fills count="1"><fill/></fills>' +
  '<cellXfs count="1"><xf xfId="0"><alignment wrapText="true" indent="2" shrinkToFit="1"/></xf></cellXfs><cellStyles/></styleSheet>';

test.each<[StyleDelta, string]>([
  [
    { bold: false, underlineStyle: "double", fontSize: 10.5 },
    '<font><u val="double"/><sz val="10.5"/><name val="A"/><scheme val="minor"/></font></fonts>',
  ],
  [{ fontFamily: "B & C" }, '<font><name val="B &amp; C"/><b/></font></fonts>'],
  [{ fillColor: "#1a2b3c" }, '<fgColor rgb="FF1A2B3C"/>'],
  [
    { borderTop: { style: "thin" }, borderLeft: null },
    '</fills><borders count="2"><border/><border><left/><top style="thin"/></border></borders>',
  ],
  [
    { indent: 0, protectionLocked: false },
    'applyAlignment="1" applyProtection="1"><alignment wrapText="1" shrinkToFit="1"/><protection locked="0"/></xf></cellXfs>',
  ],
  [
    { numberFormat: "0.00%" },
    '<xf numFmtId="10" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"',
  ],
  [{ numberFormat: '0"đ"' }, '<xf numFmtId="170"'],
  [{ numberFormat: "0.000" }, '<numFmt numFmtId="171" formatCode="0.000"/></numFmts>'],
])("%j", (delta, expected) => {
  const interner = new StyleSheetInterner(stylesheet);
  // There is no format 99, so it falls back to format 0. Both calls then produce the same text and
  // share the one added index.
  expect([interner.resolveStyle(0, delta), interner.resolveStyle(99, delta)]).toEqual([1, 1]);
  expect(interner.serialize()).toContain(expected);
});

test("a stylesheet changes only where it grows", () => {
  const interner = new StyleSheetInterner(stylesheet);
  // The number 0 names the entry that the first call appended, so it resolves to itself.
  expect(["<dxf>a</dxf>", "<dxf>a</dxf>", 0].map(interner.internDxf)).toEqual([0, 0, 0]);
  expect(interner.serialize()).toBe(
    stylesheet.replace("<cellStyles/>", '$&<dxfs count="1"><dxf>a</dxf></dxfs>'),
  );
});

test("the short date of the region becomes the format that follows the reader's region", () => {
  // In en-DE the region decides and not the language, hence the German order. A lone question mark
  // is no valid locale and gives the fallback.
  expect(["en-US", "en-DE", "vi-VN", "?"].map(detectShortDatePattern)).toEqual([
    "m/d/yyyy",
    "d.m.yyyy",
    "d/m/yyyy",
    "m/d/yyyy",
  ]);
  setShortDatePattern("d/m/yyyy");
  // The pattern is module state, so without this reset it would leak into tests that run later.
  onTestFinished(() => setShortDatePattern("m/d/yyyy"));
  const interner = new StyleSheetInterner(stylesheet);
  for (const numberFormat of ["d/m/yyyy", "d/m/yyyy h:mm", "m/d/yyyy"])
    interner.resolveStyle(0, { numberFormat });
  // Once another pattern is the short date, m/d/yyyy is an ordinary code and gets the next free id
  // after 170.
  expect(interner.serialize().match(/(?<=<xf numFmtId=")\d+/g)).toEqual(["14", "22", "171"]);
});
