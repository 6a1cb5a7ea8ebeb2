/*
 * Puts a chart, shape or picture on a sheet by appending an anchor to the drawing of that sheet.
 * The drawing is found or created and linked from the sheet first, since the parts of charts and
 * images hang on the drawing's relationships, not the sheet's. The object is built next, and the
 * anchor around it is written last.
 */
import {
  appendContent,
  childXml,
  nameOf,
  ownAttribute,
  xmlElement,
} from "../../common/xml/patch.ts";
import { buildChartPartXml } from "../charts/new-chart.ts";
import { VisualAddError } from "../errors.ts";
import { addDefaultContentType } from "../package/content-types.ts";
import { highestNumber, isWholePart } from "../package/elements.ts";
import { ensureRelationshipsNamespace, namespaces, partXml } from "../package/namespaces.ts";
import type { PackageOverlay } from "../package/overlay.ts";
import { addPart } from "../package/parts.ts";
import { addRelationship, readRelationships } from "../package/relationships.ts";
import type { ImageAddition, VisualAddition } from "../records/object-edits.ts";
import { editFrame, setSheetChild } from "../worksheet/frame.ts";
import { markerXml } from "./anchors.ts";
import { chartFrameXml, pictureXml, shapeXml } from "./objects.ts";

const drawingNamespaces = { "xmlns:xdr": namespaces.xdr, "xmlns:a": namespaces.a };

/** Places a chart, shape or picture on a sheet, above all that its drawing holds. */
export async function addVisual(
  overlay: PackageOverlay,
  sheetPath: string,
  addition: VisualAddition,
): Promise<void> {
  const path = await ensureSheetDrawing(overlay, sheetPath);
  // This text is the base of the write at the end, so building the object in between must not
  // change the drawing part itself, or that change would be lost.
  const xml = await overlay.readText(path);
  // The root may carry any prefix or none, but it has to be a complete `wsDr` element for the
  // append to work.
  if (!/(?:^|:)wsDr$/.test(nameOf(xml)) || !isWholePart(xml, nameOf(xml)))
    throw new VisualAddError(`${path} is not a spreadsheet drawing part.`);
  // The new id is one above the highest in the drawing and at least 2: an empty drawing gives 2, a
  // highest id of 7 gives 8.
  const id = Math.max(1, highestNumber(xml, /<(?:\w+:)?cNvPr\s(?:[^>]*?\s)?id=["'](\d+)/g)) + 1;
  const object = await objectXml(overlay, path, id, addition);
  // An existing drawing may bind other prefixes than `xdr` and `a`. Whichever its root does not
  // declare is declared on the new anchor, whose markup relies on both.
  const undeclared = Object.entries(drawingNamespaces).filter(([name]) => !ownAttribute(xml, name));
  const corners =
    markerXml("xdr:", "from", addition.anchor) + markerXml("xdr:", "to", addition.anchor);
  overlay.write(
    path,
    appendContent(
      xml,
      xmlElement(
        "xdr:twoCellAnchor",
        Object.fromEntries(undeclared),
        `${corners}${object}<xdr:clientData/>`,
      ),
    ),
  );
}

async function objectXml(
  overlay: PackageOverlay,
  drawingPath: string,
  id: number,
  { chart, shape, image }: VisualAddition,
): Promise<string> {
  // A chart and an image live in parts of their own and are shown by relationship id. A shape is
  // held entirely in the drawing.
  if (chart)
    return chartFrameXml(
      id,
      (await addPart(overlay, drawingPath, "chart", buildChartPartXml(chart))).id,
    );
  if (shape) return shapeXml(id, shape);
  if (image) return pictureXml(id, await addImage(overlay, drawingPath, image));
  throw new VisualAddError("A visual addition carries exactly one of chart, shape, or image.");
}

async function addImage(
  overlay: PackageOverlay,
  drawingPath: string,
  { mediaType, base64 }: ImageAddition,
): Promise<string> {
  // The media type must begin with "image/", as the prefix is cut by length: "image/jpeg" gives
  // "jpeg", which names both the file and its default content type.
  const extension = mediaType.slice("image/".length);
  const path = overlay.nextNumberedPartName("xl/media/image", `.${extension}`);
  overlay.addBinary(path, Buffer.from(base64, "base64"));
  await addDefaultContentType(overlay, extension, mediaType);
  return addRelationship(overlay, drawingPath, "image", { path });
}

async function ensureSheetDrawing(overlay: PackageOverlay, sheetPath: string): Promise<string> {
  const known = (await readRelationships(overlay, sheetPath)).find(
    ({ kind }) => kind === "drawing",
  );
  const { id, path } = known?.path
    ? { id: known.id, path: known.path }
    : await addPart(
        overlay,
        sheetPath,
        "drawing",
        partXml(xmlElement("xdr:wsDr", drawingNamespaces)),
      );
  // The relationship alone shows nothing, as the sheet also needs a `drawing` element with its id.
  // One that is already there stays if a relationship was found. Without a relationship it is
  // refused, because the element would refer to something unknown.
  await overlay.edit(sheetPath, xml =>
    editFrame(xml, frame => {
      if (!childXml(frame, "drawing"))
        return setSheetChild(
          ensureRelationshipsNamespace(frame),
          "drawing",
          xmlElement("drawing", { "r:id": id }),
        );
      if (known) return frame;
      throw new VisualAddError(`${sheetPath} already has a drawing element but no drawing rel.`);
    }),
  );
  return path;
}
