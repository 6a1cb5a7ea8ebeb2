import type {
  ChatAttachment,
  ChatCitation,
  ChatMessage,
  Conversation,
  ModelAlias,
  PublicSession,
} from "../../bridge/records/index.ts";

export type RillaTab =
  "tong-quan" | "ghi-chu" | "viec" | "tin-nhan" | "dien-dan" | "diem-danh" | "nhom" | "cai-dat";
export type LearnTab = "lop" | "bai-tap" | "cham-bai" | "ket-qua";

/** What the window shows. */
export type Route =
  | { name: "chat"; id?: string }
  | { name: "telvo" }
  | { name: "zunda" }
  | { name: "rilla"; tab: RillaTab }
  | { name: "learn"; tab: LearnTab }
  | { name: "drive"; tab: "kho" }
  | { name: "library"; scope: "personal" | "org"; entity?: string };

/** A thread that its turn still writes to while another one is open. */
export interface ParkedThread {
  id: string;
  messages: ChatMessage[];
  status?: string;
}

/** A file that the user has given to her Drive. */
export interface Upload {
  id: string;
  ten: string;
  soByte: number;
  state: "cho" | "xong" | "khong-tao-duoc" | "het-dung-luong" | "khong-ghi-duoc";
}

/** All that the page's components share. */
export interface AppState {
  /** As the main process last reported it. */
  auth: PublicSession | null;
  /** Whose thread and draft these are: the last one who signed in. */
  account?: string;
  /** Until then the page draws nothing. */
  ready: boolean;
  route: Route;
  /** Most recently active first. */
  conversations: Conversation[];
  /** The open thread, oldest first. */
  messages: ChatMessage[];
  /** The kept thread of each conversation. */
  messagesByConv: Record<string, ChatMessage[]>;
  activeId?: string;
  parked?: ParkedThread;
  /** A turn of the assistant is under way. */
  streaming: boolean;
  /** How the open thread's turn is getting on, or why it failed. */
  status?: string;
  requestId?: string;
  /** No older messages are left to fetch. */
  hetLichSu?: boolean;
  model: ModelAlias;
  /** Those of the message being written. */
  attachments: ChatAttachment[];
  /** What that message had no room for, by name. */
  leftOut: string[];
  /** The open thread's citations, for the sources panel. */
  sources: ChatCitation[];
  sourcesOpen: boolean;
  appsVisible: Record<string, boolean>;
  manageApps: boolean;
  telvoMissing: boolean;
  settingsOpen: boolean;
  windowAppId?: string;
  draft: string;
  /** The last batch, and what is still on its way of those before. They go up one after the other. */
  uploads: Upload[];
  online: boolean;
  /** The conversations could not be written, and are only in this window. */
  unsaved: boolean;
  /** The window is on its way back from a pane to the chat. */
  veTrangChu: boolean;
}

/** The apps that the tray can show, in its order. */
export const trayAppIds = ["drive", "telvo", "zunda", "rilla", "learn", "parlo"];

export const initialAppState: AppState = {
  auth: null,
  ready: false,
  route: { name: "chat" },
  conversations: [],
  messages: [],
  messagesByConv: {},
  streaming: false,
  model: "pirro",
  attachments: [],
  leftOut: [],
  sources: [],
  sourcesOpen: false,
  appsVisible: Object.fromEntries(trayAppIds.map(id => [id, true])),
  manageApps: false,
  telvoMissing: false,
  settingsOpen: false,
  draft: "",
  uploads: [],
  online: globalThis.navigator?.onLine ?? true,
  unsaved: false,
  veTrangChu: false,
};
