/**
 * Pictures, charts, headers and the like lie in parts of their own. What refers to one that this file lacks, such as the
 * chart of a colleague's newer copy, is left out: with it no program would open the file.
 */
import type { Transform } from "prosemirror-transform";
import { editElements } from "../../../../main/common/xml/patch.ts";
import { referencesIn } from "../../../../main/common/xml/references.ts";
import { type Brought, marks, pathOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";

export function leaveOutLostParts(tr: Transform, { context, documentXml }: Source): void {
  const isLost = (xml: string, brings?: Brought) =>
    referencesIn(xml).some(
      ({ id, text }) =>
        !context.rels.has(id) && !brings?.pictures?.[id] && !documentXml.includes(text),
    );
  tr.doc.descendants((node, pos) => {
    const { xml, sectPr, brings } = node.attrs;
    if (xml && isLost(xml, brings)) tr.setNodeAttribute(pos, "xml", "");
    if (sectPr && isLost(sectPr)) {
      const without = (references: string, name: string) =>
        editElements(references, name, tag => (isLost(tag) ? "" : tag));
      const own = ["w:headerReference", "w:footerReference"].reduce(without, sectPr);
      tr.setNodeAttribute(pos, "sectPr", own);
    }
    const path = pathOf(node.marks);
    // A link that leads somewhere gets its relationship when it is written.
    const kept = path.filter(({ open, href }) => href || !isLost(open));
    if (kept.length === path.length) return;
    const end = pos + node.nodeSize;
    tr.removeMark(pos, end, marks.within);
    if (kept.length > 0) tr.addMark(pos, end, marks.within.create({ path: kept }));
  });
}
