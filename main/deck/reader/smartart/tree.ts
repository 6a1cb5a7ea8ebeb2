import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import { parseIntOr } from "../values.ts";

/** A box of a diagram with the boxes below it. */
export interface SmartArtNode {
  readonly id: string;
  /** One for each paragraph that is not empty. */
  readonly texts: readonly string[];
  /** The node's own shape properties, when they give it a solid fill. */
  readonly spPr?: XmlElement | undefined;
  /** An assistant, who stands beside the line to the others. */
  readonly asst?: true | undefined;
  /** Where the node's children hang, when the diagram says so. */
  readonly hierBranch?: string | undefined;
  readonly children: readonly SmartArtNode[];
}

const contentTypes = [undefined, "node", "asst"];

/** Far deeper than any diagram can show. */
const deepestLevel = 100;

/** The top boxes of a diagram's data, each with its tree. Every box stands in one place only. */
export function buildSmartArtTree(data: XmlElement | undefined): SmartArtNode[] {
  const points = childrenNamed(firstChild(data, "dgm:ptLst"), "dgm:pt");
  const root = points.find(({ attributes }) => attributes.type === "doc");
  const content = new Map(
    points
      .filter(({ attributes }) => contentTypes.includes(attributes.type))
      .map(point => [idOf(point), point]),
  );
  const branches = readBranches(points);
  const placed = new Set<string>();
  const childIds = readChildIds(data, content);

  const childrenOf = (parent: string, level = 1): SmartArtNode[] => {
    if (level > deepestLevel) return [];
    const ids = new Set(childIds.get(parent)?.filter(id => !placed.has(id)));
    for (const id of ids) placed.add(id);
    return [...ids].map(id => {
      const point = content.get(id) as XmlElement;
      const spPr = firstChild(point, "dgm:spPr");
      return {
        id,
        texts: readPointTexts(point),
        spPr: firstChild(spPr, "a:solidFill") && spPr,
        asst: point.attributes.type === "asst" || undefined,
        hierBranch: branches.get(id),
        children: childrenOf(id, level + 1),
      };
    });
  };
  return root ? childrenOf(idOf(root)) : [];
}

function idOf(point: XmlElement): string {
  return point.attributes.modelId ?? "";
}

/** Which points stand below each point, in their order. */
function readChildIds(
  data: XmlElement | undefined,
  content: ReadonlyMap<string, XmlElement>,
): ReadonlyMap<string, string[]> {
  const links = childrenNamed(firstChild(data, "dgm:cxnLst"), "dgm:cxn")
    .map(({ attributes }) => attributes)
    .filter(({ type, destId }) => (type ?? "parOf") === "parOf" && content.has(destId ?? ""))
    .sort((a, b) => parseIntOr(a.srcOrd, 0) - parseIntOr(b.srcOrd, 0));
  const children = new Map<string, string[]>();
  for (const { srcId = "", destId = "" } of links) {
    const siblings = children.get(srcId);
    if (siblings) siblings.push(destId);
    else children.set(srcId, [destId]);
  }
  return children;
}

/** How the children of a point hang, by the point that it presents. */
function readBranches(points: readonly XmlElement[]): ReadonlyMap<string, string> {
  const branches = new Map<string, string>();
  for (const point of points) {
    if (point.attributes.type !== "pres") continue;
    const settings = firstChild(point, "dgm:prSet");
    const branch = firstChild(settings, "dgm:presLayoutVars", "dgm:hierBranch")?.attributes.val;
    const presented = settings?.attributes.presAssocID;
    if (presented !== undefined && branch !== undefined && branch !== "init")
      if (!branches.has(presented)) branches.set(presented, branch);
  }
  return branches;
}

function readPointTexts(point: XmlElement): string[] {
  return childrenNamed(firstChild(point, "dgm:t"), "a:p")
    .map(paragraph =>
      childrenNamed(paragraph, "a:r")
        .map(run => textContent(firstChild(run, "a:t")))
        .join(""),
    )
    .filter(text => text !== "");
}

/** The texts of all boxes below a node, each with how deep it lies. */
export function flattenNodeTexts(
  node: SmartArtNode,
  lvl = 1,
): { readonly text: string; readonly lvl: number }[] {
  return node.children.flatMap(child => [
    ...child.texts.map(text => ({ text, lvl })),
    ...flattenNodeTexts(child, lvl + 1),
  ]);
}
