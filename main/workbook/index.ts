// Everything that knows XLSX and no window. A workbook is patched, never rewritten: a save changes the
// text of the few parts that its edits touch, and what is not understood stays byte for byte.
//
//   records/      what page, host and sidecar say to each other (needs no Node; import it directly)
//   references/   cells and formulas as text (likewise)
//   save/         the order of a save
//   package/      the overlay over the source; parts, relationships and content types
//   worksheet/    a sheet's text as its frame and its rows
//   cells/ styles/ structure/ sheets/           contents, formats, rows and columns, the list of sheets
//   rules/ settings/ annotations/               filters, formats and validations; print, protection, names; notes, links
//   tables/ charts/ visuals/ pivots/            the objects on a sheet

export type { ArchiveSourceReader, SavePlan } from "./package/overlay.ts";
export { parsePivotDefinition } from "./pivots/reader.ts";
export { applyWorkbookEdits } from "./save/index.ts";
export { setShortDatePattern } from "./styles/short-date.ts";
