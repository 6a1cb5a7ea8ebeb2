import {
  childXml,
  editChildren,
  editElement,
  editElements,
  nameOf,
  ownAttribute,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { Color } from "../../model/index.ts";
import type { PptxArchive } from "../../reader/index.ts";
import { resolveRelTarget } from "../../reader/package/part-paths.ts";
import { editPart } from "../package/parts.ts";
import { FILL_ELEMENTS, setShapeFill } from "../paint/fill.ts";

/**
 * Gives the formulas, charts and documents that are embedded in a slide a ground of their own, where they have none. They
 * are pictures, whose black words would vanish on a dark slide.
 */
export function fillEmbeddedObjects(archive: PptxArchive, slide: string, ground: Color): void {
  const filled = (picture: string) => {
    const fill = childXml(childXml(picture, "p:spPr"), FILL_ELEMENTS) ?? "<a:noFill/>";
    return nameOf(fill) === "a:noFill" ? setShapeFill(picture, ground) : picture;
  };
  editPart(archive, slide, xml =>
    editElements(xml, "p:oleObj", object => editElement(object, "p:pic", filled)),
  );
  for (const { type, target } of archive.readRels(slide).values())
    if (type.endsWith("/vmlDrawing"))
      editPart(archive, resolveRelTarget(slide, target), xml =>
        editElements(xml, "v:shape", shape => withLegacyFill(shape, ground)),
      );
}

function withLegacyFill(shape: string, color: Color): string {
  const isFilled =
    ownAttribute(childXml(shape, "v:fill"), "on") ?? ownAttribute(shape, "filled") ?? "f";
  if (!childXml(shape, "v:imagedata") || isFilled.startsWith("t")) return shape;
  const filled = withAttributes(shape, { filled: "t", fillcolor: color }, "last");
  return editChildren(filled, "v:fill", fill => withAttributes(fill, { on: "t", color }));
}
