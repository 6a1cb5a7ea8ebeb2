/**
 * An edited text, written over the XML of the old one. Each paragraph and run starts from the properties of the one it
 * came from, so a new line costs a text none of its shadows, languages, tab stops or colours of the theme.
 */
import {
  childSpans,
  childXml,
  childXmls,
  contentOf,
  editChildren,
  editSpans,
  removeChildren,
  replaceContent,
  sliceOf,
} from "../../../common/xml/patch.ts";
import { decodeXml, type XmlSpan } from "../../../common/xml/tags.ts";
import type { Paragraph, TextRun } from "../../model/index.ts";
import type { MergedText } from "./merge.ts";
import { patchBodyParagraphs } from "./patch-paragraphs.ts";
import {
  endMarkOf,
  hasSameRuns,
  isWrittenAs,
  patchParagraphRuns,
  patchRun,
  patchRunProps,
  RUN_ELEMENTS,
} from "./patch-runs.ts";
import { paragraphXml, replaceParagraphs, runXml, withParagraphXmls } from "./text-xml.ts";

/** The text body of some old paragraphs, holding what a merge made of them. */
export function writeMergedText(
  body: string,
  old: readonly Paragraph[],
  { paragraphs, flags, origins, inPlace }: MergedText,
): string {
  const stored = childXmls(body, "a:p");
  if (stored.length !== old.length) return replaceParagraphs(body, paragraphs);
  const written = origins.map(({ paragraph: from, runs }, i) => {
    const [paragraph, source] = [paragraphs[i] as Paragraph, stored[from]];
    if (source === undefined) return paragraphXml(paragraph);
    if (inPlace && hasSameRuns(source, paragraph)) return patchParagraphRuns(source, paragraph);
    const former = old[from] as Paragraph;
    const places = storedRuns(source, former);
    if (inPlace && paragraph.runs.every((_, r) => places[r]?.length))
      return replaceRuns(source, places, storedLooks(source, former, places), paragraph);
    const looks = storedLooks(source, former, places);
    const content = runsXml(
      paragraph,
      runs.map(run => looks[run]),
    );
    return `<a:p>${childXml(source, "a:pPr") ?? ""}${content}</a:p>`;
  });
  const edited = inPlace
    ? editChildren(body, "a:p", (_, i) => written[i] as string)
    : withParagraphXmls(body, written);
  return patchBodyParagraphs(edited, paragraphs, flags);
}

/** The text body of some old paragraphs after an edit that left every run in its place. */
export function writeEditedRuns(
  body: string,
  old: readonly Paragraph[],
  paragraphs: Paragraph[],
): string {
  const origins = paragraphs.map(({ runs }, paragraph) => ({
    paragraph,
    runs: [...runs.keys()],
  }));
  return writeMergedText(body, old, { paragraphs, flags: {}, origins, inPlace: true });
}

/**
 * Whole new paragraphs as a merge over old ones: what is formatted like an old paragraph or run counts as coming from
 * it. The place -1 stands for none.
 */
export function matchedByFormat(
  old: readonly Paragraph[],
  given: readonly Paragraph[],
): MergedText {
  const paragraphFormat = (paragraph: Paragraph) => paragraphXml({ ...paragraph, runs: [] });
  const runFormat = ({ field, ...run }: TextRun) => `${field} ${runXml({ ...run, text: "" })}`;
  const origins = given.map((one, i) => {
    const paragraph = placeOfLike(one, i, old, paragraphFormat);
    const sources = old[paragraph]?.runs ?? [];
    return { paragraph, runs: one.runs.map((run, r) => placeOfLike(run, r, sources, runFormat)) };
  });
  const paragraphs = origins.map(({ paragraph, runs }, i) => {
    const one = given[i] as Paragraph;
    const sourceOf = (r: number) => old[paragraph]?.runs[runs[r] as number];
    return {
      ...one,
      runs: one.runs.map((run, r) => ({ ...(sourceOf(r) ?? run), text: run.text })),
    };
  });
  return { paragraphs, flags: {}, origins, inPlace: false };
}

/** The place of the first of some others with the same format, unless the one in its own place has it. */
function placeOfLike<T>(one: T, place: number, others: readonly T[], formatOf: (of: T) => string) {
  const [format, formats] = [formatOf(one), others.map(formatOf)];
  return formats[place] === format ? place : formats.indexOf(format);
}

const renamed = (properties: string, name: string) =>
  properties.replace(/(?<=<\/?)a:(rPr|endParaRPr)\b/g, name);

/** A paragraph without its words. New ones will look as the first did. */
export function emptiedParagraph(xml: string): string {
  const look =
    childXml(childXml(xml, RUN_ELEMENTS), "a:rPr") ?? childXml(xml, "a:endParaRPr") ?? "";
  const mark = removeChildren(renamed(look, "a:endParaRPr"), ["a:hlinkClick", "a:hlinkMouseOver"]);
  return replaceContent(xml, (childXml(xml, "a:pPr") ?? "") + mark);
}

/** Where the runs of a paragraph stand in its XML. One with line breaks was written as several. */
function storedRuns(xml: string, { runs }: Paragraph): XmlSpan[][] {
  const stored = childSpans(xml, RUN_ELEMENTS);
  return runs.map(run => {
    const text = childXml(stored[0] && sliceOf(xml, stored[0]), "a:t") ?? "";
    // Other programs may leave a line feed in a text.
    const isWhole = decodeXml(contentOf(text)) === run.text;
    return stored.splice(0, isWhole ? 1 : childSpans(`<a:p>${runXml(run)}</a:p>`).length);
  });
}

/** The a:rPr of each run of a paragraph, where it has one. */
function storedLooks(
  xml: string,
  paragraph: Paragraph,
  places: readonly XmlSpan[][],
): (string | undefined)[] {
  const end = endMarkOf(paragraph) && childXml(xml, "a:endParaRPr");
  if (end) return [renamed(end, "a:rPr")];
  return places.map(pieces => {
    const piece = pieces.find(({ name }) => name !== "a:br");
    return childXml(piece && sliceOf(xml, piece), "a:rPr");
  });
}

/** A paragraph with its runs written anew, each in the look that it has, between all else that it holds. */
function replaceRuns(
  xml: string,
  places: readonly XmlSpan[][],
  looks: readonly (string | undefined)[],
  { runs }: Paragraph,
): string {
  const written = places.flatMap((pieces, r) => {
    const [run, look, piece] = [runs[r], looks[r], pieces[0]];
    if (!run || !piece) return pieces.map(() => "");
    // Breaks and fields have more than their look.
    const isKept = pieces.length === 1 && piece.name !== "a:r" && isWrittenAs(piece.name, run);
    const first = isKept
      ? patchRun(sliceOf(xml, piece), run)
      : runXml(run, look && patchRunProps(look, run));
    return [first, ...pieces.slice(1).map(() => "")];
  });
  return editSpans(xml, places.flat(), (_, i) => written[i] as string);
}

function runsXml(paragraph: Paragraph, looks: readonly (string | undefined)[]): string {
  const properties = paragraph.runs.map((run, r) => looks[r] && patchRunProps(looks[r], run));
  // Other programs take the height of an empty line from its end mark.
  if (endMarkOf(paragraph) && properties[0]) return renamed(properties[0], "a:endParaRPr");
  return paragraph.runs.map((run, r) => runXml(run, properties[r])).join("");
}
