/** DOCX documents. Their pages read and make the bytes; here these meet files, Drive and the printer. */
import { hostMembers } from "../../../bridge/docs.ts";
import type { DocumentModule } from "../../common/document-module.ts";
import { hostedLate } from "../../common/documents/index.ts";
import { createDocsTabView, teardownDocsView, views } from "./views.ts";

export const docsModule: DocumentModule = {
  kind: "docs",
  hasAgent: true,
  ...hostedLate({
    views,
    members: hostMembers,
    load: () => import("./host.ts"),
    createView: createDocsTabView,
  }),
  onBlankTab(page) {
    views.of(page).pending.blank = true;
  },
  onActivated: page =>
    void import("./menu-commands.ts").then(({ setCurrentDocsPage }) => setCurrentDocsPage(page)),
  onClosed: teardownDocsView,
};
