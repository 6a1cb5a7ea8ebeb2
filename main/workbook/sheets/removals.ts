/*
 * Decides whether sheets can leave the workbook and, if so, drops their parts and relationships
 * from the package overlay. It first gathers what hangs from the sheets, then narrows that to the
 * parts nothing else needs, and last searches the parts that stay for formulas, charts, names and
 * pivot caches that use a leaving sheet. The refusals raised here come before the first removal,
 * so a refused deletion leaves the parts in place. The sheet list and defined names inside the
 * workbook part are read here but not rewritten.
 */
import { ownAttribute } from "../../common/xml/patch.ts";
import { SheetPlanError } from "../errors.ts";
import { numberAttribute } from "../package/elements.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import {
  collectUnreferencedParts,
  reachableParts,
  removeParts,
  usualPaths,
} from "../package/parts.ts";
import { readRelationships, relatedParts, removeRelationships } from "../package/relationships.ts";
import { editPivotSource } from "../pivots/source.ts";
import { formulaUsesSheet } from "../references/formula.ts";
import { mayName, someFormula, storedForms } from "../worksheet/formulas.ts";
import { definedNamesOf, type StoredSheet } from "./sheet-list.ts";

/**
 * Relationships of these kinds neither block a deletion nor add their targets to the parts
 * considered for removal.
 */
const passedOver = ["hyperlink", "printerSettings"];
/**
 * A kind in neither list makes the deletion fail. The check covers a sheet's direct relationships
 * only, so a chart below a drawing passes without being listed.
 */
const goingAlong = [
  "drawing",
  "vmlDrawing",
  "comments",
  "threadedComment",
  "ctrlProp",
  "table",
  "image",
];

/** Removes sheets with the parts that only they use. Fails when anything that stays would miss them. */
export async function removeSheets(
  overlay: PackageOverlay,
  sheets: readonly StoredSheet[],
): Promise<void> {
  if (sheets.length === 0) return;
  const paths = sheets.map(({ path }) => path);
  const owned: string[] = [];
  for (const sheet of sheets) owned.push(...(await collectDeletableParts(overlay, sheet)));
  const dependents = await collectUnreferencedParts(
    overlay,
    await reachableParts(overlay, owned),
    paths,
  );
  // All sheets of the call are in the set before the search starts, so two sheets that refer to
  // each other can go together.
  const leaving = new Set([...paths, ...dependents]);
  // A name without localSheetId reads as -1, which matches no sheet index, so workbook-wide names
  // stay in the search.
  const names = definedNamesOf(await overlay.readText(workbookPath))
    .filter(xml => !sheets.some(({ index }) => index === numberAttribute(xml, "localSheetId", -1)))
    .join("");
  for (const sheet of sheets) {
    const user = await findUser({ overlay, leaving, names }, sheet);
    if (user)
      throw new SheetPlanError(
        `${user} "${sheet.name}" — deleting it is not allowed.`,
        "SHEET_IN_USE",
      );
  }
  await removeParts(overlay, leaving);
  await removeRelationships(
    overlay,
    workbookPath,
    sheets.map(({ relationshipId }) => relationshipId),
  );
}

async function collectDeletableParts(
  overlay: PackageOverlay,
  sheet: StoredSheet,
): Promise<string[]> {
  return (await readRelationships(overlay, sheet.path)).flatMap(({ kind, type, path }) => {
    if (!path || passedOver.includes(kind)) return [];
    if (goingAlong.includes(kind)) return [path];
    const what =
      kind === "pivotTable" ? "a pivot table" : `a part this build cannot delete safely (${type})`;
    throw new SheetPlanError(
      `Sheet "${sheet.name}" carries ${what} — deleting it is not supported yet.`,
      "SHEET_IN_USE",
    );
  });
}

/** What is left of a workbook after the removals. */
interface Remainder {
  readonly overlay: PackageOverlay;
  readonly leaving: ReadonlySet<string>;
  /** The defined names that stay, as XML. */
  readonly names: string;
}

/** The beginning of a sentence that says who needs a sheet; nothing when nobody does. */
async function findUser(rest: Remainder, { name, path }: StoredSheet): Promise<string | undefined> {
  const usesSheet = (xml: string) =>
    mayName(xml, name) && someFormula(xml, formula => formulaUsesSheet(formula, name));
  // The edit serves as a probe: its result is compared and discarded, and a difference means the
  // cache reads this sheet.
  const readsSheet = (xml: string) => editPivotSource(xml, name, () => "") !== xml;
  const forms = storedForms(name);
  if (await somePart(rest, usualPaths.worksheet, usesSheet, forms))
    return "Another sheet's formulas reference";
  if (await somePart(rest, usualPaths.chart, usesSheet, forms))
    return "A chart reads its data from";
  if (usesSheet(rest.names)) return "A workbook defined name references";
  if (await somePart(rest, usualPaths.pivotCache, readsSheet, forms))
    return "A pivot table reads its source data from";
  // A structured reference names the table and not the sheet, so the searches above miss it. For
  // table "Sales", =SALES[x] matches because both sides are lowercased and compared up to the
  // bracket.
  for (const tablePath of await relatedParts(rest.overlay, path, "table")) {
    const xml = await rest.overlay.readText(tablePath);
    const table = ownAttribute(xml, "displayName") ?? ownAttribute(xml, "name");
    if (!table) continue;
    const usesTable = (text: string) =>
      someFormula(text, formula => formula.toLowerCase().includes(`${table.toLowerCase()}[`));
    if (await somePart(rest, usualPaths.worksheet, usesTable, [`${table}[`]))
      return `Another sheet's formulas use table "${table}" on`;
    if (usesTable(rest.names)) return `A workbook defined name uses table "${table}" on`;
  }
  return undefined;
}

/** Whether a part that stays passes a test; one that is too large to load is searched for the needles instead. */
async function somePart(
  { overlay, leaving }: Remainder,
  pattern: RegExp,
  test: (xml: string) => boolean,
  needles: readonly string[],
): Promise<boolean> {
  for (const path of overlay.paths(pattern)) {
    if (leaving.has(path)) continue;
    if (
      (await overlay.canPatch(path))
        ? test(await overlay.readText(path))
        : await overlay.containsText(path, needles)
    )
      return true;
  }
  return false;
}
