/** An edit of a text that others have changed since it was made. */
import { mergeLetters } from "../../../common/merged-texts.ts";
import type { Paragraph, TextRun } from "../../model/index.ts";
import type { EditParagraph, EditRun } from "./merge.ts";

interface Letter {
  readonly letter: string;
  readonly paragraph: number;
  /** Nothing for the end of a paragraph. */
  readonly run?: number;
}

/** No text has it: a line break is a line feed. */
const PARAGRAPH_END = "\r";

function lettersOf(paragraphs: readonly { runs: readonly { text: string }[] }[]): Letter[] {
  return paragraphs.flatMap(({ runs }, paragraph) => [
    ...runs.flatMap(({ text }, run) => Array.from(text, letter => ({ letter, paragraph, run }))),
    { letter: PARAGRAPH_END, paragraph },
  ]);
}

/**
 * The edits that do to `present` what the given ones do to `before`. What others have written or formatted meanwhile
 * stays, unless just that was changed here too.
 */
export function rebasedEdits(
  before: readonly Paragraph[],
  edits: readonly EditParagraph[],
  present: readonly Paragraph[],
  merge = mergeLetters,
): EditParagraph[] {
  const [own, theirs] = [lettersOf(edits), lettersOf(present)];
  const [old, mine, now] = [lettersOf(before), own, theirs].map(all => all.map(one => one.letter));
  const merged = merge(old ?? [], mine ?? [], now ?? []).map(place => ({
    own: own[place.own ?? -1],
    theirs: theirs[place.theirs ?? -1],
  }));

  const sourceOf = ({ paragraph, run }: Letter): string => {
    const { srcPara = paragraph, runs = [] } = edits[paragraph] ?? {};
    return run === undefined ? `${srcPara}` : `${srcPara} ${runs[run]?.srcRun ?? run}`;
  };
  /** Where the paragraphs and runs from which the edits take their format are now. */
  const successors = new Map<string, Letter>();
  for (const { own, theirs } of merged)
    if (own && theirs) successors.set(sourceOf(own), successors.get(sourceOf(own)) ?? theirs);

  const result: EditParagraph[] = [];
  let line: typeof merged = [];
  let last = 0;
  for (const place of merged) {
    const { own, theirs } = place;
    if ((own ?? theirs)?.run !== undefined) {
      line.push(place);
      continue;
    }
    const source = theirs ?? (own && successors.get(sourceOf(own)));
    last = source?.paragraph ?? last;
    const runs = line.map(({ own, theirs }): EditRun => {
      const look = theirs ?? (own && successors.get(sourceOf(own)));
      const letter = (own ?? theirs)?.letter ?? "";
      return { ...lookIn(present, last, look), ...changesOf(edits, own), text: letter };
    });
    if (!runs.length && present[last]?.runs.length) runs.push({ text: "", srcRun: 0 });
    result.push({ ...formatOf(before, edits, own), srcPara: last, runs: joined(runs) });
    line = [];
  }
  return result;
}

/** What an edit changes of a run beside its words. */
function changesOf(edits: readonly EditParagraph[], own: Letter | undefined): Partial<EditRun> {
  const {
    text: _,
    srcRun: __,
    ...changes
  } = edits[own?.paragraph ?? -1]?.runs[own?.run ?? -1] ?? {};
  return changes;
}

/** What an edit changes of a paragraph. An editor also sends what it only shows. */
function formatOf(
  before: readonly Paragraph[],
  edits: readonly EditParagraph[],
  own: Letter | undefined,
): Partial<EditParagraph> {
  const edit = own && edits[own.paragraph];
  if (!edit) return {};
  const { runs: _, srcPara = own.paragraph, align, level, ...changes } = edit;
  const source = before[srcPara];
  return {
    ...changes,
    ...(align !== source?.align && { align }),
    ...(level !== (source?.level ?? 0) && { level }),
  };
}

/** The look of a run for letters in the paragraph that takes its format from a given one. */
function lookIn(
  present: readonly Paragraph[],
  paragraph: number,
  look: Letter | undefined,
): Partial<EditRun> {
  const runs = present[paragraph]?.runs ?? [];
  if (look?.run !== undefined && look.paragraph === paragraph) return { srcRun: look.run };
  // Without runs it has one that tells how its first words will look.
  const srcRun = runs.length ? runs.findIndex(({ field }) => field === undefined) : 0;
  const run = look && present[look.paragraph]?.runs[look.run ?? -1];
  return { srcRun, ...(run && shownLook(run)) };
}

/** What can be seen of a run, as an edit of a run that looks otherwise. */
export function shownLook(run: TextRun): Partial<EditRun> {
  const { bold, italic, underline, strike, baseline, fontSize, fontFamily, color } = run;
  const { highlight = null } = run;
  return { bold, italic, underline, strike, baseline, fontSize, fontFamily, color, highlight };
}

/** Letters that look alike are one run. */
function joined(runs: readonly EditRun[]): EditRun[] {
  const all: { text: string; look: string; run: EditRun }[] = [];
  for (const run of runs) {
    const look = JSON.stringify({ ...run, text: "" });
    const before = all.at(-1);
    if (before?.look === look) before.text += run.text;
    else all.push({ text: run.text, look, run });
  }
  return all.map(({ text, run }) => ({ ...run, text }));
}
