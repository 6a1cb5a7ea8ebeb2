/** In which content controls new words stand, and what these take. */
import type { Mark, Node } from "prosemirror-model";
import { attributeIn, hasTag } from "../../../../main/docx/xml/raw.ts";
import { asFilled, holdsNoWords, isFilled } from "../model/controls.ts";
import { marks, nodes, pathOf, type Wrapper } from "../model/schema.ts";

type Path = readonly Wrapper[];

const CHOICES = "w:comboBox|w:dropDownList|w:date";

const isControl = ({ open }: Wrapper) => open.startsWith("<w:sdt");
const isPlain = (path: Path) => path.some(({ open }) => hasTag(open, `w:text|${CHOICES}`));
const othersIn = (path: Path, known: Path) =>
  path.filter(one => known.every(({ id }) => id !== one.id));

/** Filled in by other means than writing, as the title of a cover page is. */
const COMPUTED = "w:dataBinding|w15:dataBinding|w:docPartObj";

/** Whether nobody goes on writing where it ends: a hint is no text yet, and the others are complete as the file has them. */
const isComplete = (wrapper: Wrapper) =>
  !isFilled(wrapper) &&
  (hasTag(wrapper.open, `w:showingPlcHdr|${CHOICES}|${COMPUTED}`) ||
    /ontentLocked$/.test(attributeIn(wrapper.open, "w:lock", "w:val") ?? ""));

/** The controls, with what is around them, in which words stand that take the place of a range, or are written at a caret. */
export function controlsAround(doc: Node, from: number, to: number): Path {
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  if (from === to) {
    const [before, behind] = [$from.nodeBefore, $from.nodeAfter].map(node =>
      pathOf(node?.marks ?? []),
    ) as [Path, Path];
    return takingWords(before, (one, depth) => behind[depth]?.id === one.id || !isComplete(one));
  }
  if (!$from.sameParent($to)) return [];
  const paths: Path[] = [];
  doc.nodesBetween(from, to, node => {
    if (node.isInline && node.type !== nodes.marker) paths.push(pathOf(node.marks));
  });
  const [first = []] = paths;
  const isBeside = ({ id }: Wrapper, depth: number) =>
    [$from.nodeBefore, $to.nodeAfter].some(node => pathOf(node?.marks ?? [])[depth]?.id === id);
  const inAll = ({ id }: Wrapper, depth: number) => paths.every(path => path[depth]?.id === id);
  return takingWords(first, inAll).map((one, depth) =>
    isControl(one) && !isBeside(one, depth) ? { ...asFilled(one), shown: one.shown ?? "" } : one,
  );
}

function takingWords(path: Path, takes: (wrapper: Wrapper, depth: number) => boolean): Path {
  const end = path.findIndex((one, depth) => holdsNoWords(one) || !takes(one, depth));
  const open = end < 0 ? path : path.slice(0, end);
  return open.slice(0, open.findLastIndex(isControl) + 1);
}

/** The marks of words that are written in some controls, or in none, from those of the words there. */
export function inControls(set: readonly Mark[], path: Path): readonly Mark[] {
  if (path.length > 0) return marks.within.create({ path }).addToSet(set);
  return pathOf(set).some(isControl) ? marks.within.removeFromSet(set) : set;
}

/** A line from elsewhere that joins one in some controls. Those of plain text take no links, and no line with objects. */
export function lineInControls(line: readonly Node[], path: Path): readonly Node[] {
  const takesWordsOnly = isPlain(path);
  const hasObjects = line.some(({ type }) => type === nodes.object);
  if (path.length === 0 || (takesWordsOnly && hasObjects)) return line;
  return line.map(node => {
    const others = othersIn(pathOf(node.marks), path).filter(one => !isControl(one));
    return node.mark(inControls(node.marks, takesWordsOnly ? path : [...path, ...others]));
  });
}

/** Blocks from elsewhere that go on from a line with some controls around it. Those of plain text hold no second one. */
export function blocksInControls(blocks: readonly Node[], around: Path): readonly Node[] {
  const path = takingWords(around, () => true);
  const holdsOneLine = isPlain(path);
  return blocks.map((block, index) => {
    if (path.length === 0 || (holdsOneLine && (index > 0 || !block.isTextblock))) return block;
    const within = [...path, ...othersIn(block.attrs.within, path)];
    return block.type.create({ ...block.attrs, within }, block.content);
  });
}
