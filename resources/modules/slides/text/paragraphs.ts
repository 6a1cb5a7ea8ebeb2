/** From the deck's paragraphs to the editor's document, and back as edits that keep all they do not name. */
import type { Node } from "prosemirror-model";
import type { BulletSpec, Paragraph, TextRun } from "../../../../main/deck/model/index.ts";
import type { EditParagraph, EditRun, LinkTarget } from "../../../../main/deck/writers/index.ts";
import { attrsOf, type Look, type RunAttrs, runOf, schema } from "./schema.ts";

/** What the deck's paragraphs and their runs stem from, place by place. Each edit that is sent moves them. */
export type Origins = readonly { readonly paragraph: number; readonly runs: readonly string[] }[];

/** What typing can change of a run, with the value that a run has when it says nothing. */
const EDITABLE = {
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  baseline: 0,
  fontSize: undefined,
  fontFamily: undefined,
  color: undefined,
};

/** What typed text can take its format from. */
function runsOf({ runs, firstRun }: Paragraph): readonly TextRun[] {
  return firstRun && !runs.length ? [firstRun] : runs;
}

let read = 0;

export function documentOf(paragraphs: readonly Paragraph[]): { doc: Node; origins: Origins } {
  const origins = paragraphs.map(paragraph => {
    // Undo brings back pieces of earlier readings.
    const origin = read++;
    return { paragraph: origin, runs: runsOf(paragraph).map((_, r) => `${origin} ${r}`) };
  });
  const nodes = paragraphs.map((paragraph, p) => {
    const origin = origins[p]?.paragraph;
    const { runs: _, firstRun: __, ...format } = paragraph;
    const marked = runsOf(paragraph).map(({ text, ...look }, r) => ({
      text,
      run: { origin: `${origin} ${r}`, look },
    }));
    const content = marked.flatMap(({ text, run }) => piecesOf(text, run));
    const { run } = marked.find(({ text }) => text.trim()) ?? marked[0] ?? {};
    return schema.node("paragraph", { origin, format, ...(run && { run }) }, content);
  });
  return { doc: schema.node("doc", null, nodes), origins };
}

/** A run as the nodes of the editor. */
export function piecesOf(text: string, run: RunAttrs): Node[] {
  const marks = [schema.mark("run", run)];
  if (run.look.field) return [schema.node("field", { text }, undefined, marks)];
  return text
    .split(/(\n)/)
    .filter(Boolean)
    .map(part =>
      part === "\n" ? schema.node("break", null, undefined, marks) : schema.text(part, marks),
    );
}

/**
 * The edits that make the document of `present`, which stems from `known`; and what it will stem from then, with the
 * paragraphs that it consists of.
 */
export function editsOf(doc: Node, present: readonly Paragraph[], known: Origins) {
  const origins: Origins[number][] = [];
  const paragraphs: Paragraph[] = [];
  const edits = doc.children.map((paragraph, p): EditParagraph => {
    const { origin, format, run } = attrsOf(paragraph);
    const stems = known.slice(0, present.length).map(({ paragraph }) => paragraph);
    const srcPara = placeOf(origin, stems, p) ?? Math.max(Math.min(p, present.length - 1), 0);
    const source = present[srcPara] ?? { runs: [] };
    const pieces = paragraph.children.map(piece => ({
      ...runOf(piece, paragraph),
      text: piece.textContent,
      isField: piece.type.name === "field",
    }));
    // An empty paragraph keeps the run that tells its height.
    if (!pieces.length && source.runs.length) pieces.push({ ...run, text: "", isField: false });
    origins.push({ paragraph: origin, runs: pieces.map(piece => piece.origin) });
    paragraphs.push({ ...format, runs: pieces.map(({ look, text }) => ({ ...look, text })) });

    const runs = pieces.map(({ text, look, isField, origin }, r): EditRun => {
      const fits = (other?: TextRun) => other && other.field === (isField ? look.field : undefined);
      const own = placeOf(origin, known[srcPara]?.runs ?? [], r) ?? -1;
      const sources = runsOf(source);
      const srcRun = fits(sources[own]) ? own : sources.findIndex(fits);
      return { text, srcRun, ...differences(look, sources[srcRun]) };
    });
    const { bullet = { type: "none" }, indent = 0 } = format;
    return {
      srcPara,
      runs,
      align: format.align,
      level: format.level ?? 0,
      ...(!isLike(bullet, source.bullet) && {
        bullet: bullet.type,
        ...(!isUsual(bullet) && { bulletSpec: bullet }),
        // A usual sign has the deck's own room.
        ...((bullet.type === "number" || !isUsual(bullet)) &&
          indent < 0 && { bulletHangEmu: -indent }),
      }),
    };
  });
  return { edits, origins, paragraphs };
}

/** The toolbar names only the kind. */
const isUsual = (bullet: BulletSpec) => Object.keys(bullet).length === 1;

const isLike = (bullet: BulletSpec, other: BulletSpec = { type: "none" }): boolean =>
  bullet.type === other.type &&
  (isUsual(bullet) ||
    (["char", "numType", "startAt", "font"] as const).every(name => bullet[name] === other[name]));

/** Its own place, if it can be: a text whose pieces all stay is patched, and not written anew. */
function placeOf<Origin>(
  origin: Origin,
  among: readonly Origin[],
  place: number,
): number | undefined {
  const found = among[place] === origin ? place : among.indexOf(origin);
  return found < 0 ? undefined : found;
}

function differences(look: Look, source: Look = {}): Partial<EditRun> {
  const changed = Object.entries(EDITABLE).flatMap(([name, usual]) => {
    const [now = usual, before = usual] = [look, source].map(run => run[name as keyof Look]);
    return now === before || now === undefined ? [] : [[name, now]];
  });
  const link = look.hyperlink === source.hyperlink ? {} : { link: linkOf(look.hyperlink) };
  const { highlight = null } = look;
  const marker = highlight === (source.highlight ?? null) ? {} : { highlight };
  return { ...Object.fromEntries(changed), ...link, ...marker };
}

/** A link as runs and drawings write it. */
export function linkOf(address: string | null | undefined): LinkTarget | null {
  if (!address) return null;
  const slide = /^slide:(\d+)$/.exec(address)?.[1];
  return slide ? { kind: "slide", slideIndex: Number(slide) } : { kind: "url", url: address };
}
