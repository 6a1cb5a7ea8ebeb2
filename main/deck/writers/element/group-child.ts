import { elementXml, ownAttribute } from "../../../common/xml/patch.ts";
import type { GroupElement, SlideElement, SlideModel } from "../../model/index.ts";
import { groupChildSpans } from "../../reader/index.ts";
import { isTrue } from "../../reader/values.ts";

/** A child's text and where it stands in its group's. */
export interface GroupChildSlice {
  readonly xml: string;
  readonly start: number;
  readonly end: number;
}

/** The piece of a group's XML that a child was read from. */
export function groupChildSlice(
  group: GroupElement,
  child: SlideElement,
): GroupChildSlice | undefined {
  if (child.nvId === undefined) return undefined;
  const slices = groupChildSpans(group.anchor.originalXml).filter(({ xml }) => {
    const properties = elementXml(xml, "p:cNvPr");
    return (
      ownAttribute(properties, "id") === child.nvId && !isTrue(ownAttribute(properties, "hidden"))
    );
  });
  // Some programs give many shapes the same number.
  const slice = slices[group.children.filter(({ nvId }) => nvId === child.nvId).indexOf(child)];
  return slice && { xml: slice.xml, start: slice.start, end: slice.start + slice.xml.length };
}

/** A group of a slide and one of its direct children, by their model ids. */
export function findGroupChild(
  slide: SlideModel,
  groupId: string,
  childId: string,
): { grp: GroupElement; child: SlideElement } | undefined {
  const grp = slide.elements.find(({ id }) => id === groupId);
  if (grp?.type !== "group") return undefined;
  const child = grp.children.find(({ id }) => id === childId);
  return child && { grp, child };
}
