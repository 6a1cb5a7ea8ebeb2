/*
 * Turns a file's name or kind into a picture held as a data URL. Extensions and kinds both lead to
 * a short type, and the type picks a colour and a sign drawn on one common sheet. The pictures are
 * built once, when the module loads, and afterwards only looked up.
 */
import type { DocumentKind } from "../../bridge/records/index.ts";

/** Types by the extension of a name. */
const typeOfExtension: Record<string, string> = {
  docx: "docx",
  doc: "docx",
  rtf: "docx",
  odt: "docx",
  xlsx: "xlsx",
  ods: "xlsx",
  xls: "xls",
  xlsm: "xlsm",
  csv: "csv",
  pptx: "pptx",
  odp: "pptx",
  ppt: "ppt",
  pdf: "pdf",
  md: "md",
  markdown: "md",
  mdx: "mdx",
  tv3d: "tv3d",
};

/**
 * The record type demands an entry for every kind. "tv3d" has no drawing, so a 3D project ends
 * without a picture.
 */
const typeOfKind: Record<DocumentKind, string> = {
  docs: "docx",
  sheets: "xlsx",
  slides: "pptx",
  pdf: "pdf",
  markdown: "md",
  threed: "tv3d",
};

/**
 * Shared by xlsx and xls, which differ only in colour; `board` serves pptx and ppt in the same
 * way.
 */
const grid = "M8.5 11.25h7.5v7h-7.5zM8.5 14.75h7.5M12.25 11.25v7";
const board = "M8.5 11h7.5v5h-7.5zM12.25 16v2.5M10.5 18.5H14";

/** A sheet of paper in the type's colour, with a sign of what is in it. */
const drawings: Record<string, { colour: string; sign: string }> = {
  docx: { colour: "#2b6cd4", sign: "M8.5 11.75h7.5M8.5 14.75h7.5M8.5 17.75h4.5" },
  xlsx: { colour: "#1c8a4d", sign: grid },
  xls: { colour: "#55a077", sign: grid },
  xlsm: { colour: "#1c8a4d", sign: "M13 10.5l-3.75 4.75h5.5L11 19.75" },
  csv: {
    colour: "#55a077",
    sign: "M8.75 11.75h.01M11.5 11.75H16M8.75 14.75h.01M11.5 14.75H16M8.75 17.75h.01M11.5 17.75H16",
  },
  pptx: { colour: "#d2562b", sign: board },
  ppt: { colour: "#dd8564", sign: board },
  pdf: { colour: "#cc3340", sign: "M8.75 18.5l.6-2.75 5-5 2.15 2.15-5 5z" },
  md: {
    colour: "#5d6675",
    sign: "M11 11.25l-1 7.25M14.5 11.25l-1 7.25M8.5 13.5H16M8.25 16.25h7.5",
  },
  mdx: { colour: "#7b5cc9", sign: "M10.5 12l-2.5 2.75 2.5 2.75M14 12l2.5 2.75L14 17.5" },
};

/**
 * The encoding is needed because a bare "#" in a colour would start the URL's fragment and cut the
 * picture off; "#2b6cd4" becomes "%232b6cd4".
 */
const pictures = Object.fromEntries(
  Object.entries(drawings).map(([type, { colour, sign }]) => [
    type,
    `data:image/svg+xml,${encodeURIComponent(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path fill="${colour}" d="M7 1.75h7.5l5 5V20a2.25 2.25 0 0 1-2.25 2.25H7A2.25 2.25 0 0 1 4.75 20V4A2.25 2.25 0 0 1 7 1.75z"/><path fill="#fff" fill-opacity=".45" d="M14.5 1.75v3.5a1.5 1.5 0 0 0 1.5 1.5h3.5z"/><path fill="none" stroke="#fff" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round" d="${sign}"/></svg>`,
    )}`,
  ]),
);

/** The picture of a file's type, by its name and else by its kind; none for a type without one. */
export function fileIconFor({ ten, kind }: { ten?: string; kind?: string }): string | undefined {
  const name = ten?.toLowerCase() ?? "";
  const dot = name.lastIndexOf(".");
  // "a.b.docx" gives "docx", and a name without a dot is tried whole. The kind is asked only when
  // the extension is unknown: "tim.tv3d" of kind docs stays "tv3d" and gets no picture.
  const type =
    typeOfExtension[dot > 0 ? name.slice(dot + 1) : name] ?? typeOfKind[kind as DocumentKind];
  return pictures[type];
}
