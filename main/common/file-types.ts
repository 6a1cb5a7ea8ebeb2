import type { DocTabInfo, DocumentKind } from "../../bridge/records/documents.ts";

export interface FileType {
  /** As the open dialog names it. */
  readonly name: string;
  /** Extensions that open in this kind's tabs; the modules themselves refuse or convert the old formats. */
  readonly opens: readonly string[];
  /** Extensions that the open dialog offers for this kind. */
  readonly offers: readonly string[];
  readonly templates: readonly string[];
  /** Extension of a new blank file; none for a kind that starts without one. */
  readonly blank?: string;
  /** Its documents show on the screen of this app, not among the others. */
  readonly ownScreen?: "zunda";
}

const markdown = ["md", "markdown", "mdx"];
const fileTypes: Readonly<Record<DocumentKind, FileType>> = {
  docs: {
    name: "Word",
    opens: ["docx", "doc"],
    offers: ["docx"],
    templates: ["docx"],
    blank: "docx",
  },
  sheets: {
    name: "Excel",
    opens: ["xlsx", "xlsm", "xls", "csv"],
    offers: ["xlsx", "xlsm", "xls", "csv"],
    templates: ["xlsx", "xlsm", "csv"],
    blank: "xlsx",
  },
  slides: {
    name: "PowerPoint",
    opens: ["pptx", "ppt"],
    offers: ["pptx", "ppt"],
    templates: ["pptx"],
    blank: "pptx",
  },
  pdf: { name: "PDF", opens: ["pdf"], offers: ["pdf"], templates: ["pdf"], blank: "pdf" },
  markdown: {
    name: "Markdown",
    opens: markdown,
    offers: markdown,
    templates: markdown,
    blank: "md",
  },
  threed: {
    name: "3D View",
    opens: ["tv3d"],
    offers: ["tv3d"],
    templates: ["tv3d"],
    ownScreen: "zunda",
  },
};

const kinds = Object.keys(fileTypes) as DocumentKind[];

/** The kind of document that each extension belongs to; in lower case, without the dot. */
export const FILE_KIND_BY_EXT: ReadonlyMap<string, DocumentKind> = new Map(
  kinds.flatMap(kind => fileTypes[kind].opens.map(extension => [extension, kind] as const)),
);

/** What is known of a kind; undefined for a word that is none. */
export function fileTypeOf(kind: string): FileType | undefined {
  return Object.hasOwn(fileTypes, kind) ? fileTypes[kind as DocumentKind] : undefined;
}

/** The screen of the main window on which tabs of a kind show. */
export function screenOf(kind: DocTabInfo["kind"]): "telvo" | "zunda" {
  return fileTypeOf(kind)?.ownScreen ?? "telvo";
}

/** Every kind's file type, in the order in which dialogs list them. */
export const allFileTypes: readonly FileType[] = kinds.map(kind => fileTypes[kind]);

/** The extension of a path's own name, in lower case and without the dot; "" for ".env" and "README". */
export function extensionOf(path: string): string {
  // Without the path library: the main page reads this table too.
  return /[^\\/]\.([^.\\/]*)$/.exec(path)?.[1]?.toLowerCase() ?? "";
}

/** The kind of document behind a path, by its extension. */
export function kindOfFile(path: string): DocumentKind | undefined {
  return FILE_KIND_BY_EXT.get(extensionOf(path));
}
