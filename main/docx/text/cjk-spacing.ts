/*
 * Widens the character spacing of runs by the share of CJK characters in their text. Runs are
 * gathered from paragraphs, tables, text boxes and headers into one set and then changed in place.
 * A second call on the same blocks would widen them again.
 */
import type {
  AnchoredBox,
  DocxBlock,
  DocxRun,
  DocxTable,
  HeaderFooterContent,
} from "../model/index.ts";

const cjk =
  /[\u1100-\u11FF\u2E80-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFF60\u{20000}-\u{10FFFF}]/gu;

/** Where narrow and wide characters are balanced, the spacing of a wide one counts twice. Changes the runs. */
export function widenCjkCharSpacing(
  blocks: readonly DocxBlock[],
  headers: readonly HeaderFooterContent[],
): void {
  const inHeaders = headers
    .flatMap(({ paras }) => paras)
    .flatMap(({ runs, cells = [] }) => [...runs, ...cells.flatMap(({ paras }) => paras.flat())]);
  // Two relationships may name one header.
  for (const run of new Set([...blocks.flatMap(runsOfBlock), ...inHeaders])) {
    if (!run.charSpacingTwips || !run.text) continue;
    // Spreading the text counts code points, as the `u` pattern does, so a character beyond the
    // basic plane is one in both. Two wide characters out of four turn a spacing of 10 into 15.
    const cjkShare = (run.text.match(cjk)?.length ?? 0) / [...run.text].length;
    run.charSpacingTwips = Math.round(run.charSpacingTwips * (1 + cjkShare) * 10) / 10;
  }
}

function runsOfBlock({ runs = [], strayRuns = [], table, textboxes }: DocxBlock): DocxRun[] {
  return [...runs, ...strayRuns, ...(table ? runsOfTable(table) : []), ...runsOfBoxes(textboxes)];
}

/**
 * Calls itself for nested tables, so runs at any depth are reached.
 */
function runsOfTable({ rows }: DocxTable): DocxRun[] {
  return rows
    .flat()
    .flatMap(({ richParas = [], anchoredBoxes, nestedTables = [] }) => [
      ...richParas.flatMap(({ runs }) => runs),
      ...runsOfBoxes(anchoredBoxes),
      ...nestedTables.flatMap(runsOfTable),
    ]);
}

function runsOfBoxes(boxes: readonly AnchoredBox[] = []): DocxRun[] {
  return boxes.flatMap(({ paras }) => paras.flatMap(({ runs }) => runs));
}
