/** Widths of scripts whose letters change with their neighbours: as a page measured them, or else shaped. */
import type { FontStyle, PageMeasureItem } from "../render/index.ts";
import { loadShaper, type Shaper } from "./shaper.ts";

/** A text belongs to the first of which it holds a character. A font must be able to shape the sample. */
const COMPLEX_SCRIPTS = [
  {
    name: "arabic",
    sample: "\u0627",
    pattern: /[\u0600-\u06FF\u0750-\u077F\u08A0-\u08FF\uFB50-\uFDFF\uFE70-\uFEFF]/,
  },
  { name: "hebrew", sample: "\u05D0", pattern: /[\u0590-\u05FF\uFB1D-\uFB4F]/ },
  { name: "thai", sample: "\u0E01", pattern: /[\u0E00-\u0E7F]/ },
  { name: "devanagari", sample: "\u0915", pattern: /[\u0900-\u097F]/ },
] as const;

type Script = (typeof COMPLEX_SCRIPTS)[number]["name"];
export type ShapingFontFile = readonly [script: Script, file: string, family: string];

export const PLATFORM_SHAPING_FONTS: Readonly<Record<string, readonly ShapingFontFile[]>> = {
  darwin: [
    ["arabic", "/System/Library/Fonts/GeezaPro.ttc", "Geeza Pro"],
    ["hebrew", "/System/Library/Fonts/Supplemental/Tahoma.ttf", "Tahoma"],
    ["thai", "/System/Library/Fonts/Supplemental/Thonburi.ttc", "Thonburi"],
    ["devanagari", "/System/Library/Fonts/Supplemental/DevanagariMT.ttc", "Devanagari MT"],
  ],
  win32: [
    ["arabic", "C:\\Windows\\Fonts\\tahoma.ttf", "Tahoma"],
    ["hebrew", "C:\\Windows\\Fonts\\tahoma.ttf", "Tahoma"],
    ["thai", "C:\\Windows\\Fonts\\leelawui.ttf", "Leelawadee UI"],
    ["devanagari", "C:\\Windows\\Fonts\\Nirmala.ttf", "Nirmala UI"],
  ],
};

/** Has a page measure texts at 100 pixels, and answers their widths by key. */
export type PageMeasurer = (items: PageMeasureItem[]) => Promise<Readonly<Record<string, unknown>>>;

interface ShapingFont {
  family: string;
  shaper: Shaper;
  /** In ems, by text. */
  advances: Map<string, number>;
}

export class ComplexScripts {
  readonly #files: readonly ShapingFontFile[];
  readonly #fonts = new Map<Script, ShapingFont>();
  readonly #pageWidths = new Map<string, number>();
  readonly #pending = new Map<string, PageMeasureItem>();

  constructor(files: readonly ShapingFontFile[]) {
    this.#files = files;
  }

  /** A script whose font is missing or unfit stays unshaped. */
  async load(): Promise<void> {
    for (const [script, file, family] of this.#files) {
      const sample = COMPLEX_SCRIPTS.find(({ name }) => name === script)?.sample ?? "";
      const shaper = await loadShaper(file).catch(() => undefined);
      if (shaper?.shape(sample).complete)
        this.#fonts.set(script, { family, shaper, advances: new Map() });
    }
  }

  /** The family that measures the text; nothing for text that is not shaped. */
  familyOf(text: string): string | undefined {
    return this.#fontOf(text)?.family;
  }

  /** In pixels; nothing for text that is not shaped. What no page has measured yet is noted for one. */
  measure(text: string, { fontSizePx, bold, italic }: FontStyle): number | undefined {
    const font = this.#fontOf(text);
    if (!font) return undefined;
    const { family, shaper, advances } = font;
    const key = `${bold ? "b" : ""}${italic ? "i" : ""}|${family}|${text}`;
    const measured = this.#pageWidths.get(key);
    if (measured !== undefined) return (measured / 100) * fontSizePx;
    this.#pending.set(key, { key, family, text, bold, italic });
    return advances.getOrInsertComputed(text, () => shaper.shape(text).ems) * fontSizePx;
  }

  /** True when a width was learnt. When the page fails, the texts wait for the next call. */
  async measurePending(measure: PageMeasurer): Promise<boolean> {
    const items = [...this.#pending.values()];
    if (!items.length) return false;
    this.#pending.clear();
    try {
      const widths = await measure(items);
      const answered = items.filter(({ key }) => Number.isFinite(widths[key]));
      for (const { key } of answered) this.#pageWidths.set(key, Number(widths[key]));
      return answered.length > 0;
    } catch {
      for (const item of items) this.#pending.set(item.key, item);
      return false;
    }
  }

  #fontOf(text: string): ShapingFont | undefined {
    const script = this.#fonts.size
      ? COMPLEX_SCRIPTS.find(({ pattern }) => pattern.test(text))
      : undefined;
    return script && this.#fonts.get(script.name);
  }
}
