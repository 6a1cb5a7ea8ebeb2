import { attributeOf, findTag } from "../../../common/xml/tags.ts";
import {
  childrenNamed,
  firstChild,
  tryParseXml,
  type XmlElement,
  type XmlNode,
} from "../../../common/xml/tree.ts";
import type { SlideElement, SlideModel, TextRun } from "../../model/index.ts";
import { ReadingBudget } from "../budget.ts";
import type { SlideReadContext } from "../context.ts";
import { readParsedElement } from "../element/slide-element.ts";
import type { PptxArchive, SlideChain } from "../package/archive.ts";
import { SPTREE_ELEMENTS } from "../package/shape-tree.ts";
import { copyOf, isFalse, isTrue } from "../values.ts";
import { inheritedContext } from "./inherited-context.ts";

/** Placeholders that a layout or master may show on every slide: footer, slide number, date. */
const headerFooterTypes = ["ftr", "sldNum", "dt"];
/** About how much of a record, written out, one XML element gives. */
const charactersOfNode = 30;

/** Which elements of a layout or master are drawn behind a slide. */
export interface DecorationOptions {
  /** The kinds of placeholders to draw; no others are. */
  readonly hfTypes?: readonly string[];
  /** Draw placeholders only. */
  readonly hideShapes?: boolean;
  /** What slide-number fields show. */
  readonly slideNum?: number | undefined;
}

/** One thing drawn behind slides; only those that show a slide's number differ from slide to slide. */
interface Decoration {
  readonly element: SlideElement;
  readonly showsNumber: boolean;
}

/** By what slides inherit, and then by what they hide of it. */
const decorationsRead = new WeakMap<SlideReadContext, Map<string, Decoration[]>>();

/**
 * What layout and master draw behind a slide, the master's shapes first. The slide counts as the model has it: an edit
 * of the text around its elements need not be written yet. Slides share these elements: they are never edited.
 */
export function collectDecorations(
  archive: PptxArchive,
  slide: SlideModel,
  budget = new ReadingBudget(),
): SlideElement[] {
  const chain = archive.resolveSlideChain(slide.path);
  const ctx = inheritedContext(archive, chain, slide.bodySuffix, budget);
  const own = slide.elements.map(element => "placeholder" in element && element.placeholder);
  const lacking = headerFooterTypes.filter(type => !own.includes(type));
  const slideHides = hidesMasterShapes(slide.bodyPrefix, "p:sld");
  const read = decorationsRead.get(ctx) ?? new Map<string, Decoration[]>();
  const key = `${slideHides} ${lacking}`;
  const decorations =
    read.get(key) ??
    readLayers(archive, chain, { ...ctx, budget }, lacking, slideHides).map(element => ({
      element,
      showsNumber: slideNumberFields(element).length > 0,
    }));
  decorationsRead.set(ctx, read.set(key, decorations));
  budget.spendNodes(decorations.length);
  return decorations.map(({ element, showsNumber }) => {
    const slideNum = showsNumber ? slideNumberOf(archive, slide.path) : undefined;
    if (slideNum === undefined) return element;
    budget.spendNodes(JSON.stringify(element).length / charactersOfNode);
    const numbered = copyOf(element);
    setSlideNumberFieldText(numbered, slideNum);
    return numbered;
  });
}

/** The shapes of master and layout behind a slide that lacks these kinds of placeholders. */
function readLayers(
  archive: PptxArchive,
  { masterPath, layoutPath }: SlideChain,
  ctx: SlideReadContext,
  lacking: readonly string[],
  slideHides: boolean,
): SlideElement[] {
  const { theme, themeMediaRels, budget, layoutBg: layoutXml, masterBg: masterXml } = ctx;
  const { masterPlaceholders, masterTextStyles, masterMediaRels, layoutMediaRels } = ctx;
  const shown = lacking.filter(type => {
    const flags = [headerFooterFlag(layoutXml, type), headerFooterFlag(masterXml, type)];
    return flags.includes("on") && !flags.includes("off");
  });
  budget?.spendOnXml(masterXml);
  budget?.spendOnXml(layoutXml);
  const common = { theme, themeMediaRels, budget, defaultTextStyle: ctx.defaultTextStyle };
  return [
    ...readDecorations(
      archive.readTree(masterPath, budget),
      { ...common, mediaRels: masterMediaRels },
      {
        hfTypes: shown.filter(type => !hasPlaceholder(layoutXml, type)),
        hideShapes: slideHides || hidesMasterShapes(layoutXml, "p:sldLayout"),
      },
    ),
    ...readDecorations(
      archive.readTree(layoutPath, budget),
      { ...common, mediaRels: layoutMediaRels, masterPlaceholders, masterTextStyles },
      { hfTypes: shown, hideShapes: slideHides },
    ),
  ];
}

/** The elements of a layout or master that are drawn behind slides; none when its shapes cannot be read. */
export function decorationShapes(
  xml: string,
  ctx: SlideReadContext,
  options: DecorationOptions = {},
): SlideElement[] {
  return readDecorations(tryParseXml(xml), ctx, options);
}

function readDecorations(
  root: XmlElement | undefined,
  ctx: SlideReadContext,
  { hfTypes = [], hideShapes = false, slideNum }: DecorationOptions,
): SlideElement[] {
  const shapes = childrenNamed(firstChild(root, "p:cSld", "p:spTree"), ...SPTREE_ELEMENTS);
  return shapes.flatMap((shape, i) => {
    const isPlaceholder = holdsPlaceholder(shape);
    if (isPlaceholder ? hfTypes.length === 0 : hideShapes) return [];
    const anchor = { spIndex: -(i + 1), originalXml: "", range: [0, 0] as [number, number] };
    const element = readParsedElement(shape, anchor, ctx);
    // A logo may stand there as an embedded object.
    const read = element?.type === "passthrough" ? element.previewPicture : element;
    if (!read) return [];
    const placeholder = "placeholder" in read ? read.placeholder : undefined;
    if (isPlaceholder && !hfTypes.includes(placeholder ?? "")) return [];
    if (slideNum !== undefined) setSlideNumberFieldText(read, slideNum);
    return read;
  });
}

function holdsPlaceholder(node: XmlNode): boolean {
  return typeof node !== "string" && (node.name === "p:ph" || node.children.some(holdsPlaceholder));
}

function slideNumberFields(element: SlideElement): TextRun[] {
  if (element.type === "group") return element.children.flatMap(slideNumberFields);
  const paragraphs = ("text" in element && element.text?.paragraphs) || [];
  return paragraphs.flatMap(({ runs }) => runs.filter(run => run.field === "slidenum"));
}

/** Writes a number into all slide-number fields of an element. */
function setSlideNumberFieldText(element: SlideElement, slideNumber: number): void {
  for (const run of slideNumberFields(element)) run.text = String(slideNumber);
}

/** Whether a layout or master says that a kind of placeholder shows on its slides. */
export function headerFooterFlag(xml: string | undefined, type: string): "on" | "off" | "unset" {
  const tag = xml === undefined ? undefined : findTag(xml, "p:hf");
  const value = xml !== undefined && tag ? attributeOf(xml, tag, type) : undefined;
  if (isTrue(value)) return "on";
  return isFalse(value) ? "off" : "unset";
}

/** Whether a slide or layout hides the shapes of what is behind it. */
export function hidesMasterShapes(xml: string | undefined, root: "p:sld" | "p:sldLayout"): boolean {
  const tag = xml === undefined ? undefined : findTag(xml, root);
  return xml !== undefined && tag !== undefined && isFalse(attributeOf(xml, tag, "showMasterSp"));
}

function hasPlaceholder(xml: string | undefined, type: string): boolean {
  if (xml === undefined) return false;
  for (let tag = findTag(xml, "p:ph"); tag; tag = findTag(xml, "p:ph", tag.end))
    if (attributeOf(xml, tag, "type") === type) return true;
  return false;
}

function slideNumberOf(archive: PptxArchive, slidePath: string): number | undefined {
  try {
    return archive.readPresentation().slidePaths.indexOf(slidePath) + 1 || undefined;
  } catch {
    return undefined;
  }
}
