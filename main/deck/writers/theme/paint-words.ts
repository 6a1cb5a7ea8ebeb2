/** Gives single runs of a slide's text a colour of their own, wherever on the slide they stand. */
import {
  appendContent,
  editChildren,
  editElement,
  editOrAddChild,
  editSpans,
  sliceOf,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { XmlSpan } from "../../../common/xml/tags.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import type { Color, SlideElement, SlideModel, TextRun } from "../../model/index.ts";
import { loadSlide, type PptxArchive } from "../../reader/index.ts";
import { resolveRelTarget } from "../../reader/package/part-paths.ts";
import { resolveColor } from "../../reader/theme/color.ts";
import { isShape } from "../element/place.ts";
import { storeElementXml } from "../element/serialize.ts";
import { commitSlide } from "../file/slide-xml.ts";
import { fillXml } from "../paint/fill.ts";
import { loadMasterOrLayoutView } from "../slide/master-view.ts";
import { withRunFill, withTextFill } from "../text/patch-runs.ts";
import { isBreakRun } from "../text/text-xml.ts";

/** The beginning of a run or field, with the tag of its properties if it has any. */
const runStart = /<(a:r|a:fld)(?=[\s>])[^>]*>\s*(?:<a:rPr(?=[\s/>])[^>]*>)?/g;

/** All runs of text, also of groups, tables and diagrams, in the order of the file. */
export function runsIn(elements: readonly SlideElement[]): TextRun[] {
  return elements.flatMap(element => {
    if (element.type === "group") return runsIn(element.children);
    if (element.type === "passthrough") return runsIn(element.previewShapes ?? []);
    const texts =
      element.type === "table"
        ? element.rows.flat().map(cell => cell.text)
        : "text" in element
          ? [element.text]
          : [];
    return texts.flatMap(text => text?.paragraphs.flatMap(({ runs }) => runs) ?? []);
  });
}

/** The texts that hold words of a slide: of its elements, and by their paths of the parts that its diagrams show. */
type Texts = ReadonlyMap<SlideElement | string, string>;

/**
 * Writes colours for runs of a slide's model into its parts, and into the model. True when that does not show all that
 * has changed, and the slide has to be read again.
 */
export function paintWords(
  archive: PptxArchive,
  slide: SlideModel,
  colors: ReadonlyMap<TextRun, Color>,
): boolean {
  const texts: Texts = new Map<SlideElement | string, string>([
    ...slide.elements.map(element => [element, element.anchor.originalXml] as const),
    ...diagramParts(archive, slide.path).map(path => [path, archive.readText(path) ?? ""] as const),
  ]);
  const runs = wordsIn(slide);
  const places = placesOf(archive, slide, texts, runs.length);
  const found = runs.flatMap((run, i) => {
    const [color, place] = [colors.get(run), places[i]];
    return color && place ? { ...place, run, fill: fillXml(color) } : [];
  });
  found.sort((one, other) => one.start - other.start);
  const painted = Array.from(
    Map.groupBy(found, ({ holder }) => holder),
    ([holder, spans]) => {
      const text = editSpans(texts.get(holder) ?? "", spans, (run, _, { fill }) =>
        withOwnLinkColor(withRunFill(run, fill)),
      );
      return [holder, text] as const;
    },
  );
  writeTexts(archive, slide, new Map(painted));
  const colorsRead = new Map<string, Color | undefined>();
  for (const { run, fill } of found) {
    run.color = colorsRead.getOrInsertComputed(fill, () => resolveColor(parseXml(fill), undefined));
    delete run.colorInherited;
    delete run.colorFollowsTheme;
  }
  return found.some(({ holder, run }) => typeof holder === "string" || run.gradient);
}

/** The runs and fields of a slide's model that have words. */
const wordsIn = ({ elements }: Pick<SlideModel, "elements">) =>
  runsIn(elements).filter(run => !isBreakRun(run) && (run.text || run.field));

function writeTexts(archive: PptxArchive, slide: SlideModel, texts: Texts): void {
  for (const [holder, text] of texts)
    if (typeof holder === "string") archive.writeText(holder, text);
    else storeElementXml(holder, text);
  commitSlide(archive, slide);
}

/**
 * `paintWords` for a layout or master. The words of its placeholders are only examples: slides take the colour from the
 * style of their level.
 */
export function paintStyles(
  archive: PptxArchive,
  page: SlideModel,
  colors: ReadonlyMap<TextRun, Color>,
): boolean {
  const others = new Map(colors);
  for (const element of page.elements) {
    if (!isShape(element) || !element.placeholder) continue;
    for (const { level = 0, runs } of element.text?.paragraphs ?? []) {
      const examples = runs.filter(run => run.colorInherited && others.delete(run));
      const color = examples[0] && colors.get(examples[0]);
      if (!color) continue;
      storeElementXml(element, withLevelColor(element.anchor.originalXml, level, color));
      page.structureDirty = true;
    }
  }
  const hasNewStyles = page.structureDirty === true;
  if (hasNewStyles) commitSlide(archive, page);
  return (others.size > 0 && paintWords(archive, page, others)) || hasNewStyles;
}

const LEVELS = ["a:defPPr", ...[1, 2, 3, 4, 5, 6, 7, 8, 9].map(level => `a:lvl${level}pPr`)];

function withLevelColor(shape: string, level: number, color: Color): string {
  const colored = (properties: string) => withTextFill(properties, fillXml(color));
  return editChildren(shape, "p:txBody", body =>
    editOrAddChild(body, "a:lstStyle", ["a:bodyPr", "a:lstStyle", "a:p"], style =>
      editOrAddChild(style, `a:lvl${level + 1}pPr`, [...LEVELS, "a:extLst"], properties =>
        editOrAddChild(properties, "a:defRPr", ["a:defRPr", "a:extLst"], colored),
      ),
    ),
  );
}

type StoredRun = XmlSpan & { readonly holder: SlideElement | string };

const emptyText = /<a:t(?:\s[^>]*)?(?:\/>|><\/a:t>)/;

/** The runs and fields that have words. */
function storedRuns(holder: StoredRun["holder"], text: string): StoredRun[] {
  return Array.from(text.matchAll(runStart), ({ 1: name = "", index: start }) => {
    const close = `</${name}>`;
    return { holder, name, start, end: text.indexOf(close, start) + close.length };
  }).filter(run => run.name === "a:fld" || !emptyText.test(sliceOf(text, run)));
}

const ownLinkColor = xmlElement(
  "a:ext",
  { uri: "{A12FA001-AC4F-418D-AE19-62706E023703}" },
  `<ahyp:hlinkClr xmlns:ahyp="http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor" val="tx"/>`,
);

/** Without this some programs show links in the theme's colour, whatever their words have. */
function withOwnLinkColor(run: string): string {
  if (!run.includes("<a:hlinkClick") || run.includes(":hlinkClr")) return run;
  return editElement(run, "a:hlinkClick", link =>
    editOrAddChild(link, "a:extLst", ["a:snd", "a:extLst"], list =>
      appendContent(list, ownLinkColor),
    ),
  );
}

/** Where the words of a slide's model, of which there are `count`, are written. */
function placesOf(
  archive: PptxArchive,
  slide: SlideModel,
  texts: Texts,
  count: number,
): (StoredRun | undefined)[] {
  const stored = [...texts].flatMap(([holder, text]) => storedRuns(holder, text));
  // The model leaves out what does not show: hidden shapes, and all but one of some alternatives. And diagrams stand
  // among the other elements, but their words in parts of their own.
  const isInOrder = texts.size === slide.elements.length && stored.length === count;
  return isInOrder ? stored : placesByColor(archive, slide, texts);
}

/** `placesOf` for any slide: it is read once more with colours that tell where each run stands. */
function placesByColor(
  archive: PptxArchive,
  slide: SlideModel,
  texts: Texts,
): (StoredRun | undefined)[] {
  const places: StoredRun[] = [];
  const marked = Array.from(texts, ([holder, text]) => {
    const withMarks = editSpans(text, storedRuns(holder, text), (run, _, place) => {
      const mark = fillXml(`#${places.push(place).toString(16).padStart(6, "0")}`);
      return run.replace(runStart, tags => withFirstFill(tags, mark));
    });
    return [holder, withMarks] as const;
  });
  writeTexts(archive, slide, new Map(marked));
  const words = wordsIn(readPage(archive, slide.path) ?? { elements: [] });
  writeTexts(archive, slide, texts);
  return words.map(({ color = "" }) => places[Number.parseInt(color.slice(1), 16) - 1]);
}

/** A slide, a layout or a master. */
export function readPage(archive: PptxArchive, path: string): SlideModel | null {
  const read = path.startsWith("ppt/slides/") ? loadSlide : loadMasterOrLayoutView;
  return read(archive, path);
}

/** Only to be read: a run's first fill is the one that counts there. */
function withFirstFill(tags: string, fill: string): string {
  if (!tags.includes("<a:rPr")) return `${tags}<a:rPr>${fill}</a:rPr>`;
  return tags.endsWith("/>") ? `${tags.slice(0, -2)}>${fill}</a:rPr>` : tags + fill;
}

/** What the diagrams of a slide are drawn from. */
function diagramParts(archive: PptxArchive, path: string): string[] {
  return [...archive.readRels(path).values()]
    .filter(({ type }) => /\/diagram(Data|Drawing)$/.test(type))
    .map(({ target }) => resolveRelTarget(path, target))
    .filter(part => archive.has(part));
}
