import {
  childXml,
  editChildren,
  editElement,
  editElements,
  elementXml,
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
 * Gives the formulas, charts and documents that are embedded in a slide a ground of their own, where they have none, and
 * so the drawings in the formats of printers. They are made for paper: on a dark slide their black words would vanish.
 */
export function fillPicturesOnPaper(archive: PptxArchive, slide: string, ground: Color): void {
  const filled = (picture: string) => {
    const fill = childXml(childXml(picture, "p:spPr"), FILL_ELEMENTS) ?? "<a:noFill/>";
    return nameOf(fill) === "a:noFill" ? setShapeFill(picture, ground) : picture;
  };
  const rels = archive.readRels(slide);
  const isDrawing = (picture: string) =>
    /\.[ew]m[fz]$/i.test(
      rels.get(ownAttribute(elementXml(picture, "a:blip"), "r:embed") ?? "")?.target ?? "",
    );
  editPart(archive, slide, xml =>
    editElements(
      editElements(xml, "p:oleObj", object => editElement(object, "p:pic", filled)),
      "p:pic",
      picture => (isDrawing(picture) ? filled(picture) : picture),
    ),
  );
  for (const { type, target } of rels.values())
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
