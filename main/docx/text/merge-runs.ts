import type { DocxBlock, DocxRevisionInfo, DocxRun } from "../model/index.ts";

/** Neighbours that look alike and belong to the same link, comments and changes become one run. The runs given are changed. */
export function mergeRuns(runs: readonly DocxRun[]): DocxRun[] {
  const merged: DocxRun[] = [];
  for (const run of runs) {
    const last = merged.at(-1);
    if (last && runsMergeable(last, run)) last.text += run.text;
    else merged.push(run);
  }
  return merged;
}

function runsMergeable(a: DocxRun, b: DocxRun): boolean {
  return (
    // The look follows from the properties' text, but for the script, and for a symbol font that was taken out.
    a.rawRPr === b.rawRPr &&
    a.cs === b.cs &&
    a.csFont === b.csFont &&
    !standsAlone(a) &&
    !standsAlone(b) &&
    a.link?.href === b.link?.href &&
    a.link?.rId === b.link?.rId &&
    a.commentIds?.join() === b.commentIds?.join() &&
    sameRevision(a.ins, b.ins) &&
    sameRevision(a.del, b.del)
  );
}

function standsAlone(run: DocxRun): boolean {
  return (
    (run.noteRef ??
      run.xeTerm ??
      run.refField ??
      run.instrField ??
      run.math ??
      run.ruby ??
      run.image) !== undefined
  );
}

function sameRevision(a: DocxRevisionInfo | undefined, b: DocxRevisionInfo | undefined): boolean {
  return a?.author === b?.author && a?.date === b?.date && a?.id === b?.id;
}

/** The texts of all runs of a block, deleted ones too. */
export function joinRunTexts({ runs = [] }: DocxBlock): string {
  return runs.map(({ text }) => text).join("");
}

/** The words of some runs as they read now: without what a tracked change deleted. */
export function currentText(runs: readonly DocxRun[] = []): string {
  return runs.map(run => (run.del ? "" : run.text)).join("");
}
