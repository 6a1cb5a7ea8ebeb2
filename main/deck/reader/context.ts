import type { OldFonts } from "../../common/fonts/vietnamese-fonts.ts";
import type { XmlElement } from "../../common/xml/tree.ts";
import type { Fill } from "../model/index.ts";
import type { ReadingBudget } from "./budget.ts";
import type { ListStyle, MasterTextStyles } from "./text/list-style.ts";
import type { PlaceholderTable } from "./text/placeholders.ts";
import type { ColorContext } from "./theme/color.ts";

/** From relationship ids to part paths. */
export type MediaRels = ReadonlyMap<string, string>;

/** The target of a link to a video or a sound: a part path, or an address as written when it is external. */
export interface MediaTarget {
  readonly target: string;
  readonly external?: true;
}

/**
 * What the element readers know about the slide around an element. Every member is optional; a missing one counts
 * as empty. Texts and maps named by relationship ids use the ids of the slide.
 */
export interface SlideReadContext extends ColorContext {
  readonly themeMediaRels?: MediaRels | undefined;
  readonly layoutPlaceholders?: PlaceholderTable | undefined;
  readonly masterPlaceholders?: PlaceholderTable | undefined;
  readonly masterTextStyles?: MasterTextStyles | undefined;
  /** The layout's and the master's whole text, read for their backgrounds. */
  readonly layoutBg?: string | undefined;
  readonly masterBg?: string | undefined;
  readonly layoutMediaRels?: MediaRels | undefined;
  readonly masterMediaRels?: MediaRels | undefined;
  readonly oldFonts?: OldFonts | undefined;
  /** For text outside placeholders. */
  readonly defaultTextStyle?: ListStyle | undefined;
  readonly mediaRels?: MediaRels | undefined;
  readonly chartXmls?: ReadonlyMap<string, string> | undefined;
  readonly chartMediaRels?: ReadonlyMap<string, MediaRels> | undefined;
  readonly chartUserShapes?: ReadonlyMap<string, string> | undefined;
  /** The charts that follow a chart style. */
  readonly chartStyleRels?: ReadonlySet<string> | undefined;
  /** Link targets as written, or "slide:" and the place of a slide from 0. */
  readonly hlinkRels?: ReadonlyMap<string, string> | undefined;
  readonly avRels?: ReadonlyMap<string, MediaTarget> | undefined;
  readonly diagramDatas?: ReadonlyMap<string, string> | undefined;
  readonly diagramDrawings?: ReadonlyMap<string, string> | undefined;
  readonly diagramMediaRels?: ReadonlyMap<string, MediaRels> | undefined;
  readonly diagramLayouts?: ReadonlyMap<string, string> | undefined;
  readonly diagramColors?: ReadonlyMap<string, string> | undefined;
  /** Pictures of embedded objects by the id of their legacy drawing shape. */
  readonly vmlPreviews?: ReadonlyMap<string, string> | undefined;
  /** The text of the part that defines the deck's table styles. */
  readonly tableStyles?: string | undefined;
  /** The fill that children of the group around them may take over. */
  readonly groupFill?: Fill | undefined;
  /** Writes an equation as text. Without it equations are left out, and a shape with one is the picture that stands in for it. */
  readonly writeEquation?: ((equation: XmlElement) => string) | undefined;
  /** What the reading of the deck may still use up. */
  readonly budget?: ReadingBudget | undefined;
}
