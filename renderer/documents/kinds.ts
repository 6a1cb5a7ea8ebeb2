import type { DocumentKind } from "../../bridge/records/index.ts";
import type { MessageKey } from "../i18n/index.ts";

export interface KindInfo {
  kind: DocumentKind;
  nameKey: MessageKey;
  subKey: MessageKey;
  newKey: MessageKey;
}

/** The kinds that the documents home creates, in its order. */
export const docKinds: readonly KindInfo[] = [
  { kind: "docs", nameKey: "dmAppDocs", subKey: "dmSubDocs", newKey: "dmNewDocs" },
  { kind: "slides", nameKey: "dmAppSlides", subKey: "dmSubSlides", newKey: "dmNewSlides" },
  { kind: "sheets", nameKey: "dmAppSheets", subKey: "dmSubSheets", newKey: "dmNewSheets" },
  { kind: "pdf", nameKey: "dmAppPdf", subKey: "dmSubPdf", newKey: "dmNewPdf" },
  { kind: "markdown", nameKey: "dmAppMarkdown", subKey: "dmSubMarkdown", newKey: "dmNewMarkdown" },
];

const threed: KindInfo = {
  kind: "threed",
  nameKey: "dmAppThreed",
  subKey: "dmSubThreed",
  newKey: "dmNewThreed",
};

/** What a kind is called. */
export function kindInfo(kind: DocumentKind): KindInfo {
  return docKinds.find(info => info.kind === kind) ?? threed;
}

/** The kinds of a new blank file, in the order of the new menu, with the extension they get. */
export const newFileKinds = [
  { kind: "docs", tenKey: "tmWord", duoi: "docx" },
  { kind: "sheets", tenKey: "tmExcel", duoi: "xlsx" },
  { kind: "slides", tenKey: "tmPowerPoint", duoi: "pptx" },
  { kind: "pdf", tenKey: "tmPdf", duoi: "pdf" },
  { kind: "markdown", tenKey: "tmMarkdown", duoi: "md" },
] as const satisfies readonly { kind: DocumentKind; tenKey: MessageKey; duoi: string }[];
