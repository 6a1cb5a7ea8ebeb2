/** Where a chat is kept. */
export interface ChatPlace {
  projectId: string;
  chatId: string;
}

export interface ChatToolRecord {
  input?: string;
  output?: string;
  [other: string]: unknown;
}

export interface ChatLogMessage {
  role: string;
  text: string;
  tools?: ChatToolRecord[];
  attachments?: unknown;
}

/** One line of a chat's file. Times are ISO texts. */
export interface ChatLogEntry extends ChatLogMessage {
  seq: number;
  ts: string;
  fileRef?: unknown;
}

export interface ProjectIndexEntry {
  id: string;
  name: string;
  createdAt: string;
  updatedAt: string;
}

export interface ProjectSummary extends ProjectIndexEntry {
  fileCount: number;
  lastActiveAt: string;
  isDefault: boolean;
}

export interface TimelineEntry {
  /** Empty for a chat that belongs to no file of the project. */
  filePath: string;
  fileName: string;
  chatId: string;
  ts: string;
  role: string;
  preview: string;
  seq: number;
}

declare module "../define.ts" {
  interface Requests {
    "project:resolveChat": (document: { filePath?: string; tempChatId?: string }) => ChatPlace;
    "project:appendChat": (message: ChatPlace & ChatLogMessage) => void;
    "project:loadChat": (chat: ChatPlace & { limit?: number }) => ChatLogEntry[];
    /** Moves the chat of a document without a file to its file's chat, or to another id. */
    "project:rebindChat": (move: {
      projectId: string;
      tempChatId: string;
      newFilePath?: string;
      newChatId?: string;
    }) => ChatPlace;
    "project:list": () => ProjectSummary[];
    "project:files": (project: { projectId: string }) => string[];
    "project:create": (project: { name: string }) => ProjectSummary;
    "project:rename": (project: { id: string; name: string }) => void;
    "project:delete": (project: { id: string }) => void;
    "project:moveFile": (move: { filePath: string; projectId: string }) => void;
    "project:timeline": (project: { projectId: string; limit?: number }) => TimelineEntry[];
  }
}
