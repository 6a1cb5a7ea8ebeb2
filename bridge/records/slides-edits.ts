/**
 * The channels that edit what stands on a slide. Each is one step of undo, and answers null when it changed nothing.
 * An element is named by the `sourceId` of its node; an edit may give new ones to all elements of its slide.
 */
import type { GradientStop, Paragraph, Sides, TextAnchor } from "../../main/deck/model/index.ts";
import type { SlideRender } from "../../main/deck/render/scene/index.ts";
import type {
  ChartEdit,
  ChartEditData,
  Contents,
  Drawings,
  EditParagraph,
  EffectsPatch,
  ElementFontPatch,
  ParagraphFormatPatch,
  StrokePatch,
  TABLE_STYLE_PRESETS,
  TextBodyPropsPatch,
} from "../../main/deck/writers/index.ts";

/** From 0. */
export type OnSlide = { slideIndex: number };
export type OnElement = OnSlide & { sourceId: string };
type OnElements = OnSlide & { sourceIds: string[] };
/** The group of which the element is a child. */
type InGroup = { groupId?: string };
/** How wide the page draws the slide: the scale of the request's pixels. */
export type AtWidth = { fitWidthPx: number };
export type PixelBox = { xPx: number; yPx: number; wPx: number; hPx: number };
type NewBox = OnSlide & AtWidth & PixelBox;
/** A step of a drag. Its steps and the request without `preview` that ends it are one step of undo. */
type Dragged = { preview?: boolean };
/** The scene that answers holds only the element, or its group: a crowded slide is too much for every frame. */
type Alone = { alone?: boolean };
export type Placement = PixelBox & { rotationDeg: number };
type Cell = { row: number; col: number };
type Glue = { targetId: string; idx: number } | null;
type FileData = { base64: string; ext: string };

export type Edited = SlideRender | null;
/** With the id of the new element, or the new id of the edited one. */
export type EditedWithId = { slide: SlideRender; sourceId: string } | null;
export type UnsupportedPicture = { error: "unsupported"; ext: string };

export interface GradientRequest {
  /** Else from `from` to `to`. */
  stops?: GradientStop[];
  from?: string;
  to?: string;
  angleDeg?: number;
  radial?: boolean;
  path?: "circle" | "rect" | "shape";
  /** Fractions of the box. */
  center?: { x: number; y: number };
}
/** "#RRGGBB", "none", or a gradient. */
export type FillRequest = string | { gradient: GradientRequest };

export interface StrokeRequest extends Omit<StrokePatch, "widthEmu" | "gradient"> {
  widthPt: number;
  gradient?: { stops: GradientStop[]; angleDeg: number };
}

export interface BackgroundRequest extends AtWidth {
  /** -1: every slide. */
  slideIndex: number;
  /** "graphics" hides or shows the shapes of the master. */
  kind: "solid" | "gradient" | "image" | "reset" | "graphics";
  color?: string;
  from?: string;
  to?: string;
  angleDeg?: number;
  radial?: boolean;
  hidden?: boolean;
  /** False: the picture is that behind `sourceSlideIndex`, and no dialog asks for one. */
  pick?: boolean;
  sourceSlideIndex?: number;
  mode?: "stretch" | "tile";
}

export interface TableStyleRequest extends OnElement {
  /** With one, the other fields do not count. */
  styleName?: keyof typeof TABLE_STYLE_PRESETS;
  firstRow?: boolean;
  bandRow?: boolean;
  shadingColor?: string;
  borderPreset?: "all" | "none";
  borderColor?: string;
  borderWidthPt?: number;
  cells?: Cell[];
}

/** `kind` is one of `CHART_KINDS` or "barH"; `colorScheme` is the key of a `ChartColorScheme`. */
export type ChartRequest = OnElement &
  Omit<ChartEdit, "colorScheme" | "barDir"> & { colorScheme?: string };

export interface ChartColorScheme {
  key: string;
  label: string;
  colors: string[];
}

export interface MasterItem {
  partPath: string;
  kind: "master" | "layout";
  name: string;
  slide: SlideRender;
}

/** "slide" and "internal" are the application's own copies of a slide and of elements. */
export type ClipboardProbeResult =
  | { kind: "slide" | "internal" | "none" }
  | { kind: "image"; base64: string; ext: "png" }
  | { kind: "text"; text: string };

/** In this deck's looks, in its own, or as a picture on the slide at `afterIndex`. */
export type SlidePasteMode = "destination" | "source" | "picture";
export type PastedSlide = { slides: SlideRender[]; index: number; sourceId?: string } | null;
type PastedElements = { slide: SlideRender; sourceIds: string[] } | null;
export type MediaKind = "video" | "audio";

/** What was copied elsewhere, laid out as an element of a slide. The columns and rows of a table are in pixels. */
export type PastedPart = PixelBox & { contents: Contents };

declare module "../define.ts" {
  interface Requests {
    /** The text of a shape or cell as the deck has it. A scene has lost what typing must keep: capitals, fields, spaces. */
    "slides:get-text": (
      request: OnElement & InGroup & { cell?: Cell; inMaster?: boolean },
    ) => Paragraph[] | null;
    "slides:edit-text": (request: OnElement & InGroup & { paragraphs: EditParagraph[] }) => Edited;
    "slides:set-element-font": (request: OnElements & InGroup & ElementFontPatch) => Edited;
    "slides:set-element-paragraph-format": (
      request: OnElements & InGroup & ParagraphFormatPatch,
    ) => Edited;
    "slides:set-text-anchor": (request: OnElement & { anchor: TextAnchor }) => Edited;
    "slides:set-text-body-props": (
      request: OnElement & { props: Omit<TextBodyPropsPatch, "anchor"> },
    ) => Edited;
    "slides:find-replace": (request: {
      find: string;
      replace: string;
      matchCase?: boolean;
      firstOnly?: boolean;
      slideIndex?: number;
      elementId?: string;
    }) => { count: number; slides: SlideRender[] | null } | null;

    /** The box of a group's child is relative to the group's corner, as in the scene. */
    "slides:edit-transform": (
      request: OnElement & InGroup & AtWidth & Placement & Dragged & Alone,
    ) => Edited;
    "slides:batch-edit-transform": (
      request: OnSlide & AtWidth & { items: ({ sourceId: string } & Placement)[] },
    ) => Edited;
    /** An end that is left out keeps its glue; null lets go. */
    "slides:edit-connector-endpoints": (
      request: OnElement &
        AtWidth & { x1Px: number; y1Px: number; x2Px: number; y2Px: number } & {
          start?: Glue;
          end?: Glue;
        },
    ) => Edited;
    "slides:flip-elements": (request: OnElements & InGroup & { axis: "h" | "v" }) => Edited;
    "slides:reorder-element": (
      request: OnElement & { dir: "front" | "back" | "forward" | "backward" },
    ) => Edited;
    "slides:group-elements": (
      request: OnElements,
    ) => { slide: SlideRender; groupId: string } | null;
    "slides:ungroup-element": (request: OnElement) => Edited;
    /** `kind`: "textbox", a key of `CONNECTOR_KINDS`, or a preset geometry. */
    "slides:add-element": (
      request: NewBox & {
        kind: string;
        paragraphs?: Paragraph[];
        text?: string;
        fillColor?: string;
        stroke?: { color: string; widthPt: number };
      },
    ) => EditedWithId;
    "slides:delete-element": (request: OnElement) => Edited;

    "slides:edit-fill": (request: OnElement & InGroup & { fill: FillRequest }) => Edited;
    "slides:edit-stroke": (
      request: OnElement & InGroup & { stroke: StrokeRequest | null },
    ) => Edited;
    "slides:set-effects": (request: OnElement & { effects: EffectsPatch }) => Edited;
    "slides:change-shape": (request: OnElement & InGroup & { prst: string }) => Edited;
    "slides:set-shape-adjust": (
      request: OnElement & InGroup & Dragged & { adjust: Record<string, number> },
    ) => Edited;
    /** Crops by fractions; with `boxPx` and `fitWidthPx` the frame changes too. */
    "slides:edit-picture-src-rect": (
      request: OnElement &
        Partial<AtWidth> & {
          srcRect: Sides | null;
          boxPx?: { x: number; y: number; w: number; h: number };
        },
    ) => Edited;
    "slides:edit-picture-opacity": (request: OnElement & { opacity: number }) => Edited;
    "slides:edit-background": (request: BackgroundRequest) => SlideRender[] | null;
    /** Without `source` a dialog asks for the picture. */
    "slides:edit-image-fill": (
      request: OnSlide & {
        targets: ({ sourceId: string } & InGroup)[];
        source?: FileData;
        mode?: "stretch" | "tile";
      },
    ) => Edited;

    /** Opens the first master. Undo waits until the view is closed. */
    "slides:master-enter": (fitWidthPx: number) => { items: MasterItem[] } | null;
    /** The edits below take the ids of this answer, not those of `items`. */
    "slides:master-open": (partPath: string) => Edited;
    "slides:master-close": () => SlideRender[] | null;
    "slides:master-edit-text": (request: {
      sourceId: string;
      paragraphs: EditParagraph[];
    }) => Edited;
    "slides:master-edit-transform": (
      request: { sourceId: string } & AtWidth & Placement & Dragged & Alone,
    ) => Edited;
    "slides:master-edit-fill": (request: { sourceId: string; fill: FillRequest }) => Edited;
    "slides:master-edit-stroke": (request: {
      sourceId: string;
      stroke: StrokeRequest | null;
    }) => Edited;
    "slides:master-delete-element": (request: { sourceId: string }) => Edited;

    "slides:add-table": (request: NewBox & { rows: number; cols: number }) => EditedWithId;
    /** The paragraphs are in the model's form, and replace the cell's with all their formats; `edits` are laid over them. */
    "slides:edit-table-cell": (
      request: OnElement & Cell & ({ paragraphs: Paragraph[] } | { edits: EditParagraph[] }),
    ) => Edited;
    /** Rows of texts from a cell on, each laid over the look of its cell. The table grows where it has no room for them. */
    "slides:fill-table": (
      request: OnElement & Cell & { rows: EditParagraph[][][] },
    ) => EditedWithId;
    "slides:set-table-cell-anchor": (request: OnElement & Cell & { anchor: TextAnchor }) => Edited;
    "slides:table-merge": (
      request: OnElement & Cell & { kind: "merge-right" | "merge-down" | "split" },
    ) => EditedWithId;
    "slides:table-structure": (
      request: OnElement & {
        kind: "insert-row" | "delete-row" | "insert-col" | "delete-col";
        index: number;
        before?: boolean;
      },
    ) => EditedWithId;
    "slides:set-table-row-height": (
      request: OnElement & AtWidth & { row: number; hPx: number },
    ) => Edited;
    "slides:set-table-col-width": (
      request: OnElement & AtWidth & { col: number; wPx: number },
    ) => Edited;
    "slides:edit-table-style": (request: TableStyleRequest) => EditedWithId;
    "slides:add-chart": (
      request: NewBox & {
        kind: string;
        title?: string;
        categories: string[];
        series: { name: string; values: (number | null)[] }[];
      },
    ) => EditedWithId;
    /** Asks the user first when another program made the chart. */
    "slides:edit-chart": (request: ChartRequest) => EditedWithId;
    "slides:get-chart-data": (slideIndex: number, sourceId: string) => ChartEditData | null;
    "slides:chart-color-schemes": () => ChartColorScheme[] | null;
    "slides:add-smartart": (
      request: NewBox & {
        layout: "list" | "process" | "cycle" | "pyramid" | "matrix" | "venn" | "hierarchy";
        items: string[];
      },
    ) => EditedWithId;

    /**
     * `png`: the slide as the page drew it, in base 64, for a paste as a picture. `notes`: those of a slide that is cut,
     * which come back with it. A copy has none.
     */
    "slides:copy-slide": (slideIndex: number, png?: string, notes?: string) => boolean;
    "slides:has-slide-clipboard": () => boolean;
    "slides:paste-slide": (
      request: AtWidth & { afterIndex: number; mode?: SlidePasteMode },
    ) => PastedSlide;
    /** Makes the last paste again in another mode, while it is the newest step. */
    "slides:repaste-slide": (request: AtWidth & { mode?: SlidePasteMode }) => PastedSlide;
    /** How many were copied. Other programs are given the drawings of those that are neither text nor picture. */
    "slides:copy-elements": (request: OnElements & { drawings?: Drawings }) => number;
    "slides:paste-elements": (request: OnSlide & AtWidth) => PastedElements;
    /** `slides`: what the slide gets, and then new ones behind it. The reply has all slides if there are such. */
    "slides:paste-contents": (
      request: OnSlide & AtWidth & { slides: PastedPart[][] },
    ) => PastedElements | { slides: SlideRender[]; index: number; sourceIds: string[] };
    "slides:duplicate-elements": (
      request: OnElements & AtWidth & { dxPx: number; dyPx: number },
    ) => PastedElements;
    /** Whether there is anything to paste. */
    "slides:clipboard-probe": () => boolean;
    /** What a paste would bring. */
    "slides:clipboard-external": () => ClipboardProbeResult;
    /** Runs the command in the page's own text field. */
    "slides:native-clipboard": (command: "cut" | "copy" | "paste") => void;

    /** The three `insert` channels ask for the file in a dialog. */
    "slides:insert-image": (
      slideIndex: number,
      fitWidthPx: number,
    ) => EditedWithId | UnsupportedPicture;
    "slides:insert-media": (
      slideIndex: number,
      kind: MediaKind,
      fitWidthPx: number,
    ) => EditedWithId;
    "slides:insert-model3d": (slideIndex: number, fitWidthPx: number) => EditedWithId;
    "slides:add-image-bytes": (
      request: NewBox & FileData & { name?: string },
    ) => EditedWithId | UnsupportedPicture;
    /** Keeps the frame, which may stretch the new picture, unless told to keep the picture's own proportions. */
    "slides:replace-picture-bytes": (
      request: OnElement & FileData & { keepSrcRect?: boolean; keepsProportions?: boolean },
    ) => Edited | UnsupportedPicture;
    /** A PNG of the strokes; `payload` comes back as the picture's `descr`. */
    "slides:add-ink": (request: NewBox & { base64: string; payload: string }) => EditedWithId;
    "slides:add-media-bytes": (
      request: OnSlide & AtWidth & FileData & { kind: MediaKind; name?: string },
    ) => EditedWithId;
    /** What plays behind a picture: its bytes, or the address that the deck names. */
    "slides:media-data": (
      slideIndex: number,
      sourceId: string,
    ) => { kind: MediaKind; dataUrl: string } | null;
    /** A picture of the web, cropped to fill the box. */
    "ai:insert-image-url": (request: NewBox & { url: string }) => EditedWithId;
    "ai:replace-picture-url": (
      request: OnElement & { url: string; keepSrcRect?: boolean },
    ) => Edited;
  }
}
