import { pictureTypes } from "../../../common/picture-types.ts";
import { type Box, newElementId, type PictureElement, type SlideModel } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { defined, lookup } from "../../reader/values.ts";
import { ensureDefaultContentType } from "../package/content-types.ts";
import { nextPartPath, writePart } from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { blipContentXml } from "../paint/fill.ts";
import { appendElement, newElementBase, newNonVisualXml, nextShapeId } from "./append.ts";
import { presetGeometryXml } from "./new-shape.ts";
import { uprightTransform, xfrmXml } from "./transform.ts";

export interface PictureSpec {
  readonly bytes: Uint8Array;
  /** The file's extension, without a dot. */
  readonly ext: string;
  readonly offset: Box;
  readonly name?: string;
  readonly descr?: string;
}

/** The kinds of picture that can be added, by extension. */
export const PICTURE_PART_TYPES = pictureTypes(
  "png",
  "jpg",
  "jpeg",
  "gif",
  "bmp",
  "webp",
  "tif",
  "tiff",
);

/** The id by which a slide names a picture of the package. */
export function ensureSlideImageRel(
  archive: PptxArchive,
  slide: SlideModel,
  mediaPath: string,
): string {
  return ensurePartRelationship(archive, slide.path, "image", mediaPath);
}

/** Stores a picture and relates a slide to it; null, with nothing written, for a kind that cannot be added. */
export function addImagePart(
  { archive }: OpenedDeck,
  slide: SlideModel,
  bytes: Uint8Array,
  ext: string,
): { rid: string; mediaPath: string } | null {
  const extension = ext.toLowerCase();
  const type = lookup(PICTURE_PART_TYPES, extension);
  if (!type) return null;
  const mediaPath = nextPartPath(archive, "ppt/media/image", `.${extension}`);
  writePart(archive, mediaPath, bytes);
  ensureDefaultContentType(archive, extension, type);
  return { rid: ensureSlideImageRel(archive, slide, mediaPath), mediaPath };
}

/** A picture that fills a box, with its p:cNvPr as given. */
export function pictureXml(nonVisual: string, relationshipId: string, box: Box): string {
  return (
    `<p:pic><p:nvPicPr>${nonVisual}<p:cNvPicPr/><p:nvPr/></p:nvPicPr>` +
    `<p:blipFill>${blipContentXml(relationshipId)}</p:blipFill>` +
    `<p:spPr>${xfrmXml(uprightTransform(box))}${presetGeometryXml("rect")}</p:spPr></p:pic>`
  );
}

/** Adds a picture in front of all else on a slide; null for a kind that cannot be added. */
export function addPictureElement(
  opened: OpenedDeck,
  slide: SlideModel,
  { bytes, ext, offset, name: given, descr }: PictureSpec,
): PictureElement | null {
  const image = addImagePart(opened, slide, bytes, ext);
  if (!image) return null;
  const id = nextShapeId(slide);
  const name = given ?? `Picture ${id}`;
  const xml = pictureXml(newNonVisualXml(id, name, { descr }), image.rid, offset);
  const base = newElementBase(slide, newElementId("pic"), xml, offset);
  const picture = defined<PictureElement>({
    ...base,
    type: "picture",
    name,
    descr,
    mediaRef: image.mediaPath,
  });
  return appendElement(slide, picture);
}
