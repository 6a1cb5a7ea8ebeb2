/*
 * Builds the members of a PDF page: the shared document and agent areas, then the host's own
 * requests grouped by what they work on. Nearly all of the host's work is asked for by `request`;
 * only `document.setDirty` is a `send`. The channel "pdf:font-in-place-of" is reached twice, as
 * the shared top-level `fontInPlaceOf` and as `text.fontInPlaceOf`, so a change of its name has to
 * be made both here and in `documentMembers`. The spreads are shallow, and a host area named like
 * a shared one would replace it whole.
 */
import { type BridgeObject, request, send } from "./define.ts";
import { documentMembers } from "./document.ts";
import { agentMembers } from "./document-agent.ts";
import type {} from "./records/index.ts";

/** What the host of PDFs answers itself. */
export const hostMembers = {
  document: {
    pending: request("pdf:consume-pending"),
    read: request("pdf:read-file"),
    size: request("pdf:file-size"),
    save: request("pdf:save"),
    copyWithEdits: request("pdf:copy-with-edits"),
    dropCopy: request("pdf:drop-copy"),
    tryEdits: request("pdf:try-edits"),
    isUntitled: request("pdf:is-untitled"),
    rename: request("pdf:auto-rename"),
    pathInPlace: request("pdf:cap-duong-luu"),
    pickPath: request("pdf:pick-save-path"),
    sendToDrive: request("pdf:day-drive"),
    setDirty: send("pdf:dirty-changed"),
    fills: request("pdf:list-static-form-fills"),
    pressedButtons: request("pdf:list-pressed-buttons"),
    create: request("pdf:create-document"),
    convert: request("pdf:convert-office"),
  },
  text: {
    read: request("pdf:read-texts"),
    copied: request("pdf:copied-texts"),
    check: request("pdf:validate-text-edits"),
    fonts: request("pdf:list-edit-fonts"),
    canDraw: request("pdf:can-draw-text"),
    fontInPlaceOf: request("pdf:font-in-place-of"),
    recognise: request("pdf:ocr-page"),
  },
  images: {
    list: request("pdf:list-page-images"),
    render: request("pdf:page-image-png"),
    preview: request("pdf:page-preview-png"),
    export: request("pdf:export-images"),
    generate: request("pdf:generate-image"),
  },
  pages: {
    extract: request("pdf:extract-pages"),
    insert: request("pdf:insert-pdf"),
    insertBlank: request("pdf:insert-blank-page"),
    replace: request("pdf:replace-pages"),
    split: request("pdf:split-pdf"),
    merge: request("pdf:merge-pdf"),
    nUp: request("pdf:merge-pages"),
    grid: request("pdf:split-pages"),
    resize: request("pdf:set-page-size"),
    crop: request("pdf:crop-pages"),
  },
  signatures: {
    list: request("pdf:list-signatures"),
    add: request("pdf:add-signature"),
    remove: request("pdf:remove-signature"),
  },
  userName: request("pdf:get-username"),
};

/** What the page of a PDF sees as `tavri`. */
const members = { ...documentMembers("pdf"), ...agentMembers, ...hostMembers };

/**
 * Computed from `members`, which stays private to this module; other modules reach the tree
 * through `pdfBridge.members`.
 */
export type PdfBridge = BridgeObject<typeof members>;
export const pdfBridge = { kind: "pdf", members };
