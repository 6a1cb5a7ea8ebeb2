import {
  childSpans,
  childXml,
  editChildren,
  editElements,
  editSpans,
  ownAttribute,
  removeChildren,
  sliceOf,
  splice,
} from "../../../common/xml/patch.ts";
import { findElement } from "../../../common/xml/tags.ts";
import { findSlideBlock } from "./transition.ts";

function shapeIdsNamedIn(xml: string): Set<string> {
  return new Set(Array.from(xml.matchAll(/\sspid=["']([^"']*)/g), ([, id]) => id as string));
}

/**
 * A slide's `bodySuffix` without the animations of shapes that are gone. One that names a missing shape makes other
 * programs drop all animations of the slide.
 */
export function pruneTiming(suffix: string, gone: ReadonlySet<string>): string {
  const span = findSlideBlock(suffix, "p:timing");
  if (!span || shapeIdsNamedIn(sliceOf(suffix, span)).isDisjointFrom(gone)) return suffix;
  const block = editElements(sliceOf(suffix, span), "p:timing", timing => {
    const pruned = editChildren(timing, "p:tnLst", list => pruneList(list, gone));
    const nodes = childXml(pruned, "p:tnLst");
    if (!nodes) return "";
    const animated = shapeIdsNamedIn(nodes);
    return editChildren(pruned, "p:bldLst", list =>
      editList(list, build => (animated.has(ownAttribute(build, "spid") ?? "") ? build : "")),
    );
  });
  return splice(suffix, span, findElement(block, "p:timing") ? block : "");
}

/** Edits the entries of a list; a list may not be empty, and goes with its last entry. */
function editList(list: string, edit: (entry: string) => string): string {
  const edited = editSpans(list, childSpans(list), entry => edit(entry));
  return childSpans(edited).length > 0 ? edited : "";
}

function pruneList(list: string, gone: ReadonlySet<string>): string {
  return editList(list, node => {
    const own = editChildren(node, "p:cTn", common => removeChildren(common, "p:childTnLst"));
    if (!shapeIdsNamedIn(own).isDisjointFrom(gone)) return "";
    if (own === node) return node;
    const pruned = editChildren(node, "p:cTn", common =>
      editChildren(common, "p:childTnLst", children => pruneList(children, gone)),
    );
    return pruned === own ? "" : pruned;
  });
}
