/*
 * Replaces the fields in a header's raw XML by plain runs. Complex fields, which are spread over
 * several runs between w:fldChar marks, are resolved first, then w:fldSimple and w:pgNum, and the
 * marks that are left are removed at the end. Both kinds of field share markerRun, which knows the
 * page fields.
 */
import { pageCountMarker, pageNumberMarker } from "../model/index.ts";
import { tryParseXml } from "../xml/nodes.ts";
import {
  elementBlock,
  elementsIn,
  firstTag,
  hasTag,
  innerXml,
  rawAttribute,
  replaceElements,
  type Span,
  spansOf,
  withoutElements,
} from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";

/** A header's text without fields: the page's number and the count of pages become markers, any other its last result. */
export function resolveFields(xml: string): string {
  const simple = replaceElements(resolveComplexFields(xml), "w:fldSimple", field => {
    const instruction = rawAttribute(firstTag(field, "w:fldSimple"), "w:instr") ?? "";
    return markerRun(instruction, field) ?? innerXml(field);
  });
  return withoutElements(
    replaceElements(simple, "w:pgNum", () => `<w:t>${pageNumberMarker}</w:t>`),
    "w:fldChar",
  );
}

function markerRun(instruction: string, field: string): string | undefined {
  // The word boundaries keep PAGEREF from passing for PAGE, and capitals are required.
  const marker = /\bNUMPAGES\b/.test(instruction)
    ? pageCountMarker
    : /\bPAGE\b/.test(instruction) && pageNumberMarker;
  // The marker takes over the run properties found in the field, so it keeps their formatting.
  return marker ? `<w:r>${elementBlock(field, "w:rPr")}<w:t>${marker}</w:t></w:r>` : undefined;
}

function resolveComplexFields(xml: string): string {
  let result = "";
  let done = 0;
  let begin: Span | undefined;
  let separator: Span | undefined;
  for (const edge of spansOf(xml, "w:fldChar")) {
    const type = rawAttribute(xml.slice(edge.start, edge.end), "w:fldCharType");
    if (type === "begin") begin ??= edge;
    else if (begin && type === "separate") separator ??= edge;
    else if (begin && type === "end") {
      // A field without a separate mark has no result, so an empty string stands for it.
      const shown = shownRuns(
        xml.slice(begin.start, edge.end),
        separator ? xml.slice(separator.end, edge.start) : "",
      );
      if (shown !== undefined) {
        // The cut starts and ends inside a run, at the marks themselves. The run before it
        // therefore has to be closed and a new one opened for what follows.
        result += `${xml.slice(done, begin.start)}</w:r>${shown}<w:r>`;
        done = edge.end;
      }
      begin = separator = undefined;
    }
  }
  return result + xml.slice(done);
}

/** The runs that take a field's place; nothing where cutting it out would tear an element apart, or lose words. */
function shownRuns(field: string, result: string): string | undefined {
  // The piece parses only if its begin and end marks lie at the same level. A field that begins in
  // a hyperlink and ends behind it fails here and is left in place.
  if (!tryParseXml(`<w:p><w:r>${field}</w:r></w:p>`)) return undefined;
  const marker = markerRun(textsOf(field, "w:instrText").join(""), field);
  const runs = elementsIn(result, "w:r")
    .filter(run => hasTag(run, "w:t|w:tab"))
    .join("");
  // Fewer w:t in the kept runs than in the whole result means that some text lies outside them, so
  // the field is not cut out.
  return (
    marker ?? (textsOf(runs, "w:t").length === textsOf(result, "w:t").length ? runs : undefined)
  );
}
