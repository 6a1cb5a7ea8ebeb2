/**
 * Deleting and copying text takes along the marks that stand in it, of which the format wants each once and with its
 * partner. Only what an edit has broken is mended: what the file had wrong before stays as it was.
 */
import { editSpans, ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { newId } from "../model/schema.ts";
import { mayCall, withoutNewCalls } from "./calls.ts";

interface Found {
  readonly start: number;
  readonly end: number;
  readonly xml: string;
}

const RANGE_EDGES =
  /<w:(?:bookmark|perm|commentRange|move(?:From|To)Range)(?:Start|End)\s[^>]*?(?:\/>|>\s*<\/w:\w+>)/g;
const REFERENCES = /<w:(?:comment|footnote|endnote)Reference\s[^>]*\/>/g;
const FIELD_PARTS = /<w:(fldChar|instrText)\b[^>]*?(?:\/>|>.*?<\/w:\1>)/gs;
const NUMBERED =
  /<(?:wp:docPr|w:id|w:ins|w:del|w:rPrChange|w:pPrChange|w:moveTo|w:moveFrom)\s[^>]*>/g;
/** The tags that all of those begin with. */
const MARKS = /<(?:w:id|wp:docPr|w:fldChar|w:instrText|w:\w+\s(?:[^>]*\s)?w:id)\b[^>]*>/g;

const findAll = (xml: string, pattern: RegExp): Found[] =>
  Array.from(xml.matchAll(pattern), ({ 0: tag, index }) => ({
    start: index,
    end: index + tag.length,
    xml: tag,
  }));
const nameIn = ({ xml }: Found) => xml.slice(1, xml.search(/\s/));
const idAttribute = (found: Found) =>
  ({ "wp:docPr": "id", "w:id": "w:val" })[nameIn(found)] ?? "w:id";
const keyOf = (found: Found) => `${nameIn(found)} ${ownAttribute(found.xml, idAttribute(found))}`;
const without = (xml: string, spans: readonly Found[]) => editSpans(xml, spans, () => "");

/**
 * The strings of the main part after an edit, given the part before; nothing when it has not changed. `links`: those
 * that it has to other places, by their relationships.
 */
export function mended(
  strings: readonly string[],
  original: string,
  links: ReadonlyMap<string, string>,
): readonly string[] | undefined {
  const [now, before] = differences(strings, original);
  if (now === before) return undefined;
  const hasAllMarks = String(now.match(MARKS)) === String(before.match(MARKS));
  const hasCalls = mayCall(now, links);
  if (hasAllMarks && !hasCalls) return strings;
  const xml = strings.join("");
  const paired = hasAllMarks ? xml : withWholePairs(xml, original);
  const whole = hasCalls ? withoutNewCalls(paired, original, links) : paired;
  return whole === xml ? strings : whole.split(/(?=<w:p[ >])/);
}

function withWholePairs(xml: string, original: string): string {
  let result = without(xml, surplus(xml, original, REFERENCES));
  result = without(result, surplus(result, original, RANGE_EDGES));
  result = without(result, widowed(result, original));
  const broken = brokenFields(result);
  if (broken.length > 0 && brokenFields(original).length === 0) result = without(result, broken);
  return editSpans(result, surplus(result, original, NUMBERED), (tag, _, found) =>
    withAttributes(tag, { [idAttribute(found)]: newId() }),
  );
}

/** Of each text, the stretch outside which both are alike. */
function differences(strings: readonly string[], original: string): [string, string] {
  let [first, last, start, end] = [0, strings.length, 0, original.length];
  for (; first < last; first++) {
    const string = strings[first] as string;
    if (original.slice(start, start + string.length) !== string) break;
    start += string.length;
  }
  for (; first < last; last--) {
    const string = strings[last - 1] as string;
    if (original.slice(Math.max(start, end - string.length), end) !== string) break;
    end -= string.length;
  }
  return [strings.slice(first, last).join(""), original.slice(start, end)];
}

/** Those that repeat an id more often than the file did. */
function surplus(xml: string, original: string, pattern: RegExp): Found[] {
  const repeated = [...Map.groupBy(findAll(xml, pattern), keyOf)].filter(
    ([, alike]) => alike.length > 1,
  );
  if (repeated.length === 0) return [];
  const before = Map.groupBy(findAll(original, pattern), keyOf);
  return repeated
    .flatMap(([key, alike]) => alike.slice(before.get(key)?.length ?? 1))
    .sort((a, b) => a.start - b.start);
}

/** The edges of ranges that have lost their other edge, or have changed places with it. */
function widowed(xml: string, original: string): Found[] {
  const unpaired = (text: string) => {
    const ranges = Map.groupBy(findAll(text, RANGE_EDGES), edge =>
      keyOf(edge).replace(/Start|End/, ""),
    );
    return new Map(
      [...ranges].filter(
        ([, [first, second]]) => !second || !first || nameIn(first).endsWith("End"),
      ),
    );
  };
  const now = unpaired(xml);
  if (now.size === 0) return [];
  const before = unpaired(original);
  return [...now]
    .flatMap(([key, edges]) => (before.has(key) ? [] : edges))
    .sort((a, b) => a.start - b.start);
}

/** The parts of fields that lack their beginning or their end. What such a field showed stays as plain text. */
function brokenFields(xml: string): Found[] {
  const open: Found[][] = [];
  const stray: Found[] = [];
  for (const part of findAll(xml, FIELD_PARTS)) {
    const type = ownAttribute(part.xml, "w:fldCharType");
    if (type === "begin") open.push([part]);
    else if (open.length === 0) stray.push(part);
    else if (type === "end") open.pop();
    else open.at(-1)?.push(part);
  }
  return [...stray, ...open.flat()].sort((a, b) => a.start - b.start);
}
