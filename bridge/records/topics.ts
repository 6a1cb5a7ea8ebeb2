/**
 * Describes messages and the topics that they point to through a shared `chuDeId`, and merges into
 * the bridge's `Requests` four channels that read them, of which `chu-de:dang-mo` can yield null
 * instead of a topic.
 */
export interface TopicMessage {
  id: string;
  threadId: string;
  vai: "user" | "assistant";
  noiDung: string;
  taiLuc: number;
  chuDeId: string;
  moChuDe: 0 | 1;
  traLoiId?: string;
  /** A JSON text. */
  meta?: string;
  dongBo?: 0 | 1;
}

export interface TopicRecord {
  chuDeId: string;
  ten: string;
  trangThai: "dang_mo" | "da_dong" | "da_gop";
  giaiQuyet: 0 | 1;
  trongTam?: number[];
  moLuc: number;
  dongLuc?: number;
  phien: number;
}

declare module "../define.ts" {
  interface Requests {
    "chu-de:danh-sach": (limit?: number) => TopicRecord[];
    "chu-de:tin-chu-de": (topicId: string) => TopicMessage[];
    "chu-de:dang-mo": () => TopicRecord | null;
    "chu-de:tin-cu": (beforeMs: number, n?: number) => TopicMessage[];
  }
}
