import type { ChatAttachment, ChatChart, ChatCitation, ChatTable } from "./chat.ts";

export interface Conversation {
  id: string;
  title: string;
  pinned: boolean;
  last_message_at: number;
  /** The only account that it shows to. Earlier versions named none. */
  account?: string;
}

export interface ChatMessage {
  id: string;
  role: "user" | "assistant";
  content: string;
  citations: ChatCitation[];
  tables: ChatTable[];
  charts: ChatChart[];
  attachments?: ChatAttachment[];
  tools?: { id: string; tool: string; display: string; summary?: string }[];
  tai_luc?: number;
  chu_de_id?: string;
  mo_chu_de?: boolean;
  meta?: { dich_vu?: string; ok?: boolean; ten_chu_de?: string; cat_boi?: string };
}

/** "conversations.json": what outlives the main window's page. */
export interface ConversationCache {
  conversations: Conversation[];
  messagesByConv: Record<string, ChatMessage[]>;
  appsVisible: Record<string, boolean>;
  model: string;
}
