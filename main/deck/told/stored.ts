import { fontForWords } from "../../common/fonts/vietnamese-fonts.ts";
import { piecesIn } from "../../common/told/pieces.ts";
import type { Paragraph } from "../model/index.ts";
import type { EditParagraph, EditRun } from "../writers/index.ts";
import {
  isPlain,
  SOFT_BREAK,
  type ToldParagraph,
  type ToldStretch,
  toldParagraphs,
  wordsOf,
} from "./paragraphs.ts";

/** In percent of the font's size, as office programs do it. */
const baselines = { superscript: 30, subscript: -25 };

/** A paragraph as it is kept, and as Pirro has read it. */
interface Source extends ToldParagraph {
  readonly kept: Paragraph;
}

/** A letter of a paragraph, or runs that are kept or written anew as a whole. */
interface Piece {
  readonly told: string;
  readonly runs: readonly EditRun[];
}

/**
 * Paragraphs that Pirro wrote over those it has read, as the slide keeps them: raised signs are raised, the list adds its
 * numbers by itself, and what Pirro left as it was keeps its look.
 */
export function storedParagraphs(
  old: readonly Paragraph[],
  edits: readonly EditParagraph[],
): EditParagraph[] {
  const sources = toldParagraphs(old).map((told, i): Source => {
    return { ...told, kept: old[i] as Paragraph };
  });
  return edits.map((edit, i) => {
    const words = edit.runs
      .map(({ text }) => text)
      .join("")
      .replaceAll("\n", SOFT_BREAK);
    const isSame = (source: Source | undefined) =>
      source !== undefined && withoutLabel(words, source) === wordsOf(source);
    const same = isSame(sources[i]) ? i : sources.findIndex(isSame);
    // New paragraphs at the end go on like the last one.
    const srcPara = edit.srcPara ?? (same < 0 ? Math.min(i, old.length - 1) : same);
    const source = sources[srcPara];
    if (!source) return edit;
    const hasLooks = edit.runs.some(run => Object.keys(run).length > 1);
    const runs = hasLooks
      ? formattedRuns(source, edit.runs)
      : changedRuns(source, withoutLabel(words, source));
    return { ...edit, srcPara, runs };
  });
}

/** A text without the number or bullet that its paragraph shows anyway. It may have got another place in the list. */
function withoutLabel(words: string, { label }: ToldParagraph): string {
  const own = label.trim();
  const [start = "", first = ""] = /^\s*(\S+)\s+/.exec(words) ?? [];
  // Where numbers have no sign behind them, another number may be the first word.
  const isLabel = first === own || (/\W/.test(own) && formOf(first) === formOf(own));
  return own && isLabel ? words.slice(start.length) : words;
}

const formOf = (label: string) =>
  label
    .replace(/[a-z]+/g, "a")
    .replace(/[A-Z]+/g, "A")
    .replace(/\d+/g, "0");

function formattedRuns(source: Source, runs: readonly EditRun[]): EditRun[] {
  return runs.flatMap((run, i) => {
    const text = i ? run.text : withoutLabel(run.text, source);
    return writtenRuns(source, text, run.srcRun ?? plainRunNear(source, i)).map(one => ({
      ...run,
      ...one,
    }));
  });
}

/** Only what differs from the old words is written anew. It looks like what it replaces. */
function changedRuns(source: Source, words: string): EditRun[] {
  const pieces = source.stretches.flatMap(stretch => piecesOf(source, stretch));
  let [first, from] = [0, 0];
  for (let piece = pieces[0]; piece && words.startsWith(piece.told, from); piece = pieces[++first])
    from += piece.told.length;
  let [last, to] = [pieces.length, words.length];
  while (last > first) {
    const { told } = pieces[last - 1] as Piece;
    if (to - told.length < from || !words.endsWith(told, to)) break;
    to -= told.length;
    last--;
  }
  const [like] = pieces[last > first ? first : first - 1]?.runs ?? [];
  return joined([
    ...pieces.slice(0, first).flatMap(({ runs }) => runs),
    ...writtenRuns(source, words.slice(from, to), plainRunNear(source, like?.srcRun ?? 0)),
    ...pieces.slice(last).flatMap(({ runs }) => runs),
  ]);
}

function piecesOf({ kept }: Source, { told, runs }: ToldStretch): Piece[] {
  const stored = runs.map(srcRun => ({ text: kept.runs[srcRun]?.text ?? "", srcRun }));
  const letters = stored.flatMap(({ text, srcRun }) =>
    Array.from(text, text => ({ text, srcRun })),
  );
  const read = [...told];
  const isField = kept.runs[runs[0] ?? 0]?.field !== undefined;
  if (isField || read.length !== letters.length) return [{ told, runs: stored }];
  return letters.map((letter, i) => ({ told: read[i] ?? "", runs: [letter] }));
}

function writtenRuns({ kept }: Source, text: string, srcRun: number): EditRun[] {
  const { baseline, strike, fontFamily = "" } = kept.runs[srcRun] ?? {};
  // A font from before Unicode would show them as other letters.
  const like = /[^ -~]/.test(text) ? fontForWords(fontFamily) : undefined;
  return piecesIn(text).map(({ text, height, struck }) => ({
    text: like?.caps ? text.toUpperCase() : text,
    srcRun,
    ...(like && { fontFamily: like.font }),
    ...((height || baseline) && { baseline: height ? baselines[height] : 0 }),
    ...((struck || strike) && { strike: struck }),
  }));
}

/** The nearest run in which any letter can stand: none that is raised, or in a font of signs. */
function plainRunNear({ kept }: Source, place: number): number {
  const plain = kept.runs.flatMap((run, i) => (isPlain(run) ? i : []));
  const distance = (i: number) => Math.abs(i - place);
  return plain.toSorted((one, other) => distance(one) - distance(other))[0] ?? 0;
}

/** Letters of the same run are one again. */
function joined(runs: readonly EditRun[]): EditRun[] {
  const all: { -readonly [Field in keyof EditRun]: EditRun[Field] }[] = [];
  for (const run of runs) {
    const before = all.at(-1);
    const isSame =
      before?.srcRun === run.srcRun &&
      before?.baseline === run.baseline &&
      before?.fontFamily === run.fontFamily &&
      before?.strike === run.strike;
    if (before && isSame) before.text += run.text;
    else all.push({ ...run });
  }
  return all.length ? all : [{ text: "" }];
}
