import type { XmlElement } from "../../../common/xml/tree.ts";
import type { ShapeElement } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { arrowRing, cycle, cycleMatrix } from "./circles.ts";
import {
  chevronRow,
  colProcess,
  columns,
  equation,
  hierarchy,
  pictureList,
  procCards,
  ruleArrow,
  tableList,
} from "./columns.ts";
import type { Diagram, Family } from "./family.ts";
import { blocks, cards, flatGrid } from "./grids.ts";
import { readNodeFillPalette } from "./label-colors.ts";
import { orgChart } from "./org-chart.ts";
import { makePreviewShape } from "./preview-shape.ts";
import { boxList, chevronList, pyramid, sideList, stacked, stepped, strips } from "./rows.ts";
import { buildSmartArtTree } from "./tree.ts";

/** Which family draws a layout, by the layout's id; the first pattern that fits decides. */
const families: readonly (readonly [layoutId: RegExp, family: Family])[] = [
  [/^cycle4$/, cycleMatrix],
  [/^arrow5/, arrowRing],
  [/^hProcess3(#|$)/, ruleArrow],
  [/^hList[12]$/, columns],
  [/^hList3$/, tableList],
  [/^pList/, pictureList],
  [/^list/, boxList],
  [/^(vList5$|Bracket)/, sideList],
  [/^vProcess5$/, stepped],
  [/^(vList|vProcess)/, stacked],
  [/^bList/, cards],
  [/^(process|hProcess|bProcess)/, procCards],
  [/^lProcess/, colProcess],
  [/^equation/, equation],
  [/^pyramid/, pyramid],
  [/^Picture/, strips],
  [/^chevron2$/, chevronList],
  [/^chevron/, chevronRow],
  [/^(cycle[127]|radial)/, cycle],
  [/orgchart/i, orgChart],
  [/^hierarchy/, hierarchy],
];

/** The parts of a diagram that has no drawing, and the size of its frame in EMU. */
export interface DiagramParts {
  readonly data: XmlElement | undefined;
  readonly colors: XmlElement | undefined;
  readonly layout: XmlElement | undefined;
  readonly width: number;
  readonly height: number;
}

/** Draws a diagram from its data alone, in a simple form of its layout; nothing for a diagram without content. */
export function layoutSmartArtFallback(
  { data, colors, layout, width, height }: DiagramParts,
  ctx: SlideReadContext,
): ShapeElement[] {
  const roots = buildSmartArtTree(data);
  if (roots.length === 0) return [];
  const layoutId = (layout?.attributes.uniqueId ?? "").replace(/^.*\//s, "");
  const palette = readNodeFillPalette(colors, ctx);
  const diagram: Diagram = { roots, width, height, palette, layoutId, layout, ctx };
  return chooseFamily(diagram)(diagram).map(shape => makePreviewShape(shape, ctx));
}

function chooseFamily({ layoutId, roots }: Diagram): Family {
  const named = families.find(([pattern]) => pattern.test(layoutId))?.[1];
  return named ?? (roots.some(root => root.children.length > 0) ? blocks : flatGrid);
}
