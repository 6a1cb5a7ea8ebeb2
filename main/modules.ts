/*
 * Gathers the document modules in one list and finds the one for a kind. The literal is checked
 * against the kinds, so a kind without a module does not compile.
 */
import type { DocumentKind } from "../bridge/records/documents.ts";
import type { DocumentModule } from "./common/document-module.ts";
import { docsModule } from "./docs-main/editor/index.ts";
import { markdownModule } from "./markdown/index.ts";
import { pdfModule } from "./pdf/index.ts";
import { sheetsModule } from "./sheets/index.ts";
import { slidesModule } from "./slides/index.ts";
import { threedModule } from "./threed/index.ts";

/** The kinds of documents that can be opened. */
export const documentModules: DocumentModule[] = Object.values({
  docs: docsModule,
  markdown: markdownModule,
  pdf: pdfModule,
  sheets: sheetsModule,
  slides: slidesModule,
  threed: threedModule,
} satisfies Record<DocumentKind, DocumentModule>);

/**
 * Goes by the module's own kind field, since the keys above are dropped.
 */
export function moduleFor(kind: DocumentKind): DocumentModule | undefined {
  return documentModules.find(module => module.kind === kind);
}
