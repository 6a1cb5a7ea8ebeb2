/*
 * Gathers what a sheet's part says outside its rows into one settings object: merges, links,
 * rules, filters, protection, breaks and page setup. It works on the frame, the part parsed
 * without its rows, and needs the sheet's relationships to resolve links and the palette to
 * resolve colours. Entries that cannot be read are mostly left out rather than failing the sheet,
 * and some lists and texts are cut to a fixed length.
 */
import { clamp, flag, isTrue } from "../../../main/common/values.ts";
import { firstChild, textContent } from "../../../main/common/xml/tree.ts";
import type {
  CellRange,
  PageSetupMeta,
  RangeReadResult,
} from "../../../main/workbook/records/index.ts";
import type { Palette } from "../book/colors.ts";
import { type Relationship, relationshipOf } from "../package/package.ts";
import {
  type Found,
  hasPassword,
  listOf,
  numberIn,
  on,
  oneOf,
  rangeOf,
  wholeIn,
} from "../package/xml.ts";
import { readFilterColumns } from "./filter.ts";
import { readConditionalRules, readValidations } from "./rules.ts";

/** What a sheet says beside its cells and rows. */
export interface SheetSettings
  extends Omit<
    RangeReadResult,
    "cells" | "rows" | "hyperlinks" | "indexedThroughRow" | "indexingComplete"
  > {
  readonly links: readonly { readonly range: CellRange; readonly target: string }[];
}

/**
 * Bounds each list of page breaks and the list of protected ranges; entries beyond it are dropped.
 */
const mostEntries = 1024;
/**
 * In characters, for the header and for the footer; the rest is cut off.
 */
const longestHeader = 500;

export function readSettings(
  frame: Found,
  relationships: readonly Relationship[],
  palette: Palette,
): SheetSettings {
  // Keeps only breaks marked as manual. An entry with man="1" and id="12" gives 12, while an id
  // that is 0 or unreadable is falsy and falls out.
  const breaks = (list: string) =>
    listOf(frame, list)
      .flatMap(entry => (on(entry, "man") && wholeIn(entry.attributes.id)) || [])
      .slice(0, mostEntries);
  return {
    merges: listOf(frame, "mergeCells").flatMap(merge => rangeOf(merge.attributes.ref) ?? []),
    links: readLinks(frame, relationships),
    conditionalRules: readConditionalRules(frame, palette),
    dataValidations: readValidations(frame),
    autoFilter: rangeOf(firstChild(frame, "autoFilter")?.attributes.ref) ?? null,
    filterColumns: readFilterColumns(frame),
    sheetProtection: readProtection(frame),
    rowBreaks: breaks("rowBreaks"),
    colBreaks: breaks("colBreaks"),
    pageSetup: readPageSetup(frame),
    protectedRanges: listOf(frame, "protectedRanges")
      .flatMap(range => {
        const { name, sqref } = range.attributes;
        // A range needs both a name and a reference to be kept.
        return name && sqref ? { name, sqref, hasPassword: hasPassword(range) } : [];
      })
      .slice(0, mostEntries),
  };
}

/** A place in a workbook stands behind a "#". */
function readLinks(frame: Found, relationships: readonly Relationship[]): SheetSettings["links"] {
  // Grouped once, so that a link is matched against the few relationships with its id and not
  // against the whole list.
  const byId = Map.groupBy(relationships, ({ id }) => id);
  return listOf(frame, "hyperlinks").flatMap(link => {
    const { ref, location, "r:id": id = "" } = link.attributes;
    const address = relationshipOf(byId.get(id) ?? relationships, link)?.target ?? "";
    // A location of "Data!A1" without an address gives "#Data!A1". A link with neither, or without
    // a readable range, is dropped.
    const [range, target] = [rangeOf(ref), location ? `${address}#${location}` : address];
    return range && target ? { range, target } : [];
  });
}

function readPageSetup(frame: Found): PageSetupMeta | null {
  const setup = firstChild(frame, "pageSetup")?.attributes ?? {};
  const options = firstChild(frame, "printOptions");
  const margins = firstChild(frame, "pageMargins")?.attributes;
  // A margin that is missing or unreadable counts as 0, and the others are held between 0 and 10.
  const inches = (side: string) => clamp(numberIn(margins?.[side]) ?? 0, 0, 10);
  const line = (name: string) =>
    textContent(firstChild(frame, "headerFooter", name)).slice(0, longestHeader) || undefined;
  const found: PageSetupMeta = {
    orientation: oneOf(setup.orientation, "portrait", "landscape"),
    paperSize: wholeIn(setup.paperSize, 1, 256),
    scale: wholeIn(setup.scale, 10, 400),
    fitToWidth: wholeIn(setup.fitToWidth, 0, 32_767),
    fitToHeight: wholeIn(setup.fitToHeight, 0, 32_767),
    fitToPage: flag(isTrue(firstChild(frame, "sheetPr", "pageSetUpPr")?.attributes.fitToPage)),
    margins: margins && {
      left: inches("left"),
      right: inches("right"),
      top: inches("top"),
      bottom: inches("bottom"),
      header: inches("header"),
      footer: inches("footer"),
    },
    printGridlines: flag(on(options, "gridLines")),
    printHeadings: flag(on(options, "headings")),
    oddHeader: line("oddHeader"),
    oddFooter: line("oddFooter"),
  };
  // Page elements that yield no usable setting count the same as none at all.
  return Object.values(found).some(value => value !== undefined) ? found : null;
}

/** A sheet of a chart, a dialog or macros counts as locked for good: what is typed into it could not be saved. */
function readProtection(frame: Found): SheetSettings["sheetProtection"] {
  // A sheet without a frame fails this test too and counts as locked.
  if (frame?.name !== "worksheet") return { protected: true, hasPassword: true };
  const protection = firstChild(frame, "sheetProtection");
  if (!protection) return null;
  // The element alone does not lock the sheet: protected is true only if its sheet attribute is
  // on. Null above means there is no such element.
  return { protected: on(protection, "sheet"), hasPassword: hasPassword(protection) };
}
