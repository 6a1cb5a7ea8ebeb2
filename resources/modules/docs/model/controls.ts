/**
 * Elements around text that readers may fill in themselves: a content control that is bound to data or shows a hint,
 * and a simple field. Once somebody has written there, the text has to stand on its own.
 */
import { Fragment, type Mark, type Node, type ResolvedPos } from "prosemirror-model";
import type { Transform } from "prosemirror-transform";
import { attributeIn, hasTag, withoutElements } from "../../../../main/docx/xml/raw.ts";
import { isComputed, shownTextOf } from "./fields.ts";
import { changed } from "./properties.ts";
import { marks, nodes, pathOf, rPrOf, type Wrapper } from "./schema.ts";
import type { Source } from "./source.ts";

const FILLED = "w:dataBinding|w15:dataBinding|w:showingPlcHdr";
const WORDLESS = "w14:checkbox|w:citation|w:equation|w:picture";
const PLAIN = "w:text|w:comboBox|w:dropDownList|w:date";
/** Nobody goes on writing where these end. */
const WHOLE = "w:showingPlcHdr|w:comboBox|w:dropDownList|w:date";

/** Notes in a new wrapper what it shows, if a reader may show something else. */
export function noteShown(wrapper: Wrapper, content: readonly Node[]): void {
  const code = /^<w:fldSimple\s[^>]*?w:instr="([^"]*)/.exec(wrapper.open)?.[1];
  if (code === undefined ? hasTag(wrapper.open, FILLED) : isComputed(code))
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
const asFilled = (wrapper: Wrapper): Wrapper => ({
  ...wrapper,
  open: withoutElements(wrapper.open, FILLED),
});

/**
 * The content controls in which words stand that take the place of a range, with what is around these. At a caret they are
 * those that end there: but a hint is no text yet, and a choice or a date is whole as the file has it.
 */
export function controlsAround(doc: Node, from: number, to: number): readonly Wrapper[] {
  const $from = doc.resolve(from);
  if (from === to)
    return takingWords(pathOf($from.nodeBefore?.marks ?? []), ({ id, open, shown }, depth) => {
      const isWritten = shown !== undefined && !hasTag(open, FILLED);
      const goesOn = pathOf($from.nodeAfter?.marks ?? [])[depth]?.id === id;
      return isWritten || goesOn || !hasTag(open, WHOLE);
    });
  if (!$from.sameParent(doc.resolve(to))) return [];
  const paths: (readonly Wrapper[])[] = [];
  doc.nodesBetween(from, to, node => {
    if (node.isInline && node.type !== nodes.marker) paths.push(pathOf(node.marks));
  });
  const [first = [], ...others] = paths;
  const inAll = ({ id }: Wrapper, depth: number) => others.every(path => path[depth]?.id === id);
  return takingWords(first, inAll).map(one => (isHint(one) ? asFilled(one) : one));
}

function takingWords(
  path: readonly Wrapper[],
  takes: (wrapper: Wrapper, depth: number) => boolean,
): readonly Wrapper[] {
  const end = path.findIndex((wrapper, depth) => isClosed(wrapper) || !takes(wrapper, depth));
  const open = end < 0 ? path : path.slice(0, end);
  return open.slice(0, open.findLastIndex(isControl) + 1);
}

/** Whether a control holds something else than words, or such as its author has locked. */
const isClosed = ({ open }: Wrapper) =>
  hasTag(open, WORDLESS) || /ontentLocked$/.test(attributeIn(open, "w:lock", "w:val") ?? "");
const isControl = ({ open }: Wrapper) => open.startsWith("<w:sdt");

/** The marks of words that are written in these content controls, from those that they would have elsewhere. */
export function inControls(set: readonly Mark[], path: readonly Wrapper[]): readonly Mark[] {
  if (path.length > 0) return marks.within.create({ path }).addToSet(set);
  return pathOf(set).some(isControl) ? marks.within.removeFromSet(set) : set;
}

/** A line that comes from elsewhere into content controls. Those of plain text take neither links nor objects. */
export function lineInControls(line: readonly Node[], path: readonly Wrapper[]): readonly Node[] {
  const isPlain = isPlainIn(path);
  if (path.length === 0 || (isPlain && line.some(({ type }) => type === nodes.object))) return line;
  return line.map(node => {
    const own = othersIn(pathOf(node.marks), path).filter(one => !isPlain && !isControl(one));
    return node.mark(marks.within.create({ path: [...path, ...own] }).addToSet(node.marks));
  });
}

/** Blocks that go on from a line with these content controls around it. Those of plain text hold only one. */
export function blocksInControls(
  blocks: readonly Node[],
  around: readonly Wrapper[],
): readonly Node[] {
  const path = takingWords(around, () => true);
  if (path.length === 0) return blocks;
  return blocks.map((block, index) => {
    if (index > 0 && isPlainIn(path)) return block;
    const within = [...path, ...othersIn(block.attrs.within, path)];
    return block.type.create({ ...block.attrs, within }, block.content);
  });
}

const isPlainIn = (path: readonly Wrapper[]) => path.some(({ open }) => hasTag(open, PLAIN));
const othersIn = (path: readonly Wrapper[], known: readonly Wrapper[]) =>
  path.filter(one => known.every(({ id }) => id !== one.id));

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

/** Frees the text that is no longer what its wrapper was read with. */
export function freeChangedControls(tr: Transform, source: Source): void {
  for (const { wrapper, from, to } of stretchesIn(tr.doc, 0)) {
    if (textOf(tr.doc.slice(from, to).content) === wrapper.shown) continue;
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
