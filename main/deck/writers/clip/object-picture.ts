import {
  appendContent,
  childXml,
  editElements,
  elementXml,
  ownAttribute,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import type { SlideModel } from "../../model/index.ts";
import { type PptxArchive, parseXfrm } from "../../reader/index.ts";
import { readSlideRelations } from "../../reader/slide/slide-relations.ts";
import { pictureXml } from "../element/new-picture.ts";
import { relationshipType } from "../package/relationships.ts";
import type { ClipRel } from "./slide-clip.ts";

/**
 * An element of a slide whose embedded objects hold their pictures themselves, and the relationships to those that did
 * not. Older programs keep the pictures in a drawing beside the slide, which does not travel with an element.
 */
export function withObjectPictures(
  xml: string,
  archive: PptxArchive,
  slide: SlideModel,
): { xml: string; rels: ClipRel[] } {
  if (!xml.includes("<p:oleObj")) return { xml, rels: [] };
  const { vmlPreviews } = readSlideRelations(archive, slide.path);
  const rels: ClipRel[] = [];
  const relate = (target: string) => {
    const id = `picture${rels.length}`;
    rels.push({ id, type: relationshipType("image"), target });
    return id;
  };
  const edited = editElements(xml, "p:graphicFrame", frame => {
    const own = ownAttribute(elementXml(elementXml(frame, "p:pic") ?? "", "a:blip"), "r:embed");
    const box = parseXfrm(parseXml(childXml(frame, "p:xfrm") ?? "<p:xfrm/>")).offset;
    return editElements(frame, "p:oleObj", object => {
      const drawn = vmlPreviews?.get(ownAttribute(object, "spid") ?? "");
      const free = withAttributes(object, { spid: null });
      if (elementXml(object, "p:pic")) return free;
      const id = own ?? (drawn && relate(drawn));
      const unnamed = xmlElement("p:cNvPr", { id: 0, name: "" });
      return id ? appendContent(free, pictureXml(unnamed, id, box)) : free;
    });
  });
  return { xml: edited, rels };
}
