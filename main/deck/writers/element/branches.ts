import { editChildren, nameOf } from "../../../common/xml/patch.ts";

const shapeNames = ["p:sp", "p:pic", "p:grpSp", "p:graphicFrame", "p:cxnSp", "p:contentPart"];

/** An edit of one element's text; null when it does not fit that element. */
export type XmlEdit = (xml: string) => string | null;

/**
 * Edits an element of a shape tree. One that is written in alternatives is edited in each of them, since other
 * programs show another one than we do. Null when the edit fits none.
 */
export function editBranches(xml: string, edit: XmlEdit): string | null {
  if (nameOf(xml) !== "mc:AlternateContent") return edit(xml);
  let fits = false;
  const result = editChildren(xml, ["mc:Choice", "mc:Fallback"], branch =>
    editChildren(branch, shapeNames, shape => {
      const edited = edit(shape);
      fits ||= edited !== null;
      return edited ?? shape;
    }),
  );
  return fits ? result : null;
}
