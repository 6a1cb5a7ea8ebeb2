import { mapSymbolText } from "../../common/fonts/symbol-font.ts";
import { isUpright, type Point, transformPoint } from "../geometry.ts";
import type { MetafileOptions } from "../limits.ts";
import type { Device, Font } from "./state.ts";

const smallestFont = 8;
const opaque = 2;
const equationFonts = /^(symbol|mt extra)$/i;
const symbolFamilies = /^(wingdings|webdings|monotype sorts|zapf ?dingbats|marlett)/i;

/** A family as a font description names it. A canvas ignores the whole description over a bare ".VnTime". */
export function resolveFontFamily(family: string, { fontFamilyMap = {} }: MetafileOptions): string {
  const key = family.toLowerCase().trim();
  const name = (Object.hasOwn(fontFamilyMap, key) && fontFamilyMap[key]) || family;
  return /^(["']|[a-z][\w-]*$)/i.test(name) ? name : JSON.stringify(name);
}

function cssFontWeight(weight: number): string {
  const hundreds = Math.round(weight / 100) * 100;
  if (weight === 400 || hundreds < 100) return "";
  return hundreds === 700 || hundreds > 900 ? "bold" : String(hundreds);
}

/** Pictograph fonts keep their signs in the area for private use. Those of equations, any font can show. */
export function remapSymbolText(family: string, text: string): string {
  if (equationFonts.test(family.trim())) return mapSymbolText(text, family);
  if (!symbolFamilies.test(family.trim())) return text;
  return text.replace(/[ -\xff]/g, sign => String.fromCharCode(0xf000 + sign.charCodeAt(0)));
}

/**
 * Draws a text at a logical point, in the selected font, colour and alignment. `decorated` adds the ground, the
 * underline and the stroke through it, which only EMF has.
 */
export function drawAlignedText(device: Device, text: string, at: Point, decorated = false): void {
  const { ctx, state } = device;
  const { font, textAlign } = state;
  const matrix = device.matrix();
  const size = Math.max(font.height * (Math.hypot(matrix[2], matrix[3]) || 1), smallestFont);
  const style = [font.italic && "italic", cssFontWeight(font.weight), `${size}px`].filter(Boolean);
  ctx.font = `${style.join(" ")} ${resolveFontFamily(font.family, device.options)}`;
  ctx.textAlign = (textAlign & 6) === 6 ? "center" : textAlign & 2 ? "right" : "left";
  ctx.textBaseline = (textAlign & 24) === 24 ? "alphabetic" : textAlign & 8 ? "bottom" : "top";

  const turn = isUpright(matrix) ? 0 : Math.atan2(matrix[1], matrix[0]);
  // Letters are never mirrored, but the sense of their angle is.
  const sense = matrix[0] * matrix[3] < matrix[1] * matrix[2] ? -1 : 1;
  const angle = turn - sense * (font.escapement / 1800) * Math.PI;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  ctx.setTransform(cos, sin, -sin, cos, ...transformPoint(matrix, at));
  const width = () => ctx.measureText(text).width;
  if (decorated && state.bkMode === opaque) {
    ctx.fillStyle = state.bkColor;
    ctx.fillRect(0, -size, width(), size);
  }
  ctx.fillStyle = state.textColor;
  // An accent alone needs something to stand on.
  ctx.fillText(text.replace(/^\p{M}/u, "\u00a0$&"), 0, 0);
  for (const y of decorated ? barsOf(font, size) : []) {
    const left = { left: 0, center: -width() / 2, right: -width() }[ctx.textAlign];
    ctx.fillRect(left, y, width(), Math.max(1, Math.round(size / 14)));
  }
  ctx.resetTransform();
}

/** How far below the text's point its underline and the stroke through it lie. */
function barsOf({ underline, strikeOut }: Font, size: number): number[] {
  return [
    ...(underline ? [Math.round(size * 0.12)] : []),
    ...(strikeOut ? [-Math.round(size * 0.3)] : []),
  ];
}
