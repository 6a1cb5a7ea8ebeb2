import type { Color, Sides } from "../../model/paint.ts";
import type { ChartPrimitives, ChartStyleInfo } from "./chart.ts";
import type {
  Recolouring,
  Rect,
  RenderBox,
  RenderFill,
  RenderGlow,
  RenderReflection,
  RenderShadow,
  RenderStroke,
  Viewport,
} from "./paint.ts";
import type { TextLayout } from "./text.ts";

/** The scene of one slide. */
export interface SlideRender extends Viewport {
  /** Names the slide wherever it stands. Not part of its drawing: the host of an open deck adds it. */
  durableId?: string;
  background: RenderFill;
  /** The background is the slide's own. */
  bgOwn?: true;
  /** The slide hides the shapes of its master. */
  bgGraphicsHidden?: true;
  /** From back to front: decorations, then the slide's elements. */
  nodes: RenderNode[];
  /** The show leaves it out. */
  hidden?: true;
}

export type RenderNode =
  ShapeNode | PictureNode | GroupNode | TableNode | ChartRenderNode | PlaceholderChipNode;

export interface NodeBase {
  /** "r_" and the element's id. */
  id: string;
  box: RenderBox;
  /** The element's id in the model, by which edits name it. */
  sourceId: string;
  /** Names the element even after the slide was read again. */
  durableId?: string;
  /** It comes from the layout or the master. */
  decoration?: true;
  /** One of the first elements, which cover the whole slide. */
  background?: true;
}

export interface NodeEffects {
  stroke?: RenderStroke;
  shadow?: RenderShadow;
  glow?: RenderGlow;
  reflection?: RenderReflection;
  softEdgePx?: number;
}

/** An outline in the pixels of its box, in one of three forms. */
export interface PictureClip {
  /** SVG path data. */
  pathData?: string;
  cornerRadiusPx?: number;
  /** x and y in turn. */
  polygonPoints?: number[];
}

/** Without any field the outline is the box, or its ellipse for the preset "ellipse". */
export interface ShapeGeometry extends PictureClip {
  /** Filled, without a line. */
  fillPathData?: string;
  /** Drawn as a line, without a fill. */
  strokePathData?: string;
  line?: LineGeometry;
}

export interface ArrowHead {
  type: string;
  widthPx: number;
  lengthPx: number;
}

export interface LineGeometry {
  /** x and y in turn, already flipped. */
  points: number[];
  /** From the first point on: two control points and an end for each piece. */
  bezier?: number[];
  /** At the first point. */
  headEnd?: ArrowHead;
  tailEnd?: ArrowHead;
}

export interface ExtrusionFace {
  path: string;
  color: string;
  stroke?: string;
  strokeWidthPx?: number;
  /** It takes the node's own fill. */
  front?: true;
}

/** A shape with depth, drawn in place of its outline. */
export interface RenderExtrusion {
  /** In painting order. */
  faces: ExtrusionFace[];
  wireframe?: true;
}

export interface ShapeNode extends NodeBase, NodeEffects, ShapeGeometry {
  type: "text" | "shape";
  fill: RenderFill;
  fillOverlay?: RenderFill;
  placeholder?: string;
  txBox?: true;
  presetGeometry?: string;
  adjust?: Record<string, number>;
  extrusion?: RenderExtrusion;
  text?: TextLayout;
}

export interface PictureNode extends NodeBase, NodeEffects, Recolouring {
  type: "picture";
  dataUrl?: string;
  clip?: PictureClip;
  /** What is cut off at each edge, in fractions of the image. */
  srcRect?: Sides;
  opacity?: number;
  media?: "video" | "audio";
  name?: string;
  descr?: string;
  fill?: RenderFill;
  /** Painted behind the image. */
  bgColor?: Color;
}

export interface GroupNode extends NodeBase {
  type: "group";
  /** Their boxes are relative to the group's corner, and already scaled. */
  children: RenderNode[];
  /** It is a diagram, whose words are not for editing here. */
  isDiagram?: true;
  childScaleX?: number;
  childScaleY?: number;
}

/** A cell that no other covers, relative to the table's corner. */
export interface TableCellNode extends Rect {
  row: number;
  /** Its place among the cells of its row. */
  col: number;
  gridSpan?: number;
  rowSpan?: number;
  fill: RenderFill;
  borders?: { l?: RenderStroke; r?: RenderStroke; t?: RenderStroke; b?: RenderStroke };
  text?: TextLayout;
}

export interface TableNode extends NodeBase {
  type: "table";
  cells: TableCellNode[];
  bgFill?: RenderFill;
  /** The edges of columns and rows, from 0. */
  gridX: number[];
  gridY: number[];
  rowKeys?: readonly number[];
  colKeys?: readonly number[];
  rtl?: true;
  styleFlags?: { firstRow: boolean; bandRow: boolean };
}

export interface ChartRenderNode extends NodeBase, ChartPrimitives {
  type: "chart";
  /** This application inserted it. */
  appCreated?: true;
  styleInfo?: ChartStyleInfo;
  bgFill?: RenderFill;
  border?: { color: Color; widthPx: number };
}

/** Stands for an element that cannot be drawn. */
export interface PlaceholderChipNode extends NodeBase {
  type: "placeholder-chip";
  kind: string;
  label: string;
}
