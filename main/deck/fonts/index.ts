/** The fonts that slides are measured with: one set for the process. */
import { type FontIndex, systemFontIndex } from "../../common/fonts/index.ts";
import type { FontMetricsProvider } from "../render/index.ts";
import { ComplexScripts, type PageMeasurer, PLATFORM_SHAPING_FONTS } from "./complex-scripts.ts";
import { fontPlaces } from "./places.ts";
import { PrivateFaces, type PrivateFontFace } from "./private-faces.ts";
import { createFontMetrics } from "./provider.ts";
import { FontResolver } from "./resolver.ts";

export { familiesInFontFile } from "./faces.ts";
export type { PageMeasurer, PrivateFontFace };

const LONGEST_WAIT_MS = 3000;

const scripts = new ComplexScripts(PLATFORM_SHAPING_FONTS[process.platform] ?? []);
const privateFaces = new PrivateFaces();
let userFontDir: string | undefined;
let installed: FontIndex | undefined;
let loading: Promise<unknown> | undefined;
let resolver: FontResolver | undefined;
let provider: FontMetricsProvider | undefined;

function getFontResolver(): FontResolver {
  resolver ??= new FontResolver(fontPlaces(userFontDir), installed);
  return resolver;
}

/** Measures with the fonts of this computer. Ask for it anew for every scene: it is replaced when fonts change. */
export function getFontMetrics(): FontMetricsProvider {
  void load();
  provider ??= createFontMetrics(getFontResolver(), scripts, privateFaces);
  return provider;
}

/** After fonts were added: they are looked for again. */
export function resetFontMetrics(): void {
  resolver = undefined;
  provider = undefined;
}

/** The folder of the fonts that the user added; it counts from the next reset on. */
export function setUserFontDir(folder: string): void {
  userFontDir = folder;
}

/** Under its own name or one that counts as the same; a font that only stands in does not count. */
export function isFontInstalled(family: string): boolean {
  const found = getFontResolver().resolve({ fontFamily: family, bold: false, italic: false });
  return !!found && !found.substituted;
}

/** Until shaping and the names of the installed fonts are loaded, and three seconds at most. Never fails. */
export async function waitForShapingReady(): Promise<void> {
  const { promise: late, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, LONGEST_WAIT_MS);
  await Promise.race([load(), late]);
  clearTimeout(timer);
}

function load(): Promise<unknown> {
  const readNames = async () => {
    installed = await systemFontIndex();
    resetFontMetrics();
  };
  loading ??= Promise.allSettled([scripts.load(), readNames()]);
  return loading;
}

/** Lets a page measure the texts of complex scripts met so far; true when slides should be laid out again. */
export const measurePendingInRenderer = (measure: PageMeasurer): Promise<boolean> =>
  scripts.measurePending(measure);

/** The faces that a page cannot find by their family's name, and must load before it draws. */
export const listPrivateFontFaces = () => privateFaces.list();

/** One of them as a font file; null when it is unknown or gone. */
export const readPrivateFontFace = (id: string): Uint8Array | null => privateFaces.read(id);
