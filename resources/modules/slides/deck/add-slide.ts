import { tavri } from "../tavri.ts";
import type { Reply } from "./changes.ts";
import type { Target } from "./edit.ts";
import { deck, fitWidthPx } from "./state.ts";

/** The layouts of the design of a slide, or of all designs. */
export async function layoutsOffered(slideIndex?: number) {
  return (await tavri.slides.getLayouts(slideIndex))?.layouts ?? [];
}

export const layoutOfType = async (type: string, slideIndex: number) =>
  (await layoutsOffered(slideIndex)).find(({ layoutType }) => layoutType === type)?.path;

/** Where a slide comes that is added to the chosen one. */
export const after = ({ slideIndex }: Target) => ({ sourceIndex: slideIndex, fitWidthPx });

/** Adds a slide for a title and a text. */
export async function addSlide(target: Target): Promise<Reply> {
  const layoutPath = deck.now.slides.length
    ? await layoutOfType("obj", target.slideIndex)
    : (await layoutsOffered())[0]?.path;
  return layoutPath
    ? tavri.slides.addWithLayout({ ...after(target), layoutPath })
    : tavri.slides.duplicate({ ...after(target), clearText: true });
}
