import { withAttributes } from "../../common/xml/patch.ts";
import { changeChild, workbookOrder } from "../package/elements.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { removeParts } from "../package/parts.ts";
import { readRelationships, removeRelationships } from "../package/relationships.ts";

/** A workbook that asks whoever opens it to compute all formulas anew. */
export function setFullCalcOnLoad(workbookXml: string): string {
  return changeChild(workbookXml, "calcPr", workbookOrder, calcPr =>
    withAttributes(calcPr, { fullCalcOnLoad: 1 }, "last"),
  );
}

/** Removes the stored order of computing, which is wrong once cells or sheets have changed. */
export async function dropCalculationChain(overlay: PackageOverlay): Promise<void> {
  const chains = (await readRelationships(overlay, workbookPath)).filter(
    ({ kind }) => kind === "calcChain",
  );
  await removeParts(overlay, ["xl/calcChain.xml", ...chains.flatMap(({ path }) => path ?? [])]);
  await removeRelationships(
    overlay,
    workbookPath,
    chains.map(({ id }) => id),
  );
}
