/** Gives single runs of a slide's text a colour of their own, wherever on the slide they stand. */
import {
  appendContent,
  editChildren,
  editElement,
  editOrAddChild,
  editSpans,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { XmlSpan } from "../../../common/xml/tags.ts";
import type { Color, SlideElement, SlideModel, TextRun } from "../../model/index.ts";
import { loadSlide, type PptxArchive } from "../../reader/index.ts";
import { resolveRelTarget } from "../../reader/package/part-paths.ts";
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

/** Writes colours for runs of a slide's model into its parts; the slide has to be read again. */
export function paintWords(
  archive: PptxArchive,
  slide: SlideModel,
  colors: ReadonlyMap<TextRun, Color>,
): void {
  const texts = new Map(
    wordParts(archive, slide.path).map(path => [path, archive.readText(path) ?? ""]),
  );
  const stored = [...texts].flatMap(([path, text]) => storedRuns(path, text));
  const runs = runsIn(slide.elements).filter(run => !isBreakRun(run) && (run.text || run.field));
  // The model leaves out what does not show: hidden shapes, and all but one of some alternatives.
  const places = stored.length === runs.length ? stored : placesByColor(archive, slide, texts);
  const found = runs.flatMap((run, i) => {
    const [color, place] = [colors.get(run), places[i]];
    return color && place ? { ...place, color } : [];
  });
  found.sort((one, other) => one.start - other.start);
  for (const [path, text] of texts) {
    const spans = found.filter(place => place.path === path);
    const painted = editSpans(text, spans, (run, _, { color }) =>
      withOwnLinkColor(withRunFill(run, fillXml(color))),
    );
    archive.writeText(path, painted);
  }
}

/**
 * `paintWords` for a layout or master. The words of its placeholders are only examples: slides take the colour from the
 * style of their level.
 */
export function paintStyles(
  archive: PptxArchive,
  page: SlideModel,
  colors: ReadonlyMap<TextRun, Color>,
): void {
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
  if (page.structureDirty) commitSlide(archive, page);
  if (others.size > 0) paintWords(archive, page, others);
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

type StoredRun = XmlSpan & { readonly path: string };

function storedRuns(path: string, text: string): StoredRun[] {
  return Array.from(text.matchAll(runStart), ({ 1: name = "", index: start }) => {
    const close = `</${name}>`;
    return { path, name, start, end: text.indexOf(close, start) + close.length };
  });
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

/** Finds the runs of a model in its parts: it is read once more with colours that tell where each run stands. */
function placesByColor(
  archive: PptxArchive,
  slide: SlideModel,
  texts: ReadonlyMap<string, string>,
): (StoredRun | undefined)[] {
  const places: StoredRun[] = [];
  for (const [path, text] of texts) {
    const stored = storedRuns(path, text);
    let count = 0;
    const marked = text.replace(runStart, tags => {
      places.push(stored[count++] as StoredRun);
      return withFirstFill(tags, fillXml(`#${places.length.toString(16).padStart(6, "0")}`));
    });
    archive.writeText(path, marked);
  }
  const marked = runsIn(readPage(archive, slide.path)?.elements ?? []);
  for (const [path, text] of texts) archive.writeText(path, text);
  return marked
    .filter(run => !isBreakRun(run) && (run.text || run.field))
    .map(({ color = "" }) => places[Number.parseInt(color.slice(1), 16) - 1]);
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

/** The slide, and what its diagrams are drawn from. */
function wordParts(archive: PptxArchive, path: string): string[] {
  const diagrams = [...archive.readRels(path).values()]
    .filter(({ type }) => /\/diagram(Data|Drawing)$/.test(type))
    .map(({ target }) => resolveRelTarget(path, target));
  return [path, ...diagrams.filter(part => archive.has(part))];
}
