import type { DocumentKind, LibraryEntry } from "../../bridge/records/index.ts";
import { libraryDateLabel } from "../documents/index.ts";
import type { I18n } from "../i18n/provider.tsx";

/** A file of the library as the list and the preview show it. */
export interface LibraryRow {
  id: string;
  title: string;
  kind: DocumentKind;
  updated: string;
  size: string;
  path: string;
  status: "local";
  sizeBytes: number;
}

export type KindFilter = "all" | DocumentKind;

/** The rows of the files that the filter leaves, in the order of the library. */
export function rowsOf(
  entries: LibraryEntry[],
  filter: KindFilter,
  { t, lang }: I18n,
): LibraryRow[] {
  return entries
    .filter(({ kind }) => filter === "all" || kind === filter)
    .map(({ path, name, kind, size, at, folder }) => ({
      id: path,
      title: name,
      kind,
      updated: libraryDateLabel(at, t("libToday"), t("libYesterday"), lang),
      size: librarySizeLabel(size),
      path: folder || t("libRootFolder"),
      status: "local",
      sizeBytes: size,
    }));
}

/** The kinds that the library holds, in alphabetical order. */
export function kindsOf(entries: LibraryEntry[]): DocumentKind[] {
  return [...new Set(entries.map(({ kind }) => kind))].sort();
}

export function librarySizeLabel(size: number): string {
  if (size < 1024) return `${size} B`;
  if (size < 1024 * 1024) return `${Math.round(size / 1024)} KB`;
  return `${(size / (1024 * 1024)).toFixed(1).replace(".", ",")} MB`;
}
