export type ModelAlias = "pirro" | "pirro-pro";

export interface ChatAttachment {
  type: "drive_entity" | "local_upload_entity";
  /** The path of a local file, else the Drive entity. */
  id: string;
  title?: string;
  path?: string;
  ext?: string;
  sizeBytes?: number;
}

export type TopicReason = "tra_loi" | "luat" | "thoi_gian" | "noi_dung";

/** One turn as it goes to the gateway. The page fills the first six fields, the main process the rest. */
export interface ChatRequest {
  conversation_id?: string;
  message: string;
  attachments: ChatAttachment[];
  model_alias: ModelAlias;
  scope: { org: boolean; personal: boolean; company: boolean };
  tra_loi_id?: string;
  client?: string;
  chu_de_id?: string;
  mo_chu_de?: boolean;
  cat_boi?: TopicReason;
  ngu_canh?: { role: "user" | "assistant"; content: string }[];
}

export interface ChatCitation {
  n: number;
  entity: string;
  title: string;
  scope: string;
  page?: number | null;
  snippet?: string;
  url?: string | null;
}
export interface ChatTable {
  title: string;
  columns: string[];
  rows: string[][];
  source_n?: number;
}
export interface ChatChart {
  type: string;
  title: string;
  labels: string[];
  datasets: { label: string; data: number[] }[];
  source_n?: number;
}
export interface TopicCommandResult {
  ok: boolean;
  nhat_ky: string;
}
export interface TopicEventData {
  chu_de_id: string;
  mo_chu_de: boolean;
  /** A `TopicReason`, "model_chinh", or what else the gateway calls it. */
  cat_boi?: string | null;
  tai_luc: number;
  tin_user_id: string;
  ten_chu_de?: string;
}

/** The data of each kind of event. */
export interface ChatEventData {
  status: { text: string };
  delta: { text: string };
  tool_call: {
    id: string;
    tool: string;
    display: string;
    requires_confirm?: boolean;
    args?: Record<string, unknown>;
  };
  tool_result: { id: string; summary: string };
  citation: ChatCitation;
  table: ChatTable;
  chart: ChatChart;
  handoff: { id: string; target: string; kind: string; title: string };
  usage: { prompt_tokens: number; completion_tokens: number; model: string };
  done: {
    message_id: string;
    conversation_id: string;
    title: string;
    run_id?: string;
    chu_de_id?: string;
    mo_chu_de?: boolean;
    cat_boi?: string;
  };
  chu_de_moi: { chu_de_id: string; tin_goc_id?: string };
  chu_de_lenh: TopicCommandResult;
  chu_de: TopicEventData;
  error: { code: string; message_vi: string };
}
export type ChatEventKind = keyof ChatEventData;
export type ChatStreamEvent = {
  [K in ChatEventKind]: { event: K; data: ChatEventData[K] };
}[ChatEventKind];

/** As it crosses the bridge: the gateway may send kinds and data that the page then drops. */
export interface ChatEvent {
  requestId: string;
  event: string;
  data: unknown;
}

/** A question to the assistant of the active document. */
export interface DocAgentAsk {
  requestId: string;
  text: string;
  conversationId: string;
  attachments: { path: string; name: string; ext: string; sizeBytes: number }[];
  history: { role: "user" | "assistant"; content: string }[];
}

/** What the user says about an answer; its fields are those the gateway takes. */
export type FeedbackReport = Record<string, unknown>;

/** How a turn ended in the main process. `broken`: the stream stopped before its end. */
export interface ChatTurnEnd {
  broken: boolean;
}

declare module "../define.ts" {
  interface Requests {
    "pirro:chat": (turn: { requestId: string; body: ChatRequest }) => ChatTurnEnd;
    "pirro:cancel": (requestId: string) => void;
    "pirro:get": (path: string) => unknown;
    "pirro:feedback": (
      report: FeedbackReport,
    ) => { ok: true; id?: string } | { ok: false; error: string };
    "pirro:delete-conversation": (id: string) => { ok: true } | { ok: false; error: string };
  }
  interface Events {
    "pirro:event": (event: ChatEvent) => void;
  }
}
