/**
 * Types the channels through which a page and its host handle document tabs, recent files,
 * templates and chat attachments. The records are plain data, and the `declare module` block at
 * the end ties them to channel names in the shared `Requests`, `Sends` and `Events`. Attachment
 * channels are declared once and then multiplied by prefix. These kinds are not channel prefixes:
 * "sheets" and "threed" here are "workbook" and "3d-view" in `DocumentArea`.
 */
export type DocumentKind = "docs" | "sheets" | "slides" | "pdf" | "markdown" | "threed";

export interface DocTabInfo {
  /** "home", or "t" and a number. */
  id: string;
  /**
   * "home" is no `DocumentKind`, so narrow this before passing it to a channel that takes one.
   */
  kind: "home" | DocumentKind;
  title: string;
  filePath?: string;
  active: boolean;
  closable: boolean;
  dead?: "crash" | "hang";
  /** While it is active the chat's questions go to its own agent. */
  hasAgent?: true;
}

/** The page's place for documents, in its own CSS pixels. */
export interface HostRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface RecentFile {
  path: string;
  kind: DocumentKind;
  at: number;
  name: string;
}

export interface LibraryEntry {
  path: string;
  name: string;
  kind: DocumentKind;
  size: number;
  at: number;
  /** Below the scanned folder; "" at its top. */
  folder: string;
}

export interface TemplateEntry {
  path: string;
  name: string;
  kind: DocumentKind;
  builtin: boolean;
}

export interface AttachmentMeta {
  path: string;
  name: string;
  ext: string;
  sizeBytes: number;
}
/**
 * One call can fill both lists, so look at `rejected` even when something was accepted.
 */
export interface AttachmentPick {
  accepted: AttachmentMeta[];
  rejected: string[];
}
export type AttachmentTextSlice =
  | { ok: true; name: string; totalChars: number; offset: number; text: string }
  | { ok: false; error: string };

/** The attachment channels go by three names: the main page's and the docs page's, and those of sheets and slides. */
export type AttachmentPrefix = "files:" | "sheets:files-" | "slides:files-";

interface AttachmentChannels {
  /**
   * Only this one can answer null; `add` gives a pick even for an empty list of paths.
   */
  pick: () => AttachmentPick | null;
  add: (paths: string[]) => AttachmentPick;
  "add-pasted-image": (bytes: Uint8Array, ext: string) => AttachmentPick;
  read: (path: string, offset: number, length: number) => AttachmentTextSlice;
  "read-image": (
    path: string,
  ) => { ok: true; base64: string; mime: string } | { ok: false; error: string };
}

type AttachmentRequests = {
  /**
   * Joins each prefix to each name: "sheets:files-" and "read-image" give
   * "sheets:files-read-image". A member added to `AttachmentChannels` therefore becomes three
   * channels, each needing a handler.
   */
  [Name in keyof AttachmentChannels as `${AttachmentPrefix}${Name}`]: AttachmentChannels[Name];
};

declare module "../define.ts" {
  // An interface can extend the mapped type because its keys are all known literals.
  interface Requests extends AttachmentRequests {
    "doctabs:list": () => DocTabInfo[];
    "doctabs:open": (kind?: DocumentKind, path?: string) => string | null;
    "doctabs:pick": (kind?: DocumentKind) => string[];
    "doctabs:activate": (id: string) => void;
    "doctabs:close": (id: string) => boolean;
    "doctabs:reload": (id: string) => boolean;
    "doctabs:moi": (kind: DocumentKind, name?: string) => string | null;
    "doctabs:ask": (
      requestId: string,
      text: string,
      conversationId: string,
      attachments: AttachmentMeta[],
      history: { role: "user" | "assistant"; content: string }[],
    ) => { kind: DocumentKind; accepted: true } | null;
    "doctabs:cancel": (requestId: string) => boolean;
    "doctabs:navigate": (target: number | string) => boolean;
    "recent:list": () => RecentFile[];
    "sheets:sidecar-missing": () => boolean;
    "library:personal": () => LibraryEntry[];
    "templates:list": (kind: DocumentKind) => TemplateEntry[];
    "templates:new": (kind: DocumentKind, templatePath: string) => string | null;
    "templates:folder": (kind: DocumentKind) => string;
  }
  interface Sends {
    "doctabs:an-tai-lieu": (hide: boolean, reason?: string) => void;
    "doctabs:host": (rect: HostRect | null, viewportWidth: number) => void;
  }
  // Carries the same shape that "doctabs:list" answers, so one function can take both.
  interface Events {
    "doctabs:changed": (tabs: DocTabInfo[]) => void;
  }
}
