import type { SlideModel } from "../../model/index.ts";
import { type OpenedDeck, type PptxArchive, relsPathOf } from "../../reader/index.ts";
import { currentSlideText, isSlideDirty, serializeSlide } from "../file/slide-xml.ts";
import { removeContentTypeOverrides } from "./content-types.ts";
import {
  buildRelationshipGraph,
  removeRelationshipElements,
  targetPartOf,
  targetPartsOf,
} from "./relationships.ts";

/** Only parts in these folders are ever removed for being unused: never a slide, layout, master or theme. */
const COLLECTABLE_PREFIXES = (
  "media charts embeddings diagrams drawings oleObjects activeX ctrlProps controls tags notesSlides comments " +
  "threadedComments printerSettings vmlDrawings ink model3d models3d"
)
  .split(" ")
  .map(folder => `ppt/${folder}/`);

/** A picture of a 3D model names the model's part in its description: no relationship leads there. */
export const MODEL_MARKER = "deckora-3d:";
const markerPattern = new RegExp(`${MODEL_MARKER}(ppt/media/[^"'&<\\s]+)`, "g");

/** Texts that count in the place of what their parts hold, by path. */
type TextOverrides = ReadonlyMap<string, string>;

/** The parts that a text names in markers of 3D models. */
export function modelMarkerPaths(text: string): Set<string> {
  return new Set(Array.from(text.matchAll(markerPattern), ([, path]) => path as string));
}

function markedParts(archive: PptxArchive, path: string, overrides: TextOverrides): Set<string> {
  const text = overrides.get(path);
  if (text !== undefined) return modelMarkerPaths(text);
  return archive.derive(`markers ${path}`, [path], () =>
    modelMarkerPaths(archive.readText(path) ?? ""),
  );
}

/** Removes those candidates, and those parts behind them, that nothing else names. */
function sweepCollectableParts(
  archive: PptxArchive,
  candidates: Iterable<string>,
  overrides: TextOverrides = new Map(),
): void {
  const isCollectable = (path: string) =>
    archive.has(path) && COLLECTABLE_PREFIXES.some(prefix => path.startsWith(prefix));
  const swept = new Set([...candidates].filter(isCollectable));
  if (swept.size === 0) return;
  const { outgoing, incoming } = buildRelationshipGraph(archive);
  // A set's iterator also meets what is added on the way.
  for (const path of swept)
    for (const target of outgoing.get(path) ?? []) if (isCollectable(target)) swept.add(target);
  const kept = new Set(
    [...swept].filter(path => [...(incoming.get(path) ?? [])].some(source => !swept.has(source))),
  );
  for (const path of archive.entries.keys())
    if (path.endsWith(".xml") && !swept.has(path))
      for (const marked of markedParts(archive, path, overrides)) kept.add(marked);
  for (const path of kept) for (const target of outgoing.get(path) ?? []) kept.add(target);
  deleteParts(archive, swept.difference(kept));
}

function deleteParts(archive: PptxArchive, paths: ReadonlySet<string>): void {
  // Some programs give each list of relationships a content type of its own.
  const all = new Set([...paths].flatMap(path => [path, relsPathOf(path)]));
  for (const path of all) archive.entries.delete(path);
  removeContentTypeOverrides(archive, all);
}

/** Takes relationships out of a part's list and gives the parts they led to. */
function dropRelationships(
  archive: PptxArchive,
  partPath: string,
  ids: readonly string[],
): string[] {
  const rels = ids.flatMap(id => archive.readRels(partPath).get(id) ?? []);
  removeRelationshipElements(archive, partPath, new Set(rels.map(rel => rel.id)));
  return rels.flatMap(rel => targetPartOf(partPath, rel) ?? []);
}

/** Removes relationships of a part, and what only they led to. */
export function removeRelationshipsAndSweep(
  archive: PptxArchive,
  partPath: string,
  ids: readonly string[],
): void {
  sweepCollectableParts(archive, dropRelationships(archive, partPath, ids));
}

/** Removes a part with all that only it used. Relationships that lead to it are the caller's to remove. */
export function deletePartCascade({ archive, deck }: OpenedDeck, partPath: string): void {
  const used = [
    ...targetPartsOf(archive, partPath),
    ...modelMarkerPaths(archive.readText(partPath) ?? ""),
  ];
  deleteParts(archive, new Set([partPath]));
  sweepCollectableParts(archive, used, unwrittenTexts(deck.slides));
}

/** The texts of the slides whose parts are behind their models. */
function unwrittenTexts(slides: readonly SlideModel[]): Map<string, string> {
  return new Map(slides.filter(isSlideDirty).map(slide => [slide.path, currentSlideText(slide)]));
}

/**
 * Removes the relationships and models that the old text of a slide named and its new text does not, and what only
 * they led to. The old text may be just the piece that changed.
 */
export function sweepAfterSlideRewrite(
  { archive, deck }: OpenedDeck,
  slide: SlideModel,
  oldXml: string,
  newXml = serializeSlide(slide),
): void {
  const names = (xml: string, id: string) => xml.includes(`"${id}"`) || xml.includes(`'${id}'`);
  const ids = [...archive.readRels(slide.path).keys()];
  const dropped = ids.filter(id => names(oldXml, id) && !names(newXml, id));
  const candidates = [
    ...dropRelationships(archive, slide.path, dropped),
    ...modelMarkerPaths(oldXml).difference(modelMarkerPaths(newXml)),
  ];
  if (candidates.length === 0) return;
  sweepCollectableParts(archive, candidates, unwrittenTexts(deck.slides).set(slide.path, newXml));
}
