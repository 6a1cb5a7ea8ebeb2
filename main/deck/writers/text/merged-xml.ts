/**
 * An edited text, written over the XML of the old one. Each paragraph and run starts from the properties of the one it
 * came from, so a new line costs a text none of its shadows, languages, tab stops or colours of the theme.
 */
import { childSpans, childXml, childXmls } from "../../../common/xml/patch.ts";
import type { Paragraph } from "../../model/index.ts";
import type { MergedText } from "./merge.ts";
import { patchBodyParagraphs } from "./patch-paragraphs.ts";
import { endMarkOf, linesUp, patchBodyRuns, patchRunProps, RUN_ELEMENTS } from "./patch-runs.ts";
import { paragraphXml, replaceParagraphs, runXml, withParagraphXmls } from "./text-xml.ts";

/** The text body of some old paragraphs, holding what a merge made of them. */
export function writeMergedText(
  body: string,
  old: readonly Paragraph[],
  { paragraphs, flags, origins, inPlace }: MergedText,
): string {
  const stored = childXmls(body, "a:p");
  if (stored.length !== old.length) return replaceParagraphs(body, paragraphs);
  if (inPlace && linesUp(body, paragraphs))
    return patchBodyParagraphs(patchBodyRuns(body, paragraphs), paragraphs, flags);
  const written = origins.map(({ paragraph: from, runs }, i) => {
    const [paragraph, source] = [paragraphs[i] as Paragraph, stored[from]];
    if (source === undefined) return paragraphXml(paragraph);
    const looks = storedLooks(source, old[from] as Paragraph);
    const content = runsXml(
      paragraph,
      runs.map(run => looks[run]),
    );
    return `<a:p>${childXml(source, "a:pPr") ?? ""}${content}</a:p>`;
  });
  return patchBodyParagraphs(withParagraphXmls(body, written), paragraphs, flags);
}

const renamed = (properties: string, name: string) =>
  properties.replace(/(?<=<\/?)a:(rPr|endParaRPr)\b/g, name);

/** The a:rPr of each run of a paragraph, where it has one. */
function storedLooks(xml: string, paragraph: Paragraph): (string | undefined)[] {
  const end = endMarkOf(paragraph) && childXml(xml, "a:endParaRPr");
  if (end) return [renamed(end, "a:rPr")];
  const stored = childXmls(xml, RUN_ELEMENTS);
  return paragraph.runs.map(run => {
    // A run with line breaks was written as several.
    const pieces = stored.splice(0, childSpans(`<a:p>${runXml(run)}</a:p>`).length);
    return childXml(
      pieces.find(piece => !piece.startsWith("<a:br")),
      "a:rPr",
    );
  });
}

function runsXml(paragraph: Paragraph, looks: readonly (string | undefined)[]): string {
  const properties = paragraph.runs.map((run, r) => looks[r] && patchRunProps(looks[r], run));
  // Other programs take the height of an empty line from its end mark.
  if (endMarkOf(paragraph) && properties[0]) return renamed(properties[0], "a:endParaRPr");
  return paragraph.runs.map((run, r) => runXml(run, properties[r])).join("");
}
