/** The first slide of another file, such as a generated page, on its way into the open deck. */
import { posix } from "node:path";
import type { SlideModel, SlideSize } from "../../model/index.ts";
import { type OpenedDeck, PptxArchive, type RelEntry } from "../../reader/index.ts";
import { lookup } from "../../reader/values.ts";
import { fitElements } from "../deck/fit.ts";
import { PICTURE_PART_TYPES } from "../element/new-picture.ts";
import { MEDIA_CONTENT_TYPES } from "../insert/media.ts";
import { ensureDefaultContentType } from "../package/content-types.ts";
import { nextPartPath, writePart } from "../package/parts.ts";
import { insertSlideAfter } from "../structure/add-slide.ts";
import type { PartTree } from "./part-tree.ts";
import {
  type ClipRel,
  clipRelOf,
  collectUsedParts,
  pickLayoutForPaste,
  travels,
  writeClipSlide,
} from "./slide-clip.ts";

/** `parts` holds what the slide needs beside its media: charts, diagrams, embedded objects. */
export interface SlidePayload extends Partial<PartTree> {
  srcSlidePath: string;
  slideXml: string;
  rels: RelEntry[];
  media: { path: string; bytes: Uint8Array }[];
  /** Of the slides of its file. */
  size?: SlideSize | undefined;
}

const IMAGE_CONTENT_TYPES = {
  ...PICTURE_PART_TYPES,
  svg: "image/svg+xml",
  emf: "image/x-emf",
  wmf: "image/x-wmf",
};

const isMedia = ({ type }: ClipRel) => /\/(image|video|audio|media)$/.test(type);

/** Links stay behind: other slides are not there, and nobody has seen where the addresses of a generated page lead. */
function carriedRels(srcSlidePath: string, rels: readonly RelEntry[]): ClipRel[] {
  return rels
    .map(rel => clipRelOf(srcSlidePath, rel))
    .filter(rel => travels(rel) && !rel.external && !/\/(slide|hyperlink)$/.test(rel.type));
}

/** Null for a deck without slides. Fails on bytes that are no deck. */
export async function extractFirstSlidePayload(bytes: Uint8Array): Promise<SlidePayload | null> {
  const archive = await PptxArchive.open(bytes);
  const { slidePaths, size } = archive.readPresentation();
  const [srcSlidePath = ""] = slidePaths;
  const slideXml = archive.readText(srcSlidePath);
  if (slideXml === null) return null;
  const rels = [...archive.readRels(srcSlidePath).values()];
  const carried = carriedRels(srcSlidePath, rels);
  const media = [...new Set(carried.filter(isMedia).map(({ target }) => target))].flatMap(path => {
    const bytes = archive.readBytes(path);
    return bytes ? { path, bytes } : [];
  });
  return {
    srcSlidePath,
    slideXml,
    rels,
    media,
    size: { ...size },
    ...collectUsedParts(
      archive,
      slideXml,
      carried.filter(rel => !isMedia(rel)),
    ),
  };
}

function addMergedMedia(
  archive: PptxArchive,
  { path, bytes }: SlidePayload["media"][number],
): string {
  const extension = /^\.([a-z\d]+)$/.exec(posix.extname(path).toLowerCase())?.[1] ?? "png";
  const merged = nextPartPath(archive, "ppt/media/merged", `.${extension}`);
  const type = lookup<string>({ ...IMAGE_CONTENT_TYPES, ...MEDIA_CONTENT_TYPES }, extension);
  writePart(archive, merged, bytes);
  ensureDefaultContentType(archive, extension, type ?? "application/octet-stream");
  return merged;
}

/** Adds the slide at the end of the deck, on the layout of the last slide. Null for a deck without slides. */
export function mergeSlidePayload(opened: OpenedDeck, payload: SlidePayload): SlideModel | null {
  const { archive, deck } = opened;
  const { slideXml, parts = {}, contentTypes = {}, tableStyles } = payload;
  const last = deck.slides.at(-1);
  const layoutPath = last && pickLayoutForPaste(archive, {}, last);
  if (layoutPath === undefined) return null;
  const merged = new Map(payload.media.map(file => [file.path, addMergedMedia(archive, file)]));
  // What did not come along must not be taken for a part of this deck that happens to have its name.
  const rels = carriedRels(payload.srcSlidePath, payload.rels).flatMap(rel => {
    const target = isMedia(rel)
      ? merged.get(rel.target)
      : rel.layout || rel.target in parts
        ? rel.target
        : undefined;
    return target === undefined ? [] : { ...rel, target };
  });
  const path = writeClipSlide(
    archive,
    { slideXml, rels, parts, contentTypes, tableStyles },
    layoutPath,
  );
  const slide = insertSlideAfter(opened, deck.slides.length - 1, path);
  if (slide) fitElements(slide, slide.elements, payload.size ?? deck.size, deck.size);
  return slide;
}

/** Adds the first slide of a file at the end of the deck. */
export async function appendPptxFirstSlide(
  opened: OpenedDeck,
  bytes: Uint8Array,
): Promise<SlideModel | null> {
  const payload = await extractFirstSlidePayload(bytes);
  return payload && mergeSlidePayload(opened, payload);
}
