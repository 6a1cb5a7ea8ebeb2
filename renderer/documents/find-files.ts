import type { DocumentKind, RecentFile, TemplateEntry } from "../../bridge/records/index.ts";

export type SortOrder = "moi" | "cu" | "ten";
export type FormatFilter = "all" | DocumentKind;

const orders: Record<SortOrder, (a: RecentFile, b: RecentFile) => number> = {
  moi: (a, b) => b.at - a.at,
  cu: (a, b) => a.at - b.at,
  ten: (a, b) => a.name.localeCompare(b.name, "vi"),
};

/** Some systems write "ế" in the names of files as three characters, where a keyboard gives one. */
const plain = (text: string) => text.normalize("NFC").toLowerCase();

/** The recent files that a search and a format leave, in the chosen order. */
export function findRecent(
  files: readonly RecentFile[],
  search: string,
  format: FormatFilter,
  order: SortOrder,
): RecentFile[] {
  const wanted = plain(search.trim());
  return files
    .filter(({ kind }) => format === "all" || kind === format)
    .filter(({ name }) => plain(name).includes(wanted))
    .sort(orders[order]);
}

/** Templates show only when they are searched for. */
export function findTemplates(templates: readonly TemplateEntry[], search: string) {
  const wanted = plain(search.trim());
  return wanted ? templates.filter(({ name }) => plain(name).includes(wanted)) : [];
}
