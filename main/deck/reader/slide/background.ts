import { findElement, findTag } from "../../../common/xml/tags.ts";
import { firstChild, tryParseXml } from "../../../common/xml/tree.ts";
import type { Fill } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readFill, readFillStyle, solidFillOf } from "../paint/fill.ts";
import { resolveContextColor, resolveSchemeColor } from "../theme/color.ts";
import { parseIntOr } from "../values.ts";

/** The fill of a part's own background; nothing when it has none or it cannot be read. */
function parseSlideBackground(xml: string, ctx: SlideReadContext): Fill | undefined {
  const span = hasBackground(xml) ? findElement(xml, "p:bg") : undefined;
  const background = span && tryParseXml(xml.slice(span.start, span.end));
  const properties = firstChild(background, "p:bgPr");
  if (properties) return readFill(properties, ctx);
  const reference = firstChild(background, "p:bgRef");
  if (!reference) return undefined;
  const idx = parseIntOr(reference.attributes.idx, 0);
  return readFillStyle(idx, resolveContextColor(reference, ctx), ctx);
}

/** Whether a slide, layout or master sets a background of its own. */
export function hasBackground(xml: string): boolean {
  // The background stands before the shapes: they need not be looked through.
  return findTag(xml, ["p:spTree", "p:bg"])?.name === "p:bg";
}

/** The background that shows on a slide: its own, its layout's, its master's, else the theme's when it is not white. */
export function resolveBackground(xml: string, ctx: SlideReadContext): Fill | undefined {
  const { layoutBg, masterBg, mediaRels } = ctx;
  const inherited = (part: string | undefined, rels: SlideReadContext["mediaRels"]) =>
    part === undefined
      ? undefined
      : parseSlideBackground(part, { ...ctx, mediaRels: rels ?? mediaRels });
  const found =
    parseSlideBackground(xml, ctx) ??
    inherited(layoutBg, ctx.layoutMediaRels) ??
    inherited(masterBg, ctx.masterMediaRels);
  if (found) return found;
  const color = resolveSchemeColor("bg1", ctx.theme);
  return color === undefined || color === "#FFFFFF" ? undefined : solidFillOf(color);
}
