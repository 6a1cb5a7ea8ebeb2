import {
  childXml,
  childXmls,
  contentOf,
  editChildren,
  editElements,
  editOrAddChild,
  elementXml,
  removeChildren,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { PptxArchive } from "../../reader/index.ts";
import { PRESENTATION_PATH } from "../package/parts.ts";
import { FILL_ELEMENTS } from "../paint/fill.ts";

/** The look that a deck gives to all texts outside its placeholders, as one of them would have it for itself. */
export function defaultTextStyleOf(archive: PptxArchive): string {
  const style = childXml(archive.readText(PRESENTATION_PATH) ?? "", "p:defaultTextStyle");
  return xmlElement("a:lstStyle", {}, contentOf(style ?? ""));
}

/** A slide whose texts have that look for themselves. What the style of a shape says still comes before it. */
export function withDefaultTextStyle(slideXml: string, look: string): string {
  const lookBehindStyle = editElements(look, "a:defRPr", run =>
    removeChildren(run, [...FILL_ELEMENTS, "a:latin"]),
  );
  return editElements(slideXml, "p:sp", shape => {
    if (elementXml(shape, "p:ph")) return shape;
    const given = childXml(shape, "p:style") ? lookBehindStyle : look;
    return editChildren(shape, "p:txBody", body =>
      editOrAddChild(body, "a:lstStyle", ["a:bodyPr", "a:lstStyle", "a:p"], own =>
        childXmls(own).length > 0 ? own : given,
      ),
    );
  });
}
