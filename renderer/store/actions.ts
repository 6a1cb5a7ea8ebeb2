import type {
  ChatAttachment,
  ChatMessage,
  Conversation,
  ModelAlias,
  PublicSession,
} from "../../bridge/records/index.ts";
import type { Route, Upload } from "./state.ts";

/** Everything that can happen to the page's state. */
export type AppAction =
  | { type: "ready"; auth: PublicSession }
  | { type: "route"; route: Route }
  /** Begins the way back from a pane to the chat. */
  | { type: "veTrangChu" }
  | {
      type: "conversations";
      list: Conversation[];
      messagesByConv?: Record<string, ChatMessage[]>;
    }
  /** Opens a thread in the chat; without an id a new one. */
  | { type: "open"; id?: string; messages?: ChatMessage[] }
  /** Left out when five are there already. One that is there is ignored. */
  | { type: "attach"; item: ChatAttachment }
  | { type: "detach"; id: string }
  | { type: "model"; model: ModelAlias }
  | { type: "sourcesOpen"; open: boolean }
  | { type: "manageApps"; open: boolean }
  | { type: "telvoMissing"; open: boolean }
  | { type: "settingsOpen"; open: boolean }
  /** Without an id the app window closes. */
  | { type: "windowOpen"; appId?: string }
  | { type: "draft"; text: string }
  /** Merged over what is known, app by app. */
  | { type: "appsVisible"; value: Record<string, boolean> }
  | { type: "toggleApp"; id: string }
  /** Files go to Drive. */
  | { type: "uploads"; batch: Upload[] }
  /** One of them has got there, or has not. */
  | { type: "uploaded"; id: string; state: Upload["state"] }
  | { type: "online"; online: boolean }
  | { type: "unsaved"; value: boolean }
  /** Older messages, oldest first. */
  | { type: "ginLichSu"; messages: ChatMessage[]; conThem: boolean }
  /** The user sends a message. */
  | { type: "user"; content: string; requestId: string; conversationId?: string }
  /** An event of a turn. It goes to the turn's own conversation, else to the open one. */
  | { type: "sse"; event: string; data: unknown; conversationId?: string }
  /** The user ends the turn. */
  | { type: "stop" };
