import type { DocxRevisionInfo, DocxRevisionMark } from "../model/index.ts";
import { firstChild, type Maybe, type XmlElement } from "../xml/nodes.ts";
import { defined, notEmpty } from "../xml/values.ts";

/** Who made the tracked change that an element stands for. */
export function readRevisionInfo({ attributes }: Pick<XmlElement, "attributes">): DocxRevisionInfo {
  return defined({
    author: attributes["w:author"] ?? "",
    date: notEmpty(attributes["w:date"]),
    id: notEmpty(attributes["w:id"]),
  });
}

/** The insertion, else the deletion, that the properties of a row or cell note under those names. */
export function readRevisionMark(
  properties: Maybe,
  insertion: string,
  deletion: string,
): DocxRevisionMark | undefined {
  const mark = firstChild(properties, insertion) ?? firstChild(properties, deletion);
  return mark && { kind: mark.name === insertion ? "ins" : "del", ...readRevisionInfo(mark) };
}
