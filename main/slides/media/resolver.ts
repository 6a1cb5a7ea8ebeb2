/**
 * The pictures of a deck as data URLs. The parts stay as they are. Each is encoded once: an edit gives a part new
 * bytes and never changes its old ones, so what is kept by them is never stale.
 */
import { lookup } from "../../common/values.ts";
import { type OpenedDeck, resolveSchemeColor, type Theme } from "../../deck/reader/index.ts";
import type { MediaResolver } from "../../deck/render/index.ts";
import { themeOf } from "../session/theme.ts";
import { slidesWorker } from "../worker/index.ts";
import { asBuffer, mimeForImage, normalizeJpegOrientation } from "./image-formats.ts";

const THEME_SLOT_NAMES = {
  background1: "bg1",
  text1: "tx1",
  background2: "bg2",
  text2: "tx2",
  accent1: "accent1",
  accent2: "accent2",
  accent3: "accent3",
  accent4: "accent4",
  accent5: "accent5",
  accent6: "accent6",
  hyperlink: "hlink",
  followedhyperlink: "folHlink",
};

/** No slide shows a larger one, and no text could hold it. */
const largestPicture = 256 * 1024 ** 2;
const themeClass = "MsftOfcThm_";
const themeRule =
  /\.MsftOfcThm_([A-Za-z\d]{1,20})_(Fill|Stroke)\w{0,40}[^{}]{0,200}\{[^}]{0,2000}\}/g;

/** Null: it cannot be shown. A promise: a TIFF that is being decoded. */
const encoded = new WeakMap<Uint8Array, string | null | Promise<void>>();
/** SVGs that follow the theme, by its colours. */
const themed = new WeakMap<Uint8Array, Map<string, string>>();

export function dataUrlOf(mime: string, bytes: Uint8Array): string {
  return `data:${mime};base64,${asBuffer(bytes).toString("base64")}`;
}

/** The lookup for one scene. It never fails; the pictures that it could not give yet are there after `decoding`. */
export function makeMediaResolver(
  opened: OpenedDeck,
  slidePath?: string,
): { media: MediaResolver; decoding: Promise<void>[] } {
  const decoding: Promise<void>[] = [];
  const media: MediaResolver = path => {
    const bytes = opened.archive.readBytes(path);
    if (!bytes || bytes.length > largestPicture) return undefined;
    const mime = mimeForImage(path, bytes);
    if (mime === "image/svg+xml" && asBuffer(bytes).includes(themeClass))
      return themedSvg(bytes, themeOf(opened, slidePath));
    const known = encoded.getOrInsertComputed(bytes, () => encode(mime, bytes));
    if (known instanceof Promise) decoding.push(known);
    return typeof known === "string" ? known : undefined;
  };
  return { media, decoding };
}

function encode(mime: string, bytes: Uint8Array): string | Promise<void> {
  if (mime !== "image/tiff")
    return dataUrlOf(mime, mime === "image/jpeg" ? normalizeJpegOrientation(bytes) : bytes);
  return slidesWorker("decodeTiffToPng", bytes)
    .then(page => (page ? dataUrlOf("image/png", page.png) : null))
    .catch(() => null)
    .then(url => void encoded.set(bytes, url));
}

function themedSvg(bytes: Uint8Array, theme: Theme | undefined): string {
  const versions = themed.getOrInsertComputed(bytes, () => new Map());
  return versions.getOrInsertComputed(JSON.stringify([theme?.colors, theme?.clrMap]), () => {
    const svg = recolorThemeSvg(asBuffer(bytes).toString(), theme);
    return dataUrlOf("image/svg+xml", Buffer.from(svg));
  });
}

function recolorThemeSvg(svg: string, theme: Theme | undefined): string {
  return svg.replace(themeRule, (rule, slot: string, paint: string) => {
    const name = lookup(THEME_SLOT_NAMES, slot.toLowerCase());
    const color = theme && name && resolveSchemeColor(name, theme);
    const property = paint.toLowerCase();
    const declaration = new RegExp(`(?<![\\w-])${property}\\s*:[^;}]*`, "g");
    return color ? rule.replace(declaration, `${property}:${color}`) : rule;
  });
}
