import { xmlElement } from "../../../common/xml/patch.ts";
import type { Box, SlideModel, SlideSize } from "../../model/index.ts";
import {
  type OpenedDeck,
  type PptxArchive,
  type RelEntry,
  relsPathOf,
} from "../../reader/index.ts";
import { clamp, defined, flag } from "../../reader/values.ts";
import { fitElements } from "../deck/fit.ts";
import { elementShapeId } from "../element/keys.ts";
import { serializeSlide } from "../file/slide-xml.ts";
import { pinOrphanedPlaceholders } from "../layout/change-layout.ts";
import { layoutPathsOf } from "../layout/layouts.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { appendComment, type SaidComment } from "../notes/comments.ts";
import { writePart } from "../package/parts.ts";
import { dropDanglingReferences } from "../package/references.ts";
import { ensurePartRelationship, relativeTarget, targetPartOf } from "../package/relationships.ts";
import { modelMarkerPaths } from "../package/sweep.ts";
import { cSldNameOr } from "../slide/master-view.ts";
import { insertSlideAfter, nextSlidePartPath } from "../structure/add-slide.ts";
import { reorderSlide } from "../structure/slide-order.ts";
import { tableStylesIn, withTableStyles } from "../table/styles-part.ts";
import { defaultTextStyleOf, withDefaultTextStyle } from "./default-text.ts";
import {
  type ClipChain,
  collectLayoutChain,
  findMatchingLayout,
  resolvePastedLayout,
  stretchedChain,
} from "./layout-chain.ts";
import {
  archiveOf,
  collectPartTree,
  importParts,
  type PartTree,
  rewriteModelMarkers,
} from "./part-tree.ts";

export interface ClipRel {
  id: string;
  type: string;
  /** A part path in the deck it came from, or an address as written when it is external. */
  target: string;
  external?: boolean | undefined;
  layout?: boolean | undefined;
}

/** A copied slide: plain data that can be pasted into any deck, also after its own is closed. */
export interface SlideClip extends PartTree {
  slideXml: string;
  rels: ClipRel[];
  /** Where its elements stood, by their numbers: the new layout may have no place for a placeholder. */
  boxes?: Record<string, Box | undefined> | undefined;
  layoutName?: string | undefined;
  chain?: ClipChain | undefined;
  /** Of the slides of its deck. */
  size?: SlideSize | undefined;
  /** Of one that was cut. */
  comments?: readonly SaidComment[] | undefined;
}

/** Notes stay with their slide, and comments with the deck that knows their authors. */
export function travels({ type }: Pick<RelEntry, "type">): boolean {
  return !/\/(notesSlide|comments)$/.test(type);
}

export function clipRelOf(sourcePath: string, rel: RelEntry): ClipRel {
  const part = targetPartOf(sourcePath, rel);
  const layout = flag(rel.type.endsWith("/slideLayout"));
  return defined({
    id: rel.id,
    type: rel.type,
    target: part ?? rel.target,
    external: flag(part === undefined),
    layout,
  });
}

/** The parts that some XML needs by these relationships and by its markers: neither other slides nor the layout. */
export function collectUsedParts(
  archive: PptxArchive,
  xml: string,
  rels: readonly ClipRel[],
): PartTree {
  const own = rels.filter(
    ({ type, external, layout }) => !external && !layout && !type.endsWith("/slide"),
  );
  const tree = collectPartTree(archive, [
    ...own.map(({ target }) => target),
    ...modelMarkerPaths(xml),
  ]);
  const tableStyles = tableStylesIn(archive, xml);
  return tableStyles.length > 0 ? { ...tree, tableStyles } : tree;
}

/** A slide as it is now, edits included; null when there is no such slide. */
export function exportSlideClip({ archive, deck }: OpenedDeck, index: number): SlideClip | null {
  const slide = deck.slides[index];
  if (!slide) return null;
  const slideXml = serializeSlide(slide);
  const rels = [...archive.readRels(slide.path).values()]
    .filter(travels)
    .map(rel => clipRelOf(slide.path, rel));
  return defined({
    slideXml,
    rels,
    ...collectUsedParts(archive, slideXml, rels),
    boxes: Object.fromEntries(
      slide.elements.map(one => [elementShapeId(one), { ...one.transform.offset }]),
    ),
    layoutName: cSldNameOr(archive.readText(slide.layoutPath ?? "") ?? "", "") || undefined,
    chain: collectLayoutChain(archive, slide.path),
    size: { ...deck.size },
  });
}

/** A clip's own layout, as in the deck that it came from; else the first of its name, else that of a slide. */
export function pickLayoutForPaste(
  archive: PptxArchive,
  { chain, layoutName }: Pick<SlideClip, "chain" | "layoutName">,
  reference: SlideModel,
): string | undefined {
  const layouts = layoutPathsOf(archive);
  const own = chain && findMatchingLayout(archive, archiveOf(chain), chain.layoutPath);
  const named = layoutName
    ? layouts.find(path => cSldNameOr(archive.readText(path) ?? "", "") === layoutName)
    : undefined;
  return own ?? named ?? reference.layoutPath ?? layouts[0];
}

/**
 * Writes a clip as a new slide part on a layout, and gives its path. Relationships keep their ids, which diagrams and
 * legacy drawings name too; what leads to nothing in this deck is dropped.
 */
export function writeClipSlide(archive: PptxArchive, clip: SlideClip, layoutPath: string): string {
  const paths = importParts(archive, clip);
  const path = nextSlidePartPath(archive);
  const rels = new Map(clip.rels.filter(travels).map(rel => [rel.id, rel]));
  const entries = [...rels.values()].map(({ id, type, target, external, layout }) =>
    xmlElement("Relationship", {
      Id: id,
      Type: type,
      Target: external
        ? target
        : relativeTarget(path, layout ? layoutPath : (paths.get(target) ?? target)),
      TargetMode: external ? "External" : undefined,
    }),
  );
  const list = xmlElement("Relationships", { xmlns: NAMESPACES.relationships }, entries.join(""));
  const slideXml = withTableStyles(archive, clip.slideXml, clip.tableStyles);
  writePart(archive, path, rewriteModelMarkers(slideXml, paths));
  writePart(archive, relsPathOf(path), XML_DECLARATION + list);
  dropDanglingReferences(archive, path);
  ensurePartRelationship(archive, path, "slideLayout", layoutPath);
  return path;
}

/** Pastes a slide behind another one, or first for -1; it looks like the deck unless it keeps its own formatting. */
export function pasteSlideClip(
  opened: OpenedDeck,
  afterIndex: number,
  clip: SlideClip,
  { keepSourceFormatting = false } = {},
): SlideModel | null {
  const { archive, deck } = opened;
  const anchor = clamp(Math.trunc(afterIndex), 0, deck.slides.length - 1);
  const reference = deck.slides[anchor];
  if (!reference) return null;
  const { size = deck.size } = clip;
  const own =
    keepSourceFormatting && clip.chain
      ? resolvePastedLayout(archive, stretchedChain(clip.chain, size, deck.size))
      : undefined;
  const layoutPath = own ?? pickLayoutForPaste(archive, clip, reference);
  if (layoutPath === undefined) return null;
  const textStyle = own && clip.chain?.textStyle;
  const slideXml =
    textStyle && textStyle !== defaultTextStyleOf(archive)
      ? withDefaultTextStyle(clip.slideXml, textStyle)
      : clip.slideXml;
  const path = writeClipSlide(archive, { ...clip, slideXml }, layoutPath);
  const slide = insertSlideAfter(opened, anchor, path);
  if (!slide) return null;
  pinOrphanedPlaceholders(opened, slide, one => clip.boxes?.[`${elementShapeId(one)}`]);
  fitElements(slide, slide.elements, size, deck.size);
  for (const comment of clip.comments ?? [])
    appendComment(opened, deck.slides.indexOf(slide), comment);
  if (afterIndex >= 0) return slide;
  return reorderSlide(opened, 1, 0) ? (deck.slides[0] ?? null) : null;
}
