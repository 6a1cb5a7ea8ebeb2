/**
 * Elements around text that readers may fill in themselves: a content control that is bound to data or shows a hint,
 * and a simple field. Once somebody has written there, the text has to stand on its own.
 */
import { Fragment, type Node, type ResolvedPos } from "prosemirror-model";
import type { Transform } from "prosemirror-transform";
import { hasTag, withoutElements } from "../../../../main/docx/xml/raw.ts";
import { isComputed, shownTextOf } from "./fields.ts";
import { changed } from "./properties.ts";
import { marks, nodes, pathOf, rPrOf, type Wrapper } from "./schema.ts";
import type { Source } from "./source.ts";

const FILLED = "w:dataBinding|w15:dataBinding|w:showingPlcHdr";
const WORDLESS = "w14:checkbox|w:citation|w:equation|w:picture";

/** Notes in a new wrapper what it shows, if a reader may show something else or it takes no other words. */
export function noteShown(wrapper: Wrapper, content: readonly Node[]): void {
  const code = /^<w:fldSimple\s[^>]*?w:instr="([^"]*)/.exec(wrapper.open)?.[1];
  const isKnown = () => hasTag(wrapper.open, `${FILLED}|${WORDLESS}`);
  if (code === undefined ? isKnown() : isComputed(code))
    wrapper.shown = textOf(Fragment.from(content));
}

const textOf = (content: Fragment) => content.textBetween(0, content.size, "\n", shownTextOf);

interface Stretch {
  readonly wrapper: Wrapper;
  readonly from: number;
  to: number;
}

/** The neighbours that share a wrapper, at all depths; only of such as have noted what they show. */
function stretchesIn(parent: Node, start: number): Stretch[] {
  const found: Stretch[] = [];
  let open: Stretch[] = [];
  parent.forEach((node, offset) => {
    const path: readonly Wrapper[] = node.isInline ? pathOf(node.marks) : (node.attrs.within ?? []);
    const [from, to] = [start + offset, start + offset + node.nodeSize];
    const shared = path.findIndex((wrapper, at) => wrapper.id !== open[at]?.wrapper.id);
    const kept = open.slice(0, shared < 0 ? path.length : shared);
    for (const stretch of kept) stretch.to = to;
    open = [...kept, ...path.slice(kept.length).map(wrapper => ({ wrapper, from, to }))];
    found.push(...open.slice(kept.length));
    if (!node.isInline && !node.isLeaf) found.push(...stretchesIn(node, from + 1));
  });
  return found.filter(({ wrapper }) => wrapper.shown !== undefined);
}

const isHint = ({ shown, open }: Wrapper) => shown !== undefined && hasTag(open, "w:showingPlcHdr");
/** Whether a content control is for a tick, a citation, an equation or a picture. */
export const holdsNoWords = ({ open }: Wrapper): boolean => hasTag(open, WORDLESS);

/** A content control once somebody has written in it. */
export const asFilled = (wrapper: Wrapper): Wrapper => ({
  ...wrapper,
  open: withoutElements(wrapper.open, FILLED),
});
export const isFilled = ({ shown, open }: Wrapper): boolean =>
  shown !== undefined && !hasTag(open, FILLED);

/** Whether a run looks like a hint, which no words do that somebody has written. */
export const looksLikeHint = (rPr: string, { context }: Source): boolean =>
  context.styles.get(/<w:rStyle w:val="([^"]*)"/.exec(rPr)?.[1] ?? "")?.name?.toLowerCase() ===
  "placeholder text";

/** Whether what stands before a place is, or was, the hint of a content control. */
export function isInHint($pos: ResolvedPos): boolean {
  const around = Array.from(
    { length: $pos.depth },
    (_, depth): readonly Wrapper[] => $pos.node(depth + 1).attrs.within ?? [],
  );
  return [...around.flat(), ...pathOf($pos.nodeBefore?.marks ?? [])].some(isHint);
}

/** Where the hint stands that is at a place of a text, as long as nobody has written there. */
export function hintAt(doc: Node, pos: number): Pick<Stretch, "from" | "to"> | undefined {
  return stretchesIn(doc, 0).find(
    ({ wrapper, from, to }) =>
      from <= pos &&
      pos <= to &&
      isHint(wrapper) &&
      textOf(doc.slice(from, to).content) === wrapper.shown,
  );
}

/**
 * Where the words still stand with which a control was read that is around a whole line, or around its cell, and takes no
 * others.
 */
function ownWords(
  doc: Node,
  { wrapper, from, to }: Stretch,
): Pick<Stretch, "from" | "to"> | undefined {
  const $start = doc.resolve(from + (doc.nodeAt(from)?.type === nodes.cell ? 2 : 1));
  const [start, last] = [$start.pos, $start.end()];
  const isOneLine = $start.parent.isTextblock && last + start - from === to;
  if (!isOneLine || !wrapper.shown || !(isHint(wrapper) || holdsNoWords(wrapper))) return undefined;
  for (let end = start; end <= last; end++)
    if (textOf(doc.slice(start, end).content) === wrapper.shown) return { from: start, to: end };
  return undefined;
}

/** Frees the text that is no longer what its wrapper was read with. */
export function freeChangedControls(tr: Transform, source: Source): void {
  for (const stretch of stretchesIn(tr.doc, 0)) {
    const { wrapper, from, to } = stretch;
    if (textOf(tr.doc.slice(from, to).content) === wrapper.shown) continue;
    const own = ownWords(tr.doc, stretch);
    if (own) {
      const around: readonly Wrapper[] = tr.doc.nodeAt(from)?.attrs.within;
      tr.setNodeAttribute(
        from,
        "within",
        around.filter(({ id }) => id !== wrapper.id),
      );
      tr.doc.nodesBetween(own.from, own.to, (node, pos) => {
        if (!node.isInline) return;
        const end = Math.min(own.to, pos + node.nodeSize);
        tr.addMark(pos, end, marks.within.create({ path: [wrapper, ...pathOf(node.marks)] }));
      });
      continue;
    }
    const isField = wrapper.open.startsWith("<w:fldSimple");
    const freed = asFilled(wrapper);
    const without = (path: readonly Wrapper[]) =>
      path.flatMap(one => (one.id !== wrapper.id ? one : isField ? [] : freed));
    tr.doc.nodesBetween(from, to, (node, pos) => {
      const end = pos + node.nodeSize;
      if (!node.isInline) {
        if (pos >= from && end <= to && node.attrs.within?.length > 0)
          tr.setNodeAttribute(pos, "within", without(node.attrs.within));
        return;
      }
      const path = without(pathOf(node.marks));
      if (path.length > 0) tr.addMark(pos, end, marks.within.create({ path }));
      else tr.removeMark(pos, end, marks.within);
      const run = marks.run.isInSet(node.marks);
      if (run && isHint(wrapper) && looksLikeHint(rPrOf(node.marks), source))
        tr.addMark(
          pos,
          end,
          marks.run.create({
            ...run.attrs,
            rPr: changed("w:rPr", run.attrs.rPr, { "w:rStyle": null }),
          }),
        );
    });
  }
}
