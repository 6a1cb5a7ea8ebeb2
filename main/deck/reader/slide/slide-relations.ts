/*
 * Collects what a slide's elements refer to by relationship id into maps for the reading context.
 * One pass over the slide's relationships picks a reader by the kind of each and lets it fill the
 * maps; kinds without a reader are passed over. Charts, diagrams and legacy drawings lead on to
 * relationships of their own, whose targets are resolved against the part that holds them. Apart
 * from the legacy drawings' previews, entries are filed under the slide's own relationship id,
 * since that is what its elements name.
 */
import { attributeOf, findTag, nextTag } from "../../../common/xml/tags.ts";
import type { MediaRels, MediaTarget, SlideReadContext } from "../context.ts";
import { imageRelsMap, type PptxArchive, type RelEntry } from "../package/archive.ts";
import { resolveRelTarget } from "../package/part-paths.ts";

/** The maps of a reading context that follow from the slide's relationships. */
function emptyRelations() {
  // `satisfies` checks the names against the context but keeps each map's type as present, so the
  // readers can fill them without testing for undefined.
  return {
    mediaRels: new Map<string, string>(),
    hlinkRels: new Map<string, string>(),
    avRels: new Map<string, MediaTarget>(),
    chartXmls: new Map<string, string>(),
    chartMediaRels: new Map<string, MediaRels>(),
    chartUserShapes: new Map<string, string>(),
    chartStyleRels: new Set<string>(),
    diagramDatas: new Map<string, string>(),
    diagramDrawings: new Map<string, string>(),
    diagramMediaRels: new Map<string, MediaRels>(),
    diagramLayouts: new Map<string, string>(),
    diagramColors: new Map<string, string>(),
    vmlPreviews: new Map<string, string>(),
  } satisfies SlideReadContext;
}

type SlideRelations = ReturnType<typeof emptyRelations>;

/** Takes in one relationship of a slide; `target` is the part it leads to. */
type Reader = (
  to: SlideRelations,
  rel: RelEntry,
  target: string,
  archive: PptxArchive,
  slidePath: string,
) => void;

/** What each kind of relationship adds, by the end of its type. */
const readers: ReadonlyMap<string, Reader> = new Map<string, Reader>([
  ["hyperlink", (to, { id, target }) => to.hlinkRels.set(id, target)],
  ["slide", readSlideLink],
  ["image", (to, { id }, target) => to.mediaRels.set(id, target)],
  ["chart", readChartPart],
  ["chartEx", readChartPart],
  ["video", readMediaLink],
  ["audio", readMediaLink],
  ["media", readMediaLink],
  ["vmlDrawing", readLegacyDrawing],
  ["diagramData", readDiagramData],
  [
    "diagramLayout",
    (to, { id }, target, archive) => keepText(to.diagramLayouts, id, archive, target),
  ],
  [
    "diagramColors",
    (to, { id }, target, archive) => keepText(to.diagramColors, id, archive, target),
  ],
]);

/** All that a slide's elements name by relationship: pictures, links, charts, diagrams, videos. */
export function readSlideRelations(archive: PptxArchive, slidePath: string): SlideReadContext {
  const relations = emptyRelations();
  for (const rel of archive.readRels(slidePath).values()) {
    // What follows the last slash decides, whatever namespace stands before it: a type ending in
    // "/image" gives "image". A type without a slash is taken whole, as -1 + 1 is 0.
    const kind = rel.type.slice(rel.type.lastIndexOf("/") + 1);
    // Readers get this resolved path beside the relationship itself; those for links and external
    // media take the target as written, since it need not be a part.
    const target = resolveRelTarget(slidePath, rel.target);
    readers.get(kind)?.(relations, rel, target, archive, slidePath);
  }
  return relations;
}

function keepText(
  texts: Map<string, string>,
  id: string,
  archive: PptxArchive,
  path: string,
): string | null {
  const text = archive.readText(path);
  // A missing part leaves no entry, and the null returned tells the caller to skip what depends on
  // it. Empty text is still kept.
  if (text !== null) texts.set(id, text);
  return text;
}

function readSlideLink(
  { hlinkRels }: SlideRelations,
  { id }: RelEntry,
  target: string,
  archive: PptxArchive,
): void {
  // The place counts from 0: a link to the third slide becomes "slide:2". It shares the map with
  // ordinary links, and a target outside the presentation's slides gets no entry.
  const place = archive.readPresentation().slidePaths.indexOf(target);
  if (place !== -1) hlinkRels.set(id, `slide:${place}`);
}

function readMediaLink({ avRels }: SlideRelations, rel: RelEntry, target: string): void {
  const isExternal = rel.targetMode === "External";
  // An external target is kept as written; only a part inside the package has a resolved path.
  avRels.set(rel.id, isExternal ? { target: rel.target, external: true } : { target });
}

function readChartPart(
  to: SlideRelations,
  { id }: RelEntry,
  path: string,
  archive: PptxArchive,
): void {
  // Without the chart's XML its pictures, shapes and style are not recorded either.
  if (keepText(to.chartXmls, id, archive, path) === null) return;
  to.chartMediaRels.set(id, imageRelsMap(archive, path));
  for (const { type, target } of archive.readRels(path).values()) {
    // These names are relative to the chart part, not to the slide, yet the text goes under the
    // slide's id for the chart.
    if (type.endsWith("/chartUserShapes"))
      keepText(to.chartUserShapes, id, archive, resolveRelTarget(path, target));
    if (type.endsWith("/chartStyle")) to.chartStyleRels.add(id);
  }
}

/** Maps the shapes of a legacy drawing to their pictures: embedded objects name them. */
function readLegacyDrawing(
  { vmlPreviews }: SlideRelations,
  _rel: RelEntry,
  path: string,
  archive: PptxArchive,
): void {
  const xml = archive.readText(path) ?? "";
  const images = archive.readRels(path);
  // The ids of the shape that is open at this point; a picture tag met next belongs to them.
  let shapeIds: string[] = [];
  // Old programs wrote these drawings loosely: the tags are read without a parser.
  for (let tag = nextTag(xml); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name === "v:shape") {
      // Both ids are kept, so a shape with id "a" and o:spid "b" can be found by either, with the
      // same picture.
      const ids = [attributeOf(xml, tag, "id"), attributeOf(xml, tag, "o:spid")];
      // Any tag but an opening one clears the ids: a picture after the shape's end must not be
      // given to it.
      shapeIds = tag.kind === "open" ? ids.filter(id => id !== undefined) : [];
    } else if (tag.name === "v:imagedata") {
      // A picture whose relationship is not known adds nothing.
      const image = images.get(attributeOf(xml, tag, "o:relid") ?? "");
      for (const id of image ? shapeIds : [])
        vmlPreviews.set(id, resolveRelTarget(path, image?.target ?? ""));
    }
  }
}

/** Keeps a diagram's data and, when it names one, the drawing that shows it. */
function readDiagramData(
  to: SlideRelations,
  { id }: RelEntry,
  path: string,
  archive: PptxArchive,
  slidePath: string,
): void {
  const data = keepText(to.diagramDatas, id, archive, path);
  const extension = data === null ? undefined : findTag(data, "dsp:dataModelExt");
  const relId = data && extension && attributeOf(data, extension, "relId");
  if (!relId) return;
  // The id in the data may belong to the slide or to the data part, so the slide's relationships
  // are tried first. The target is resolved against whichever holds the id.
  for (const holder of [slidePath, path]) {
    const rel = archive.readRels(holder).get(relId);
    if (!rel) continue;
    const drawing = resolveRelTarget(holder, rel.target);
    // The drawing's pictures are recorded only along with its text. The search ends at the first
    // holder that knows the id, even when the drawing itself is missing.
    if (keepText(to.diagramDrawings, id, archive, drawing) !== null)
      to.diagramMediaRels.set(id, imageRelsMap(archive, drawing));
    return;
  }
}
