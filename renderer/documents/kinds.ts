import type { DocumentKind } from "../../bridge/records/index.ts";
import type { MessageKey } from "../i18n/index.ts";

interface KindTexts {
  readonly nameKey: MessageKey;
  readonly subKey: MessageKey;
  readonly newKey: MessageKey;
}

/** What each kind is called. */
export const kindTexts: Readonly<Record<DocumentKind, KindTexts>> = {
  docs: { nameKey: "dmAppDocs", subKey: "dmSubDocs", newKey: "dmNewDocs" },
  slides: { nameKey: "dmAppSlides", subKey: "dmSubSlides", newKey: "dmNewSlides" },
  sheets: { nameKey: "dmAppSheets", subKey: "dmSubSheets", newKey: "dmNewSheets" },
  pdf: { nameKey: "dmAppPdf", subKey: "dmSubPdf", newKey: "dmNewPdf" },
  markdown: { nameKey: "dmAppMarkdown", subKey: "dmSubMarkdown", newKey: "dmNewMarkdown" },
  threed: { nameKey: "dmAppThreed", subKey: "dmSubThreed", newKey: "dmNewThreed" },
};

/** The kinds that the documents home creates, in its order. */
export const docKinds = (["docs", "slides", "sheets", "pdf", "markdown"] as const).map(kind => ({
  kind,
  ...kindTexts[kind],
}));

/** The kinds of a new blank file, in the order of the new menu, with the extension they get. */
export const newFileKinds = [
  { kind: "docs", tenKey: "tmWord", duoi: "docx" },
  { kind: "sheets", tenKey: "tmExcel", duoi: "xlsx" },
  { kind: "slides", tenKey: "tmPowerPoint", duoi: "pptx" },
  { kind: "pdf", tenKey: "tmPdf", duoi: "pdf" },
  { kind: "markdown", tenKey: "tmMarkdown", duoi: "md" },
] as const satisfies readonly { kind: DocumentKind; tenKey: MessageKey; duoi: string }[];
