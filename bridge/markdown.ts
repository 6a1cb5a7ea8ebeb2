import { type BridgeObject, event, request, send } from "./define.ts";
import type {} from "./records/index.ts";

/** What the page of a Markdown document sees as `tavri`. */
const members = {
  document: {
    pending: request("markdown:consume-pending"),
    read: request("markdown:read-file"),
    save: request("markdown:save"),
    isUntitled: request("markdown:is-untitled"),
    setDirty: send("markdown:dirty-changed"),
    onCloseSave: event("markdown:close-save-request", "nothing"),
    closeSaved: send("markdown:close-save-result"),
    saveRequestAck: send("markdown:save-request-ack"),
  },
  places: {
    drive: request("markdown:noi-luu-trang-thai"),
    browse: request("markdown:duyet-noi-luu"),
  },
  images: {
    pick: request("markdown:pick-image"),
    save: request("markdown:save-image"),
    read: request("markdown:read-image"),
    generate: request("markdown:ai-generate-image"),
  },
  exports: {
    docx: request("markdown:export-docx"),
    pdf: request("markdown:export-pdf"),
  },
  language: request("app:get-language"),
};

export type MarkdownBridge = BridgeObject<typeof members>;
export const markdownBridge = { kind: "markdown", members };
