import { piecesByHeight } from "../../common/told/raised.ts";
import type { Paragraph } from "../model/index.ts";
import type { EditParagraph, EditRun } from "../writers/index.ts";
import { SOFT_BREAK, type ToldParagraph, toldParagraphs } from "./paragraphs.ts";

/** In percent of the font's size, as office programs do it. */
const baselines = { superscript: 30, subscript: -25 };

/** A paragraph as it is kept, and as Pirro has read it. */
interface Source extends ToldParagraph {
  readonly kept: Paragraph;
}

/** A letter of a paragraph, or a whole run that cannot be cut. */
interface Piece {
  readonly told: string;
  readonly text: string;
  readonly srcRun: number;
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
      source !== undefined && withoutLabel(words, source) === source.runs.join("");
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
  const [start = "", first = ""] = /^\s*(\S+)\s+/.exec(words) ?? [];
  return label && formOf(first) === formOf(label.trim()) ? words.slice(start.length) : words;
}

const formOf = (label: string) =>
  label
    .replace(/[a-z]+/g, "a")
    .replace(/[A-Z]+/g, "A")
    .replace(/\d+/g, "0");

function formattedRuns(source: Source, runs: readonly EditRun[]): EditRun[] {
  return runs.flatMap((run, i) => {
    const text = i ? run.text : withoutLabel(run.text, source);
    return writtenRuns(text, run.srcRun ?? plainRunNear(source, i)).map(one => ({
      ...run,
      ...one,
    }));
  });
}

/** Only what differs from the old words is written anew. It looks like what it replaces. */
function changedRuns(source: Source, words: string): EditRun[] {
  const pieces = source.runs.flatMap((told, i) => piecesOf(source, told, i));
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
  const { srcRun = 0 } = pieces[last > first ? first : first - 1] ?? {};
  const runs = [
    ...pieces.slice(0, first),
    ...writtenRuns(words.slice(from, to), plainRunNear(source, srcRun)),
    ...pieces.slice(last),
  ];
  return joined(runs);
}

function piecesOf({ kept }: Source, told: string, srcRun: number): Piece[] {
  const { text = "", field } = kept.runs[srcRun] ?? {};
  const [letters, stored] = [[...told], [...text]];
  if (field || !letters.length || letters.length !== stored.length) return [{ told, text, srcRun }];
  return letters.map((letter, i) => ({ told: letter, text: stored[i] ?? "", srcRun }));
}

function writtenRuns(text: string, srcRun: number): EditRun[] {
  // Every other part is struck out.
  return text.split("~~").flatMap((part, i) =>
    piecesByHeight(part).map(({ text, height }) => ({
      text,
      srcRun,
      ...(height && { baseline: baselines[height] }),
      ...(i % 2 && { strike: true }),
    })),
  );
}

/** The nearest run in which any letter can stand: none that is raised, or in a font of signs. */
function plainRunNear({ kept, runs }: Source, place: number): number {
  const plain = kept.runs.flatMap(({ text, baseline, field }, i) =>
    text.trim() && text === runs[i] && !baseline && !field ? i : [],
  );
  const distance = (i: number) => Math.abs(i - place);
  return plain.toSorted((one, other) => distance(one) - distance(other))[0] ?? 0;
}

function joined(runs: readonly (Piece | EditRun)[]): EditRun[] {
  const all: { text: string; srcRun?: number; baseline?: number }[] = [];
  for (const { told, ...run } of runs as readonly (EditRun & Partial<Piece>)[]) {
    const before = all.at(-1);
    if (before && before.srcRun === run.srcRun && before.baseline === run.baseline)
      before.text += run.text;
    else all.push({ ...run });
  }
  return all.length ? all : [{ text: "" }];
}
