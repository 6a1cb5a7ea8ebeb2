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
  const slices = slicesByNumber(group).get(child.nvId);
  // Some programs give many shapes the same number.
  return slices?.[group.children.filter(({ nvId }) => nvId === child.nvId).indexOf(child)];
}

type Slices = ReadonlyMap<string | undefined, readonly GroupChildSlice[]>;

/** A scene asks for every child in turn, and a drawing may have hundreds. */
const known = new WeakMap<GroupElement, { readonly of: string; readonly slices: Slices }>();

/** Of the children that show. */
function slicesByNumber(group: GroupElement): Slices {
  const { originalXml } = group.anchor;
  const kept = known.get(group);
  if (kept?.of === originalXml) return kept.slices;
  const property = (xml: string, name: string) => ownAttribute(elementXml(xml, "p:cNvPr"), name);
  const shown = groupChildSpans(originalXml)
    .filter(({ xml }) => !isTrue(property(xml, "hidden")))
    .map(({ xml, start }) => ({ xml, start, end: start + xml.length }));
  const slices = Map.groupBy(shown, ({ xml }) => property(xml, "id"));
  known.set(group, { of: originalXml, slices });
  return slices;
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
