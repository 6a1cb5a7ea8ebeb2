import type { FailedReply } from "../../main/common/failures.ts";
import type { SaveTarget } from "./document-page.ts";

/** What the Markdown page sends to save its document. */
export interface MarkdownSaveRequest {
  text: string;
  /** Images that the page knows of in the document. */
  imageSources?: string[];
  mode?: "save" | "saveAs";
  /** A name for a document that has none. */
  suggestedName?: string;
  /** A chosen place, with the file's name there. */
  dich?: SaveTarget;
  tenLuu?: string;
}

export type MarkdownFileResult =
  { ok: true; path: string } | { ok: true; canceled: true } | FailedReply;

/** `imageRewrites`: references that changed because the images went along to another folder. */
export type MarkdownSaveResult =
  | { ok: true; path: string; imageRewrites?: { from: string; to: string }[] }
  | { ok: true; canceled: true }
  | FailedReply;

declare module "../define.ts" {
  interface Requests {
    "markdown:consume-pending": () => string | null;
    "markdown:read-file": (path: string) => string;
    "markdown:save": (request: MarkdownSaveRequest) => MarkdownSaveResult;
    "markdown:is-untitled": (path: string) => boolean;
    "markdown:pick-image": () => string | null;
    "markdown:save-image": (image: { ext: string; base64: string }) => string | null;
    /** PNG, JPEG and GIF; with "shown" every format that the preview shows. */
    "markdown:read-image": (
      source: string,
      formats?: "shown",
    ) => { base64: string; mime: string } | null;
    "markdown:export-docx": (request: {
      base64: string;
      suggestedName?: string;
      mode?: "openInDocs";
    }) => MarkdownFileResult;
    "markdown:export-pdf": (request: {
      html: string;
      suggestedName?: string;
    }) => MarkdownFileResult;
    "markdown:ai-generate-image": (request: unknown) => { error: string };
  }
  interface Sends {
    "markdown:save-request-ack": (saved: boolean) => void;
    "markdown:dirty-changed": (dirty: boolean) => void;
  }
}
