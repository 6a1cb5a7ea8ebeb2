/** The channels about the slides of a deck and what belongs to each as a whole. A refused edit answers null or false. */
import type { SlideSize } from "../../main/deck/model/index.ts";
import type { SlideRender } from "../../main/deck/render/scene/index.ts";
import type { ToldSlide } from "../../main/deck/told/index.ts";
import type {
  AnimationEntry,
  DeckSection,
  HeaderFooterSpec,
  HeaderFooterState,
  LayoutInfo,
  LinkTarget,
  SlideComment,
  ThemeEdit,
  TransitionName,
} from "../../main/deck/writers/index.ts";
import type { AtWidth, Edited, OnElement, OnSlide } from "./slides-edits.ts";

export type AnimationItem = Omit<AnimationEntry, "spid"> & { sourceId: string };

/** The new slide stands right after this one. */
type After = AtWidth & { sourceIndex: number };
export type AddedSlide = { slides: SlideRender[]; index: number } | null;
type Reordered = { slides: SlideRender[]; sections: DeckSection[] } | null;
type Link = { sourceId: string; target: LinkTarget };

declare module "../define.ts" {
  interface Requests {
    /** A copy of the slide. */
    "slides:add-slide": (request: After & { clearText?: boolean }) => AddedSlide;
    "slides:add-blank-slide": (request: After) => AddedSlide;
    /** `layoutPath`: the `path` of any layout that `slides:get-layouts` gave. */
    "slides:add-slide-with-layout": (request: After & { layoutPath: string }) => AddedSlide;
    "slides:delete-slide": (slideIndex: number) => SlideRender[] | null;
    "slides:move-slide": (request: { fromIndex: number; toIndex: number }) => Reordered;
    /** With a slide only those of its design, of which a deck may have several. */
    "slides:get-layouts": (
      slideIndex?: number,
    ) => { layouts: LayoutInfo[]; size: SlideSize } | null;
    /** Without a layout the placeholders go back to their places. */
    "slides:set-slide-layout": (request: OnSlide & { layoutPath?: string }) => Edited;
    "slides:get-slide-size": () => SlideSize | null;
    "slides:set-slide-size": (size: SlideSize) => SlideRender[] | null;
    "slides:set-hidden": (request: OnSlide & { hidden: boolean }) => Edited;

    "slides:get-sections": () => DeckSection[];
    "slides:set-sections": (sections: DeckSection[]) => DeckSection[] | null;
    "slides:add-section": (request: { atSlideIndex: number; name: string }) => DeckSection[] | null;
    "slides:rename-section": (request: { id: string; name: string }) => DeckSection[] | null;
    /** Its slides stay. */
    "slides:remove-section": (request: { id: string }) => DeckSection[] | null;
    "slides:move-section": (request: { id: string; dir: "up" | "down" }) => Reordered;

    "slides:get-notes": (slideIndex: number) => string;
    "slides:set-notes": (request: OnSlide & { text: string }) => boolean;
    "slides:get-comments": (slideIndex: number) => SlideComment[];
    "slides:add-comment": (request: OnSlide & { text: string }) => SlideComment[] | null;
    "slides:delete-comment": (
      request: OnSlide & { authorId: number; idx: number },
    ) => SlideComment[] | null;
    "slides:set-link": (request: OnElement & { target: LinkTarget | null }) => Edited;
    "slides:get-link": (slideIndex: number, sourceId: string) => LinkTarget | null;
    "slides:get-slide-links": (slideIndex: number) => Link[];
    "slides:get-run-links": (
      slideIndex: number,
    ) => (Link & { paraIndex: number; runIndex: number })[];
    "slides:get-header-footer": (slideIndex: number) => HeaderFooterState;
    /** On every slide. */
    "slides:apply-header-footer": (request: AtWidth & HeaderFooterSpec) => SlideRender[] | null;

    "slides:apply-theme": (
      request: AtWidth & ThemeEdit,
    ) => SlideRender[] | { error: string } | null;
    "slides:get-transition": (slideIndex: number) => TransitionName;
    /** `slideIndex` -1: every slide. */
    "slides:set-transition": (request: OnSlide & { kind: TransitionName }) => boolean;
    /** Milliseconds after which the show goes on by itself; null when it waits. */
    "slides:get-advance-time": (slideIndex: number) => number | null;
    "slides:set-advance-times": (request: {
      times: (OnSlide & { ms: number | null })[];
    }) => boolean;
    "slides:get-animations": (slideIndex: number) => (AnimationItem & { targetName: string })[];
    /** Replaces the slide's whole list. */
    "slides:set-animations": (request: OnSlide & { items: AnimationItem[] }) => boolean;
    /** What slides say, as Pirro reads it. Null for one that the deck lacks. */
    "slides:get-told": (slideIndices: readonly number[]) => (ToldSlide | null)[];
    /** The number and name of each element in the file, from back to front. */
    "slides:get-shape-keys": (
      slideIndex: number,
    ) => { sourceId: string; spid: number | null; name: string }[];
  }
}
