/** PDF documents. `host/` answers their pages; all that reads or writes a PDF is a job of one worker (`jobs.ts`). */
import { hostMembers } from "../../bridge/pdf.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { hostedLate } from "../common/documents/index.ts";
import { createPdfTabView, views } from "./host/views.ts";

export const pdfModule: DocumentModule = {
  kind: "pdf",
  hasAgent: true,
  ...hostedLate({
    views,
    members: hostMembers,
    load: () => import("./host/index.ts"),
    createView: createPdfTabView,
  }),
};
