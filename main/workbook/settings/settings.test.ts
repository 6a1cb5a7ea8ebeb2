/*
 * Checks the workbook settings by comparing XML before and after each change. Most expectations
 * cover the entire string, so they also catch an unwanted change to a neighbouring element, a
 * wrong position or a leftover empty container. Small builders make the input, and several tests
 * undo a change and expect exactly the XML they started from.
 */
import { expect, test } from "vitest";
import type { PageSetupState } from "../records/index.ts";
import { book, worksheet } from "../testing/books.ts";
import { applyDefinedNames } from "./defined-names.ts";
import { applyPageSetupState } from "./page-setup.ts";
import { applyPrintNames } from "./print-names.ts";
import {
  applyProtectedRanges,
  applySheetProtection,
  applyWorkbookProtection,
} from "./protection.ts";
import { applyThemeState } from "./theme.ts";

const view = (xml: string) => `<sheetViews>${xml}</sheetViews><sheetData/>`;
/**
 * This pageSetup is nested inside a custom view, not a direct child of the sheet. It must keep its
 * scale while the sheet gets a pageSetup of its own.
 */
const storedView =
  '<customSheetViews><customSheetView><pageSetup scale="50"/></customSheetView></customSheetViews>';
/**
 * The apostrophe in the sheet name makes the print names prove that quoting doubles it.
 */
const workbook = (after = "") => book({ "O'Neil": "" }, {}, after)["xl/workbook.xml"] as string;

// Each row holds the state, the sheet content before and the content after. The first row sets
// nothing but usual values and expects an untouched sheet; the one with rowBreaks covers sorting,
// duplicates and the removal of an emptied element.
test.each<[Omit<PageSetupState, "sheetId">, string, string]>([
  [
    {
      scale: 100,
      fitToWidth: 1,
      showGridlines: true,
      fitToPage: false,
      frozenRows: 0,
      header: null,
    },
    "",
    "",
  ],
  [
    { fitToHeight: 0, printHeadings: true },
    storedView,
    `${storedView}<printOptions headings="1"/><pageSetup fitToHeight="0"/>`,
  ],
  [
    { margins: "narrow" },
    '<pageMargins left="9"/>',
    '<pageMargins left="0.25" right="0.25" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>',
  ],
  [
    { fitToPage: true },
    "<sheetPr><tabColor/></sheetPr><sheetData/>",
    '<sheetPr><tabColor/><pageSetUpPr fitToPage="1"/></sheetPr><sheetData/>',
  ],
  [
    { frozenRows: 1, showGridlines: false },
    "",
    view(
      '<sheetView workbookViewId="0" showGridLines="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView>',
    ),
  ],
  [
    { frozenRows: 0 },
    view('<sheetView><pane/><selection/><selection pane="topRight"/></sheetView>'),
    view("<sheetView><selection/></sheetView>"),
  ],
  [
    { header: { left: "A", right: "B" }, footer: null },
    '<headerFooter differentFirst="1"><oddFooter>x</oddFooter><firstHeader>y</firstHeader></headerFooter>',
    '<headerFooter differentFirst="1"><oddHeader>&amp;LA&amp;RB</oddHeader><firstHeader>y</firstHeader></headerFooter>',
  ],
  [
    { rowBreaks: [5, 2, 5], colBreaks: [] },
    "<colBreaks/>",
    '<rowBreaks count="2" manualBreakCount="2"><brk id="2" max="16383" man="1"/><brk id="5" max="16383" man="1"/></rowBreaks>',
  ],
])("page setup %j", (state, before, after) => {
  expect(applyPageSetupState(worksheet(before), { sheetId: "S", ...state })).toBe(worksheet(after));
});

test("print names come and go", () => {
  const set = (xml: string, state: Partial<PageSetupState>) =>
    applyPrintNames(xml, "O'Neil", { sheetId: "S", ...state });
  // The titles are set last and put in front, so the pattern expects them before the area.
  const named = set(workbook(), { printArea: "A1:B2", printTitles: "1:2" });
  expect(named).toMatch(
    /Print_Titles" localSheetId="0">'O''Neil'!\$1:\$2<.*Print_Area" localSheetId="0">'O''Neil'!\$A\$1:\$B\$2</,
  );
  // Equality with the fresh workbook shows that the definedNames container goes along with its
  // last name.
  expect(set(named, { printArea: null, printTitles: null })).toBe(workbook());
  expect(() => set(named, { printTitles: "3:1" })).toThrow('Invalid print titles "3:1".');
});

const name = (text: string, more = "") => `<definedName name="${text}"${more}>1</definedName>`;
const names = (...xml: string[]) => workbook(`<definedNames>${xml.join("")}</definedNames>`);
/**
 * Defines workbook-wide names that all have the formula "=1", which is stored without its equals
 * sign and so matches the content that the name builder writes.
 */
const define = (xml: string, ...given: string[]) =>
  applyDefinedNames(xml, {
    names: given.map(name => ({ name, formula: "=1" })),
    preserveNames: ["Odd"],
  });

test("a snapshot replaces the ordinary names, and leaves a clash that the file has", () => {
  // One name for each reason to be kept: the reserved prefix, the hidden flag and the list of
  // preserved names.
  const kept = [name("_xlnm.Print_Area"), name("H", ' hidden="1"'), name("Odd")];
  // The comment attribute, with letters outside ASCII, must come through the rewriting of the
  // name's content unharmed.
  const noted = name("x", ' comment="Hệ số"');
  // "Old" disappears because it is not given again. "x" and "X" differ only in case but both pass,
  // since the file has the pair already. Kept names come first, then the given ones in their
  // order.
  expect(define(names(name("Old"), noted, name("X"), ...kept), "Tổng", "x", "X")).toBe(
    names(...kept, name("Tổng"), noted, name("X")),
  );
});

// "A1" and "R" are refused because they read as cell references. "Odd" is not in this file, so the
// preserved list alone refuses it, while "h" meets the hidden "H" despite the different case.
test.each([
  [["A1"], "not a valid defined name"],
  [["R"], "not a valid defined name"],
  [["two words"], "not a valid defined name"],
  [["_xlnm.Custom"], "reserved"],
  [["Odd"], "also exists in a form"],
  [["h"], "also exists in a form"],
  [["Sales", "SALES"], "defined twice"],
])("the names %j are refused", (given, message) =>
  expect(() => define(names(name("H", ' hidden="1"')), ...given)).toThrow(message),
);

test("protection goes on and off, but never off past a password", () => {
  // The ranges are added first, yet the expected XML has sheetProtection in front: the position
  // comes from the worksheet's element order, not from the order of calls.
  const locked = applySheetProtection(
    applyProtectedRanges(worksheet(), [{ name: "a", sqref: "A1" }]),
    true,
  );
  expect(locked).toBe(
    worksheet(
      '<sheetProtection sheet="1" objects="1" scenarios="1"/><protectedRanges><protectedRange sqref="A1" name="a"/></protectedRanges>',
    ),
  );
  expect(applyProtectedRanges(applySheetProtection(locked, false), [])).toBe(worksheet());
  expect(applyWorkbookProtection(workbook(), true)).toContain(
    '<workbookProtection lockStructure="1"/><bookViews>',
  );
  // The lock was the element's only attribute, so taking it off has to remove the element as well.
  expect(applyWorkbookProtection(applyWorkbookProtection(workbook(), true), false)).toBe(
    workbook(),
  );

  // Protection is off here but a hash is stored. Switching on keeps the hash, whereas switching
  // off is refused even though the sheet is not protected at the moment.
  const guarded = worksheet(
    '<sheetProtection sheet="0" hashValue="x"/><protectedRanges><protectedRange password="x"/></protectedRanges>',
  );
  expect(applySheetProtection(guarded, true)).toContain('sheet="1" hashValue="x"');
  expect(() => applySheetProtection(guarded, false)).toThrow("protected with a password");
  expect(() => applyProtectedRanges(guarded, [])).toThrow("password- or permission-protected");
  expect(() =>
    applyWorkbookProtection(workbook('<workbookProtection workbookPassword="x"/>'), false),
  ).toThrow("protected with a password");
});

test("a theme takes colours by their index in cell formats, and Latin typefaces", () => {
  // This is the order inside the theme's XML, with dark before light in the first two pairs,
  // unlike the order in which the palette is given.
  const slots =
    "dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(" ");
  const font = (kind: string) =>
    `<a:${kind}Font><a:latin typeface="x"/><a:ea typeface="x"/></a:${kind}Font>`;
  const theme = `<a:theme><a:clrScheme name="x">${slots.map(slot => `<a:${slot}><a:sysClr/></a:${slot}>`).join("")}</a:clrScheme><a:fontScheme name="x">${font("major")}${font("minor")}</a:fontScheme></a:theme>`;
  // Each colour ends in its own palette index as a hex digit, so the result shows which value went
  // to which slot.
  const xml = applyThemeState(theme, {
    colors: { name: "A & B", values: slots.map((_, i) => `#00000${i.toString(16)}`) },
    fonts: { name: "F", major: "M", minor: "m" },
  });
  // Read in XML order, dk1 holds value 1 and lt1 value 0, then dk2 holds 3 and lt2 holds 2; from
  // accent1 on both orders agree. The digits a and b come out in upper case.
  expect(xml.match(/(?<=val="00000)./g)?.join("")).toBe("1032456789AB");
  // The "x" after each new typeface belongs to the East Asian font, which must not change.
  expect(xml.match(/(?<=(?:name|typeface)=")[^"]+/g)).toEqual([
    "A &amp; B",
    "F",
    "M",
    "x",
    "m",
    "x",
  ]);
});
