/*
 * Builds the object through which a workbook's page talks to its host, mapping short member names
 * to channels. A `request` is used where the page wants an answer, a `send` where it only reports,
 * and an `event` where the host speaks first. Recovery uses all three: the host asks through
 * `onRequest` or `onPrompt`, and the page answers through `report` or `reply`. The shared document
 * and agent members are spread in first, so a group in `hostMembers` with the same name would
 * replace theirs whole and not merge with it.
 */
import { type BridgeObject, event, request, send } from "./define.ts";
import { documentMembers } from "./document.ts";
import { agentMembers, attachmentMembers } from "./document-agent.ts";
import type {} from "./records/index.ts";

/** What the host of workbooks answers itself. */
export const hostMembers = {
  start: {
    isBlank: request("sheets:consume-new-blank"),
    isQueued: request("sheets:has-queued-workbook"),
  },
  workbook: {
    select: request("workbook:select"),
    close: request("workbook:close"),
    readRange: request("workbook:read-range"),
    readFormulas: request("workbook:read-formulas"),
    readMedia: request("workbook:read-media"),
    readPivot: request("workbook:read-pivot-definition"),
    recalc: request("workbook:recalc"),
    save: request("workbook:save"),
    try: request("workbook:try"),
    autoRename: request("workbook:auto-rename"),
    onRenamed: event("workbook:renamed"),
    setPendingEdits: send("workbook:pending-edits"),
  },
  transfer: {
    begin: request("workbook:save-edits-begin"),
    chunk: request("workbook:save-edits-chunk"),
    abort: request("workbook:save-edits-abort"),
  },
  recovery: {
    write: request("workbook:write-recovery"),
    onRequest: event("workbook:recovery-request"),
    report: send("workbook:recovery-result"),
    onPrompt: event("workbook:recovery-prompt"),
    reply: send("workbook:recovery-prompt-reply"),
  },
  exports: {
    pdf: request("workbook:export-pdf"),
    csv: request("workbook:export-csv"),
    confirmCsv: request("workbook:csv-save-confirm"),
  },
  images: {
    readLocal: request("shell:read-local-image"),
    generate: request("sheets:ai-generate-image"),
    screens: request("sheets:capture-screen-sources"),
    capture: request("sheets:capture-screen-source"),
  },
  openExternal: request("shell:open-external"),
};

/** What the page of a workbook sees as `tavri`. */
const members = {
  ...documentMembers("workbook"),
  ...agentMembers,
  attachments: attachmentMembers("sheets:files-"),
  ...hostMembers,
};

/**
 * Derived from `members`, so a channel added there reaches the type of the page's object without a
 * second declaration to keep in step.
 */
export type SheetsBridge = BridgeObject<typeof members>;
export const sheetsBridge = { kind: "sheets", members };
