/*
 * Turns an open book into the plain description that a page starts from, with the sheets and their
 * visuals read side by side. Workbook-wide settings come from the main part and the stylesheet,
 * and names that programs keep for themselves are left out.
 */
import { flag } from "../../../main/common/values.ts";
import { firstChild } from "../../../main/common/xml/tree.ts";
import type { WorkbookOpenForm } from "../../../main/workbook/records/index.ts";
import { hasPassword, listOf, on, val, wholeIn } from "../package/xml.ts";
import { describeSheet } from "../sheet/meta.ts";
import { readVisuals } from "../visuals/drawing.ts";
import type { Book } from "./book.ts";
import { themeSlots } from "./colors.ts";

/** What a page learns of a workbook when it opens. One that lacks a sheet is refused: a save would lose it for good. */
export async function describeBook(
  book: Book,
): Promise<Omit<WorkbookOpenForm, "sessionId" | "name">> {
  const { workbook, stylesheet, theme, sheets } = book;
  // A hidden sheet without a part is let through, as a module of macros may be one; a visible one
  // stops the opening.
  const lost = sheets.find(({ path, hidden }) => !path && !hidden);
  if (lost) throw new Error(`The workbook is damaged: the sheet "${lost.name}" is missing.`);
  const view = firstChild(workbook, "bookViews", "workbookView");
  const protection = firstChild(workbook, "workbookProtection");
  // Taken from the file's own theme and not from the palette, which fills gaps with usual colours.
  // If even one slot is missing, no theme colours are reported.
  const colors = themeSlots.flatMap(slot => theme?.colors[slot] ?? []);
  // The font of the first cell format counts as the normal one, or the first font if that format
  // names none.
  const normalFont = wholeIn(listOf(stylesheet, "cellXfs")[0]?.attributes.fontId) ?? 0;
  return {
    entryCount: book.parts.entryCount,
    sheets: await Promise.all(sheets.map((sheet, index) => describeSheet(book, sheet, index))),
    activeTab: wholeIn(view?.attributes.activeTab, 0, sheets.length - 1) ?? 0,
    styles: book.styles,
    dxfStyles: book.dxfStyles,
    visuals: (await Promise.all(sheets.map(sheet => readVisuals(book, sheet)))).flat(),
    definedNames: book.names.flatMap(({ internal, ...name }) => (internal ? [] : name)),
    themeColors: colors.length === themeSlots.length ? colors : undefined,
    themeFonts:
      theme?.majorFont && theme.minorFont
        ? { major: theme.majorFont, minor: theme.minorFont, minorEa: theme.minorEaFont }
        : undefined,
    normalFontName: val(listOf(stylesheet, "fonts")[normalFont], "name"),
    workbookProtection: protection && {
      lockStructure: on(protection, "lockStructure"),
      hasPassword: hasPassword(protection),
    },
    date1904: flag(book.date1904),
    shortDateFormat: book.shortDateFormat,
  };
}
