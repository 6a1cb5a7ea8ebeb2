import { join } from "node:path";
import type { NotesStatus } from "../../../bridge/records/work.ts";
import { platform } from "../../../platform/current.ts";
import { SecretRecord } from "../../common/secret-file.ts";

export interface NotesConnection {
  siteUrl: string;
  /** Tells the sites of one server apart; it need not be the address's host. */
  siteName: string;
  user: string;
  apiKey: string;
  apiSecret: string;
  nguon: "mat-khau" | "phien-korvo";
}

export const storedConnection = new SecretRecord<NotesConnection>(
  () => join(platform.app.folder("userData"), "rilla-auth.bin"),
  value => {
    const connection = value as NotesConnection | null;
    return typeof connection?.apiSecret === "string" ? connection : null;
  },
);

/** What a page may know of the connection. */
export function notesStatus(): NotesStatus {
  const connection = storedConnection.read();
  if (!connection) return { connected: false };
  const { siteUrl, siteName, user, nguon } = connection;
  return { connected: true, siteUrl, siteName, user, nguon };
}

/** Forgets the sign-in at the notes site. */
export function deleteNotesConnection(): void {
  storedConnection.remove();
}
