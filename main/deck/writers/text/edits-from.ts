import type { Paragraph } from "../../model/index.ts";
import type { EditParagraph } from "./merge.ts";
import { matchedByFormat } from "./merged-xml.ts";
import { shownLook } from "./rebase.ts";

/** The edits that make whole new paragraphs of old ones, as far as an edit can tell their formats. */
export function editsFrom(old: readonly Paragraph[], given: readonly Paragraph[]): EditParagraph[] {
  return matchedByFormat(old, given).origins.map(({ paragraph, runs }, i) => {
    const { runs: own = [], align, level = 0 } = given[i] ?? {};
    return {
      srcPara: paragraph,
      align,
      level,
      runs: own.map((run, r) => {
        const srcRun = runs[r] ?? -1;
        return { ...(srcRun < 0 && shownLook(run)), text: run.text, srcRun };
      }),
    };
  });
}
