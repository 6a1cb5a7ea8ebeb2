import type { DocsOpenResult } from "../../../../bridge/records/docs.ts";
import type { Saving } from "../../common/index.ts";
import type { Zoom } from "../desk/desk.tsx";
import type { Facts } from "../desk/facts.tsx";
import type { DocumentFile } from "../file/document-file.ts";

/** What commands act on. */
export interface Stage {
  readonly file: DocumentFile;
  readonly saving: Saving;
  readonly zoom: Zoom;
  /** What the zoom comes to. */
  readonly scale: number;
  readonly isDark: boolean;
  setZoom(zoom: Zoom): void;
  setDark(isDark: boolean): void;
  /** Gives the page to another document. */
  open(result: DocsOpenResult): void;
  find(): void;
  tell(facts: Facts): void;
}

const TWIPS_PER_CM = 567;

export const toCm = (twips = 0) => Math.round((twips / TWIPS_PER_CM) * 100) / 100;
export const fromCm = (cm: number | undefined) =>
  cm === undefined ? undefined : Math.round(cm * TWIPS_PER_CM);

/** The values of a form that differ from those it opened with: the others stay as each piece of text has them. */
export function touched<T extends Record<string, unknown>>(
  values: T,
  before: NoInfer<T>,
): Partial<T> {
  return Object.fromEntries(
    Object.entries(values).filter(([name, value]) => value !== before[name]),
  ) as Partial<T>;
}
