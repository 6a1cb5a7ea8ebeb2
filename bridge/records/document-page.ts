/** What the channels of each document module begin with. */
export type DocumentArea = "docs" | "workbook" | "slides" | "pdf" | "markdown" | "3d-view";

/** The place that a page chose for a save. */
export type SaveTarget =
  | { loai: "may"; may: "documents" | "desktop" | "downloads" }
  | { loai: "drive"; thuMucId: string | null; dacBiet?: "tai-lieu" };

/** The folders of a Drive that a document can be saved to. */
export type SaveFolderListing =
  | {
      ok: true;
      hang: { id: string; ten: string; loai: string }[];
      duong: { id: string; ten: string }[];
    }
  | { ok: false; error: string };

/** Where a saved document is: on this computer alone, on Drive, on its way there, or waiting for another try. */
/** `replaced`: Drive has another version than the one that is open. `reading`: no change will come into the file. */
export type Whereabouts =
  | "computer"
  | "drive"
  | "sending"
  | "unsent"
  | "replaced"
  | "reading"
  /** Drive could not be asked for a newer version than the one of this time, in milliseconds. */
  | { readonly from: number };

type InEveryArea<Name extends string, Channel> = Record<`${DocumentArea}:${Name}`, Channel>;
type Browse = (folder?: { tab?: string; thuMucId?: string | null }) => SaveFolderListing;

declare module "../define.ts" {
  interface Requests
    extends InEveryArea<"noi-luu-trang-thai", () => { driveSan: boolean }>,
      InEveryArea<"duyet-noi-luu", Browse> {
    /** Of the file in the asking page's tab. */
    "document:whereabouts": () => Whereabouts;
  }
  interface Sends
    extends InEveryArea<"close-save-result", (saved: boolean) => void>,
      // The host knows of all that was typed before it asked; the first time, that it can ask.
      InEveryArea<"settled", () => void>,
      // The user has confirmed a command of the page, with its form where it has one.
      InEveryArea<"confirmed", () => void>,
      // A further save stands behind the one under way.
      InEveryArea<"save-waiting", () => void> {}
  interface Events
    extends InEveryArea<"close-save-request", () => void>,
      InEveryArea<"settle-request", () => void>,
      // Ctrl+S was pressed elsewhere in the window.
      InEveryArea<"save-now", () => void> {
    "document:whereabouts-changed": () => void;
  }
}
