/*
 * Builds the members of a Markdown page from the shared document and agent areas and the host's
 * own "markdown:" channels. The spreads are shallow, so a new host area must not take a top-level
 * name such as `places` or `attachments`, or it would replace that shared area whole.
 */
import { type BridgeObject, request, send } from "./define.ts";
import { documentMembers } from "./document.ts";
import { agentMembers } from "./document-agent.ts";
import type {} from "./records/index.ts";

/** What the host of Markdown documents answers itself. */
export const hostMembers = {
  document: {
    pending: request("markdown:consume-pending"),
    read: request("markdown:read-file"),
    save: request("markdown:save"),
    isUntitled: request("markdown:is-untitled"),
    setDirty: send("markdown:dirty-changed"),
    saveRequestAck: send("markdown:save-request-ack"),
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
};

/** What the page of a Markdown document sees as `tavri`. */
const members = { ...documentMembers("markdown"), ...agentMembers, ...hostMembers };

/**
 * Follows the value: changing a member above changes this type too.
 */
export type MarkdownBridge = BridgeObject<typeof members>;
export const markdownBridge = { kind: "markdown", members };
