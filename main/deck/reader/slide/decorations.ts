import { attributeOf, findTag } from "../../../common/xml/tags.ts";
import { tryParseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { SlideElement, SlideModel } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readParsedElement } from "../element/slide-element.ts";
import type { PptxArchive } from "../package/archive.ts";
import { splitSpTree } from "../package/shape-tree.ts";
import { isFalse, isTrue } from "../values.ts";
import { inheritedContext } from "./inherited-context.ts";

/** Placeholders that a layout or master may show on every slide: footer, slide number, date. */
const headerFooterTypes = ["ftr", "sldNum", "dt"];

/** Which elements of a layout or master are drawn behind a slide. */
export interface DecorationOptions {
  /** The kinds of placeholders to draw; no others are. */
  readonly hfTypes?: readonly string[];
  /** Draw placeholders only. */
  readonly hideShapes?: boolean;
  /** What slide-number fields show. */
  readonly slideNum?: number | undefined;
}

/**
 * What layout and master draw behind a slide, the master's shapes first. The slide counts as the model has it: an edit
 * of the text around its elements need not be written yet.
 */
export function collectDecorations(archive: PptxArchive, slide: SlideModel): SlideElement[] {
  const ctx = inheritedContext(archive, archive.resolveSlideChain(slide.path), slide.bodySuffix);
  const { theme, themeMediaRels, layoutBg: layoutXml, masterBg: masterXml } = ctx;
  const own = slide.elements.map(element => "placeholder" in element && element.placeholder);
  const missing = headerFooterTypes.filter(type => {
    const flags = [headerFooterFlag(layoutXml, type), headerFooterFlag(masterXml, type)];
    return flags.includes("on") && !flags.includes("off") && !own.includes(type);
  });
  const slideHides = hidesMasterShapes(slide.bodyPrefix, "p:sld");
  const slideNum = slideNumberOf(archive, slide.path);
  const shapesOf = (path: string | undefined, xml: string) =>
    archive.derive(`shapes ${path}`, [path], () => parseShapes(xml));

  const decorations: SlideElement[] = [];
  if (masterXml !== undefined) {
    const hideShapes = slideHides || hidesMasterShapes(layoutXml, "p:sldLayout");
    const hfTypes = missing.filter(type => !hasPlaceholder(layoutXml, type));
    decorations.push(
      ...readDecorations(
        shapesOf(slide.masterPath, masterXml),
        { theme, themeMediaRels, mediaRels: ctx.masterMediaRels },
        { hfTypes, hideShapes, slideNum },
      ),
    );
  }
  if (layoutXml !== undefined) {
    const { masterPlaceholders, masterTextStyles, layoutMediaRels: mediaRels } = ctx;
    decorations.push(
      ...readDecorations(
        shapesOf(slide.layoutPath, layoutXml),
        { theme, themeMediaRels, mediaRels, masterPlaceholders, masterTextStyles },
        { hfTypes: missing, hideShapes: slideHides, slideNum },
      ),
    );
  }
  return decorations;
}

/** The elements of a layout or master that are drawn behind slides; none when its shapes cannot be read. */
export function decorationShapes(
  xml: string,
  ctx: SlideReadContext,
  options: DecorationOptions = {},
): SlideElement[] {
  return readDecorations(parseShapes(xml), ctx, options);
}

interface LayerShape {
  readonly element: XmlElement | undefined;
  /** It is a placeholder or holds one. */
  readonly holdsPlaceholder: boolean;
}

function parseShapes(xml: string): LayerShape[] {
  try {
    return splitSpTree(xml).elements.map(({ start, end }) => {
      const text = xml.slice(start, end);
      return {
        element: tryParseXml(text),
        holdsPlaceholder: findTag(text, "p:ph") !== undefined,
      };
    });
  } catch {
    return [];
  }
}

function readDecorations(
  shapes: readonly LayerShape[],
  ctx: SlideReadContext,
  { hfTypes = [], hideShapes = false, slideNum }: DecorationOptions,
): SlideElement[] {
  return shapes.flatMap(({ element, holdsPlaceholder }, i) => {
    if (!element || (hideShapes && !holdsPlaceholder)) return [];
    const anchor = { spIndex: -(i + 1), originalXml: "", range: [0, 0] as [number, number] };
    const read = readParsedElement(element, anchor, ctx);
    if (!read || read.type === "passthrough") return [];
    const placeholder = "placeholder" in read ? read.placeholder : undefined;
    if (placeholder === undefined ? holdsPlaceholder : !hfTypes.includes(placeholder)) return [];
    if (slideNum !== undefined) setSlideNumberFieldText(read, slideNum);
    return read;
  });
}

/** Writes a number into all slide-number fields of an element. */
export function setSlideNumberFieldText(element: SlideElement, slideNumber: number): void {
  if (element.type === "group")
    for (const child of element.children) setSlideNumberFieldText(child, slideNumber);
  if (!("text" in element)) return;
  for (const { runs } of element.text?.paragraphs ?? [])
    for (const run of runs) if (run.field === "slidenum") run.text = String(slideNumber);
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
