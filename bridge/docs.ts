/*
 * Builds the tree of members that a DOCX page gets, and pairs it with the kind "docs". Each leaf
 * names one channel through `request`, `send` or `event`; the shared document and agent areas come
 * from their own modules, and the host's areas are added here. The spreads are shallow and
 * `hostMembers` comes last, so a top-level name used twice would replace the earlier area whole,
 * not merge with it. A close check arrives through `document.onCloseCheck`, and the page replies
 * through `document.closeChecked`.
 */
import { coworkMembers, editHistoryMembers } from "./cowork.ts";
import { type BridgeObject, event, request, send } from "./define.ts";
import { documentMembers } from "./document.ts";
import { agentMembers } from "./document-agent.ts";
import type {} from "./records/index.ts";

/** What the host of DOCX documents answers itself. */
export const hostMembers = {
  start: {
    pending: request("docs:consume-pending-open"),
    isBlank: request("docs:consume-new-blank"),
    content: request("docs:consume-ai-doc-content"),
  },
  document: {
    open: request("docs:open"),
    openPath: request("docs:open-path"),
    openDecrypt: request("docs:open-decrypt"),
    recent: request("docs:recent"),
    isUntitled: request("docs:is-untitled"),
    save: request("docs:save"),
    saveAs: request("docs:save-as"),
    saveNew: request("docs:save-new"),
    saveTo: request("docs:save-toi"),
    writeRecovery: request("docs:write-recovery"),
    keepCopy: request("docs:keep-copy"),
    create: request("docs:create-document"),
    onCloseCheck: event("docs:close-check", "nothing"),
    closeChecked: send("docs:close-check-result"),
    onTeardown: event("docs:teardown", "nothing"),
  },
  password: {
    set: request("docs:set-password"),
    revision: request("docs:password-intent-revision"),
    discard: request("docs:discard-password-intents"),
  },
  images: { pick: request("docs:pick-image"), copy: request("docs:copy-image-to-clipboard") },
  printing: {
    print: request("docs:print"),
    exportPdf: request("docs:export-pdf"),
    toPdf: request("docs:print-pdf-buffer"),
    saveMerged: request("docs:save-merged-pdf"),
  },
  windows: {
    open: request("win:new", { opens: true }),
    list: request("win:list"),
    focus: request("win:focus"),
  },
  menu: { onCommand: event("menu:command"), setState: send("docs:view-menu-state") },
  fontMetrics: request("docs:font-metrics"),
};

/** What the page of a DOCX document sees as `tavri`. */
const members = {
  ...documentMembers("docs"),
  ...agentMembers,
  cowork: coworkMembers,
  editHistory: editHistoryMembers,
  ...hostMembers,
};

/**
 * Derived from the value, so a member added or renamed above changes the page's type with no
 * second declaration.
 */
export type DocsBridge = BridgeObject<typeof members>;
/**
 * `kind` is inferred as `string` here, not as the literal "docs".
 */
export const docsBridge = { kind: "docs", members };
