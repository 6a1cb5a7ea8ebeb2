import type { ChartModel } from "./chart.ts";
import type {
  Box,
  Color,
  ColorChange,
  Fill,
  GeometryPaths,
  GlowEffect,
  Luminance,
  ReflectionEffect,
  Scene3D,
  ShadowEffect,
  Sides,
  Stroke,
} from "./paint.ts";
import type { TextBody } from "./text.ts";

/** Where an element's XML lives: the unit in which it is written back. */
export interface ElementAnchor {
  /**
   * Its place among the elements of the slide as read, or their number when an edit created it. -1 for the
   * children of groups and for preview shapes, -(i + 1) for the i-th element of a layout or master.
   */
  spIndex: number;
  /** Its exact text. Empty when the XML is not its own: in groups, previews, layouts and masters. */
  originalXml: string;
  /** Start and end in the slide's text as read; [0, 0] when it was not read from there. */
  range: [start: number, end: number];
  /** The text up to the next element, when there is any. */
  gapAfter?: string;
}

export interface ElementTransform {
  /** EMU; in a group, in the group's own space. */
  offset: Box;
  /** 60000ths of a degree. */
  rot: number;
  flipH: boolean;
  flipV: boolean;
}

/** Which paragraph properties an edit changed. */
export interface ParagraphFormatDirty {
  align?: true;
  level?: true;
  indents?: true;
  lnSpc?: true;
  spcBef?: true;
  spcAft?: true;
  bullet?: true;
}

/** What every element has. The dirty flags are set by edits, never by reading. */
export interface ElementBase {
  /** New on every read; what must outlive a read names an element by its XML. */
  id: string;
  anchor: ElementAnchor;
  transform: ElementTransform;
  name?: string;
  /** The element's number in the file; on children of groups only. */
  nvId?: string;
  dirty?: true;
  dirtyTransform?: true;
  dirtyFill?: true;
  dirtySrcRect?: true;
}

/** A shape that a connector is glued to, and the site it holds on to. */
export interface ConnectionEnd {
  id: number;
  idx: number;
}

export type AdjustValues = Record<string, number>;

export interface ShapeElement extends ElementBase {
  type: "text" | "shape";
  /** The kind of placeholder, "body" when it names none. */
  placeholder?: string;
  txBox?: true;
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: GeometryPaths;
  fill?: Fill;
  /** It shows the slide's background. */
  useBgFill?: true;
  fillOverlay?: Fill;
  stroke?: Stroke;
  shadow?: ShadowEffect;
  glow?: GlowEffect;
  reflection?: ReflectionEffect;
  scene3d?: Scene3D;
  /** EMU. */
  softEdge?: number;
  text?: TextBody;
  connection?: { start?: ConnectionEnd; end?: ConnectionEnd };
}

export interface PictureMedia {
  kind: "video" | "audio";
  /** A part path, or an address as written when it is external. */
  target?: string;
  external?: true;
}

export interface PictureElement extends ElementBase {
  type: "picture";
  /** Part path of the image, empty when it is missing. */
  mediaRef: string;
  descr?: string;
  /** What is cut off at each edge, in fractions of the image. */
  srcRect?: Sides;
  presetGeometry?: string;
  adjust?: AdjustValues;
  customGeometry?: GeometryPaths;
  scene3d?: Scene3D;
  /** Below 1. */
  opacity?: number;
  softEdge?: number;
  media?: PictureMedia;
  fill?: Fill;
  duotone?: [dark: Color, light: Color];
  clrChange?: ColorChange;
  lum?: Luminance;
  stroke?: Stroke;
  shadow?: ShadowEffect;
  glow?: GlowEffect;
  reflection?: ReflectionEffect;
}

export interface GroupElement extends ElementBase {
  type: "group";
  /** In document order. */
  children: SlideElement[];
  /** The space in which the children lie; absent: the group's own box. */
  childOffset?: Box;
}

export interface ChartElement extends ElementBase {
  type: "chart";
  chart: ChartModel;
  descr?: string;
}

export interface CellBorders {
  l?: Stroke;
  r?: Stroke;
  t?: Stroke;
  b?: Stroke;
}

export interface TableCell {
  text?: TextBody;
  fill?: Fill;
  borders?: CellBorders;
  /** Above 1. */
  gridSpan?: number;
  rowSpan?: number;
  /** Covered by the cell before or above it. */
  merged?: true;
}

export interface TableElement extends ElementBase {
  type: "table";
  /** EMU. */
  colWidths: number[];
  rowHeights: number[];
  rows: TableCell[][];
  /** See `grid-keys.ts`: those in the file. */
  rowKeys?: readonly number[];
  colKeys?: readonly number[];
  styleFlags: { firstRow: boolean; bandRow: boolean };
  rtl?: true;
  bgFill?: Fill;
}

export type PassthroughKind = "table" | "chart" | "smartart" | "ole" | "unknown";

/** What the model does not edit: it is written back as it was. */
export interface PassthroughElement extends ElementBase {
  type: "passthrough";
  kind: PassthroughKind;
  /** Nothing stands in for it on the slide. */
  noChip?: true;
  /** An object of a program for equations. */
  formula?: true;
  /** A drawing of it for display, with its origin in the frame's corner. */
  previewShapes?: ShapeElement[];
  previewPicture?: PictureElement;
}

export type SlideElement =
  ShapeElement | PictureElement | GroupElement | ChartElement | TableElement | PassthroughElement;
