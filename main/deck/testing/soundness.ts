/** What must hold for a deck after any edits. */
import {
  childXmls,
  elementSpans,
  elementXml,
  ownAttribute,
  sliceOf,
} from "../../common/xml/patch.ts";
import { tryParseXml } from "../../common/xml/tree.ts";
import type { SlideElement, TextBody, TextRun } from "../model/index.ts";
import { type OpenedDeck, type PptxArchive, resolveRelTarget } from "../reader/index.ts";
import { defined } from "../reader/values.ts";
import { buildRelationshipGraph, CONTENT_TYPES_PATH, modelMarkerPaths } from "../writers/index.ts";

/**
 * The pattern needs the `g` flag, without which `matchAll` throws, and a first group, which is the
 * value returned.
 */
const found = (xml: string, pattern: RegExp) =>
  Array.from(xml.matchAll(pattern), ([, value]) => value as string);

/**
 * Each fault is a phrase without its subject; `packageFaults` puts the path before it. XML that
 * does not parse ends the check at once, as the patterns below would tell nothing reliable about
 * it. `NaN` and `undefined` are traces of a failed number or an absent value joined into a string.
 */
function partFaults(archive: PptxArchive, path: string, xml: string): string[] {
  if (!tryParseXml(xml) || /NaN|undefined/.test(xml)) return ["is not well written"];
  const rels = archive.readRels(path);
  // A fallback draws the same object again and may repeat its ids, which would look like
  // duplicates.
  const shown = xml.replace(/<mc:Fallback>.*?<\/mc:Fallback>/gs, "");
  const shapeIds = found(shown, /<p:cNvPr id="(\d+)"/g);
  // An empty `r:id=""` is not matched and so passes. Only `spid` values made of digits are
  // compared with shapes here; those of legacy drawings are left to `previewFaults`. Of the ids 1,
  // 2, 2 the last is reported, because its first position, 1, lies before its own, 2.
  return [
    ...found(xml, /\sr:\w+="([^"]+)"/g)
      .filter(id => !rels.has(id))
      .map(id => `names no relationship ${id}`),
    ...found(xml, /\sspid="(\d+)"/g)
      .filter(id => !shapeIds.includes(id))
      .map(id => `animates no shape ${id}`),
    ...found(shown, /<a:(?:st|end)Cxn\b[^>]*? id="(\d+)"/g)
      .filter(id => !shapeIds.includes(id))
      .map(id => `glues a line to no shape ${id}`),
    ...shapeIds.filter((id, i) => shapeIds.indexOf(id) < i).map(id => `has two shapes ${id}`),
    ...animationFaults(shown),
    ...previewFaults(archive, path, shown),
  ];
}

const allXmls = (xml: string, name: string) =>
  elementSpans(xml, name).map(span => sliceOf(xml, span));

/** Animations that play on less than an element, or on more paragraphs than it has. */
function animationFaults(slide: string): string[] {
  // The first id in a group's XML is its own and is cut off: a group may be animated as a whole,
  // but not what lies in it, inner groups included.
  const inGroups = allXmls(slide, "p:grpSp").flatMap(group =>
    found(group, /<p:cNvPr id="(\d+)"/g).slice(1),
  );
  // Only `p:sp` is listed, so any other target counts as having no paragraphs.
  const shapes = new Map(
    allXmls(slide, "p:sp").map(shape => [ownAttribute(elementXml(shape, "p:cNvPr"), "id"), shape]),
  );
  // The controls of films and sounds work inside groups.
  const effects = slide.replace(/<p:(cMediaNode|cmd)\b.*?<\/p:\1>/gs, "");
  // Paragraph ranges count from 0: in a shape with two paragraphs an `end` of 1 is the last
  // allowed, and 2 is a fault. A target without an `end` is only tested for lying in a group.
  return allXmls(effects, "p:spTgt").flatMap(target => {
    const id = ownAttribute(target, "spid") ?? "";
    const last = ownAttribute(elementXml(target, "p:pRg"), "end");
    const count = childXmls(elementXml(shapes.get(id) ?? "", "p:txBody") ?? "", "a:p").length;
    if (inGroups.includes(id)) return `animates shape ${id} inside a group`;
    return last && Number(last) >= count ? `animates no paragraph ${last} of shape ${id}` : [];
  });
}

/** Objects that show nothing: they neither hold their picture nor name one of the slide's legacy drawing. */
function previewFaults(archive: PptxArchive, path: string, slide: string): string[] {
  const drawings = archive
    .readRels(path)
    .values()
    .filter(({ type }) => type.endsWith("/vmlDrawing"));
  // `values()` gives an iterator, which has no `join`, hence `toArray`. A drawing that cannot be
  // read counts as empty, so the objects that rely on it are reported.
  const drawn = drawings
    .map(({ target }) => archive.readText(resolveRelTarget(path, target)) ?? "")
    .toArray()
    .join("");
  // The quotes around the id keep a short one from being found inside a longer one, such as `s10`
  // in `s102`.
  return allXmls(slide, "p:oleObj")
    .filter(object => !elementXml(object, "p:pic"))
    .map(object => ownAttribute(object, "spid"))
    .filter(id => !drawn.includes(`"${id}"`))
    .map(id => `shows no picture ${id} of an object`);
}

/** What is wrong with a package: broken XML, references to nothing, parts without a type, media that nothing uses. */
export function packageFaults(archive: PptxArchive): string[] {
  const paths = [...archive.entries.keys()];
  const texts = paths
    .filter(path => /\.(xml|rels)$/.test(path))
    .map(path => [path, archive.readText(path) ?? ""] as const);
  const types = archive.readText(CONTENT_TYPES_PATH) ?? "";
  // Part names begin with a slash and archive paths do not, so it is cut off before they are
  // compared.
  const overrides = childXmls(types, "Override").map(
    entry => ownAttribute(entry, "PartName")?.slice(1) ?? "",
  );
  const defaults = childXmls(types, "Default").map(entry => `.${ownAttribute(entry, "Extension")}`);
  // Counts relationship targets and the paths that markers in the XML name. The set serves two
  // ways: what is in it must exist, and media outside it is unused.
  const used = new Set([
    ...buildRelationshipGraph(archive).incoming.keys(),
    ...texts.flatMap(([, xml]) => [...modelMarkerPaths(xml)]),
  ]);
  const isTyped = (path: string) =>
    overrides.includes(path) || defaults.some(end => path.endsWith(end));
  // A missing part that is both used and listed as an override appears twice. Only parts under
  // `ppt/media/` are reported as unused.
  return [
    ...texts.flatMap(([path, xml]) =>
      partFaults(archive, path, xml).map(fault => `${path} ${fault}`),
    ),
    ...[...used, ...overrides].filter(path => !archive.has(path)).map(path => `${path} is missing`),
    ...paths.filter(path => !isTyped(path)).map(path => `${path} has no content type`),
    ...paths
      .filter(path => path.startsWith("ppt/media/") && !used.has(path))
      .map(path => `${path} is unused`),
  ];
}

/** Letter by letter, since a line break cuts a run in two. */
function shownLetters(run: TextRun): unknown[] {
  // Defaults make a run that leaves a property out equal to one that states it, such as `bold:
  // false`. With a format on each letter, "ab" in one run equals "a" and "b" in two; line breaks
  // carry none, so their format is not compared.
  const { bold = false, italic = false, underline = false, strike = false } = run;
  const { fontSize = 18, fontFamily = "", color = "#000000", hyperlink = null } = run;
  const format = { bold, italic, underline, strike, fontSize, fontFamily, color, hyperlink };
  return [...run.text].map(letter => (letter === "\n" ? letter : { letter, ...format }));
}

function shownText({ paragraphs, anchor, insets, wrap, vert, autofit }: TextBody) {
  // The letters of all runs form one list, so the borders between runs disappear.
  const lines = paragraphs.map(({ runs, align, level = 0, bullet, lineHeight, spaceAfter }) =>
    defined({ letters: runs.flatMap(shownLetters), align, level, bullet, lineHeight, spaceAfter }),
  );
  return defined({ lines, anchor, insets, wrap, vert: vert ?? "horz", autofit });
}

const shownFields =
  "type transform fill stroke adjust shadow glow reflection softEdge srcRect opacity connection mediaRef chart colWidths rowHeights";

/** Of a connector no fill and no effects are read. */
const connectorFields = "transform stroke adjust connection";

function shownElement(element: SlideElement): object {
  const names = element.id.startsWith("cxn") ? connectorFields : shownFields;
  // `null` stands for a field that is absent, so leaving it out and setting it to `null` compare
  // as equal.
  const fields = names.split(" ").map(name => [name, element[name as keyof SlideElement] ?? null]);
  // Spreading `false` or `undefined` adds no key, so each kind of element gets only its own
  // extras. For table cells the words of each paragraph are compared, not their format.
  return {
    ...Object.fromEntries(fields),
    ...("text" in element && element.text && { text: shownText(element.text) }),
    ...(element.type === "group" && { children: element.children.map(shownElement) }),
    ...(element.type === "table" && {
      cells: element.rows.map(cells =>
        cells.map(({ text }) =>
          text?.paragraphs.map(({ runs }) => runs.map(run => run.text).join("")),
        ),
      ),
    }),
  };
}

/** What a user sees of a deck. That of a deck which was read again must match that of the edited one. */
export function shownDeck({ deck }: OpenedDeck): object {
  // Element ids are not part of the result, so renumbering alone makes no difference; the order of
  // elements does.
  const slides = deck.slides.map(({ path, layoutPath, background = null, elements }) => ({
    path,
    layoutPath,
    background,
    elements: elements.map(shownElement),
  }));
  return { size: deck.size, slides };
}
