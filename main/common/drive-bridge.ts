import type { FailedReply } from "./failures.ts";

/** Drive as the document modules use it. Implemented by the work services. */
export interface DriveBridge {
  /** Whether the signed-in account reaches its Drive site. May fail, which counts as no. */
  san(): Promise<{ san: boolean }>;
  duyet(query: { tab: "kho" | "chia-se" | "gan-day"; thuMucId: string | null }): Promise<{
    hang: { id: string; ten: string; loai: string }[];
    duong: { id: string; ten: string }[];
  }>;
  /** Uploads a new file and keeps a local copy, whose path it answers. */
  luuBytes(file: {
    ten: string;
    bytes: Uint8Array;
    chaId: string | null;
    dacBiet?: "tai-lieu";
    /** Aborted when the file is not wanted on Drive any more: what arrives all the same goes to its trash. */
    signal?: AbortSignal;
  }): Promise<{ ok: true; path: string; entity: string; fileModified?: string } | FailedReply>;
  /** From now on saves of this local copy go to Drive as new versions. */
  dangKyMo(path: string, entity: string, fileModified: string | undefined): void;
}

export type { SaveTarget } from "../../bridge/records/document-page.ts";
