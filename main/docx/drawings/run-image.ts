/*
 * Turns the picture in a run into a `RunImage` that keeps its XML beside the data URL.
 * `readRunImage` tries a DrawingML drawing first and then the VML holders, directly in the run
 * before those in `mc:Choice`. A candidate whose relationship id is not in the media map yields
 * nothing, which lets the next one have its turn. Size and wrap of a drawing come from the
 * placement reader, those of VML are limited to its size.
 */
import type { RunImage } from "../model/index.ts";
import { firstChild, type Maybe, serializeNode, type XmlElement } from "../xml/nodes.ts";
import { attributeIn } from "../xml/raw.ts";
import { defined, flag } from "../xml/values.ts";
import { readDrawingAnchor } from "./anchor.ts";
import { readPicturePlacement } from "./placement.ts";
import { readVmlPictureSize } from "./vml-values.ts";

/** The children of a run that may hold a picture. */
export const DRAWING_RUN_CHILDREN = ["w:drawing", "w:pict", "w:object", "mc:AlternateContent"];

/**
 * Data URLs by relationship id.
 */
type Media = ReadonlyMap<string, string>;

/** The picture that a run holds, when it is among those loaded. */
export function readRunImage(run: XmlElement, media: Media): RunImage | undefined {
  if (media.size === 0) return undefined;
  const choice = firstChild(run, "mc:AlternateContent", "mc:Choice");
  return (
    drawingImage(firstChild(run, "w:drawing") ?? firstChild(choice, "w:drawing"), media) ??
    vmlImage(run, "w:pict", media) ??
    vmlImage(run, "w:object", media) ??
    vmlImage(choice, "w:pict", media) ??
    vmlImage(choice, "w:object", media)
  );
}

/** The loaded picture of the first `a:blip` of a text. One that is both kept and linked shows the kept copy. */
export function blipImage(xml: string, media: Media): string | undefined {
  // A missing attribute is looked up as an empty id, so it needs no check of its own.
  const loaded = (name: string) => media.get(attributeIn(xml, "a:blip", name) ?? "");
  return loaded("r:embed") ?? loaded("r:link");
}

function drawingImage(drawing: Maybe, media: Media): RunImage | undefined {
  if (!drawing) return undefined;
  const xml = serializeNode(drawing);
  // Checked before the placement is read, so a picture that is not loaded costs no further
  // parsing.
  const dataUrl = blipImage(xml, media);
  if (!dataUrl) return undefined;
  const placed = readPicturePlacement(xml);
  // The anchor is read again because the placement does not hand on `relativeFrom`, which is
  // needed to know a picture centred on its line.
  const vertical = readDrawingAnchor(xml)?.v;
  return defined<RunImage>({
    dataUrl,
    xml,
    widthPx: placed.imageWidthPx,
    heightPx: placed.imageHeightPx,
    border: placed.imageBorder,
    wrap: placed.imageWrap,
    offsetXEmu: placed.imageOffsetXEmu,
    offsetYEmu: placed.imageOffsetYEmu,
    wrapDistTopEmu: placed.imageWrapDistTopEmu,
    wrapDistBottomEmu: placed.imageWrapDistBottomEmu,
    wrapDistLeftEmu: placed.imageWrapDistLeftEmu,
    wrapDistRightEmu: placed.imageWrapDistRightEmu,
    lineCenterV: flag(vertical?.relativeFrom === "line" && vertical.align === "center"),
    noOverlap: placed.imageNoOverlap,
  });
}

function vmlImage(parent: Maybe, name: string, media: Media): RunImage | undefined {
  const holder = firstChild(parent, name);
  if (!holder) return undefined;
  const xml = serializeNode(holder);
  const dataUrl = media.get(attributeIn(xml, "v:imagedata", "r:id") ?? "");
  return dataUrl ? defined({ dataUrl, xml, ...readVmlPictureSize(xml) }) : undefined;
}
