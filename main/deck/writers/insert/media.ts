/** Films, sounds and 3D models: each is a picture of its poster that names its file. */
import { xmlElement } from "../../../common/xml/patch.ts";
import type { Box, SlideModel } from "../../model/index.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { lookup } from "../../reader/values.ts";
import { newNonVisualXml } from "../element/append.ts";
import { ensureSlideImageRel, PICTURE_PART_TYPES } from "../element/new-picture.ts";
import { presetGeometryXml } from "../element/new-shape.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { NAMESPACES } from "../namespaces.ts";
import { ensureDefaultContentType } from "../package/content-types.ts";
import { nextPartPath, writePart } from "../package/parts.ts";
import {
  addPartRelationship,
  ensurePartRelationship,
  relativeTarget,
} from "../package/relationships.ts";
import { MODEL_MARKER } from "../package/sweep.ts";
import { blipContentXml } from "../paint/fill.ts";
import { type InsertedElement, insertElement } from "./insert-element.ts";
import { solidColorPng } from "./solid-png.ts";

interface MediaFile {
  readonly bytes: Uint8Array;
  /** Without a dot. */
  readonly ext: string;
}

export interface ModelSpec extends MediaFile {
  readonly offset: Box;
  readonly name?: string | undefined;
  /**
   * Without one, a plain picture in the colour of the kind is made.
   */
  readonly poster?: MediaFile | undefined;
}

export interface MediaSpec extends ModelSpec {
  readonly kind: "video" | "audio";
}

/**
 * Keys are in lower case, and extensions are lowered before they are looked up. What is not listed
 * here is refused, so a new format needs an entry.
 */
export const MEDIA_CONTENT_TYPES: Readonly<Record<string, string>> = {
  mp4: "video/mp4",
  m4v: "video/mp4",
  mov: "video/quicktime",
  webm: "video/webm",
  avi: "video/x-msvideo",
  mp3: "audio/mpeg",
  wav: "audio/wav",
  m4a: "audio/mp4",
  aac: "audio/aac",
  ogg: "audio/ogg",
  glb: "model/gltf-binary",
  gltf: "model/gltf+json",
};

/**
 * The name begins the default name of an element; the colour is red, green and blue for the poster
 * made when none is given.
 */
const kinds = {
  video: { name: "Video", posterColor: [38, 38, 44] },
  audio: { name: "Audio", posterColor: [240, 240, 244] },
  model: { name: "3D Model", posterColor: [58, 58, 66] },
};

const MEDIA_RELATIONSHIP = "http://schemas.microsoft.com/office/2007/relationships/media";

/** What tells one kind of these pictures from another. */
interface MediaMarks {
  /**
   * Goes into the description of the picture's non-visual properties.
   */
  readonly descr?: string;
  /**
   * Content of `p:cNvPicPr`.
   */
  readonly locks?: string;
  /**
   * Content of `p:nvPr`, where a slide ties a picture to its film or sound.
   */
  readonly links?: string;
}

/** Null, with nothing written, for a kind of file or of poster that cannot be added. */
export function insertMediaPicture(
  opened: OpenedDeck,
  slideIndex: number,
  spec: MediaSpec,
): InsertedElement | null {
  const { archive } = opened;
  return insertPoster(opened, slideIndex, spec, spec.kind, (slide, path) => {
    // The slide points at the same part twice: through a plain video or audio relationship, which
    // `a:videoFile` or `a:audioFile` links to, and through the newer media relationship, which the
    // `p14:media` extension embeds. Programs that do not know the extension still find the file
    // through the first.
    const link = ensurePartRelationship(archive, slide.path, spec.kind, path);
    const embed = addPartRelationship(
      archive,
      slide.path,
      MEDIA_RELATIONSHIP,
      relativeTarget(slide.path, path),
    );
    // The namespaces are declared on the element itself, so the fragment does not depend on what
    // the slide's root declares.
    const media = xmlElement("p14:media", {
      "xmlns:p14": NAMESPACES.p14,
      "xmlns:r": NAMESPACES.r,
      "r:embed": embed,
    });
    return {
      locks: `<a:picLocks noChangeAspect="1"/>`,
      links:
        xmlElement(`a:${spec.kind}File`, { "xmlns:r": NAMESPACES.r, "r:link": link }) +
        `<p:extLst><p:ext uri="{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}">${media}</p:ext></p:extLst>`,
    };
  });
}

/** Like `insertMediaPicture`; the picture names the model in its description. */
export function insertModelPicture(
  opened: OpenedDeck,
  slideIndex: number,
  spec: ModelSpec,
): InsertedElement | null {
  // No relationship to the model is added here: the path behind the marker is what ties the
  // picture to its part. The marker comes from the sweep module, so change it only there.
  return insertPoster(opened, slideIndex, spec, "model", (_, path) => ({
    descr: MODEL_MARKER + path,
  }));
}

/**
 * Common path of films, sounds and models. `marksOf` runs once the media part is stored, because
 * the marks need its path, and it may add relationships to the slide.
 */
function insertPoster(
  opened: OpenedDeck,
  slideIndex: number,
  spec: ModelSpec,
  kind: keyof typeof kinds,
  marksOf: (slide: SlideModel, mediaPath: string) => MediaMarks,
): InsertedElement | null {
  const { archive } = opened;
  // The drawn poster measures 16 by 9 pixels; the picture's box stretches it to the size of the
  // element.
  const poster = spec.poster ?? {
    bytes: solidColorPng(16, 9, kinds[kind].posterColor),
    ext: "png",
  };
  const type = lookup(MEDIA_CONTENT_TYPES, spec.ext.toLowerCase());
  const posterType = lookup(PICTURE_PART_TYPES, poster.ext.toLowerCase());
  // Both types are checked before anything is stored, so a refused poster leaves no media part
  // behind.
  if (!type || !posterType) return null;
  // The parts are written inside the callback, which `insertElement` calls only for a slide that
  // exists; a wrong index thus adds nothing to the archive.
  return insertElement(opened, slideIndex, (slide, id) => {
    const path = addMediaPart(archive, "media", spec, type);
    const image = ensureSlideImageRel(
      archive,
      slide,
      addMediaPart(archive, "image", poster, posterType),
    );
    const { descr, locks, links } = marksOf(slide, path);
    // An empty name counts as none: a video with number 12 is then called "Video 12".
    return (
      `<p:pic><p:nvPicPr>${newNonVisualXml(id, spec.name || `${kinds[kind].name} ${id}`, { descr })}` +
      `${xmlElement("p:cNvPicPr", {}, locks)}${xmlElement("p:nvPr", {}, links)}</p:nvPicPr>` +
      `<p:blipFill>${blipContentXml(image)}</p:blipFill>` +
      `<p:spPr>${xfrmXml(uprightTransform(spec.offset))}${presetGeometryXml("rect")}</p:spPr></p:pic>`
    );
  });
}

/** Media of all names share one series of numbers. */
function addMediaPart(
  archive: PptxArchive,
  prefix: string,
  { bytes, ext }: MediaFile,
  type: string,
): string {
  // The pattern takes the digits after any run of letters, whatever the extension, so image3.png
  // counts as 3 when a film is being named as well.
  const path = nextPartPath(
    archive,
    `ppt/media/${prefix}`,
    `.${ext.toLowerCase()}`,
    /^ppt\/media\/[a-z]+(\d+)\./gi,
  );
  writePart(archive, path, bytes);
  // The type is declared per extension and not per part, so further files of the same extension
  // share the entry.
  ensureDefaultContentType(archive, ext, type);
  return path;
}
