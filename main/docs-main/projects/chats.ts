import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import type {
  ChatLogEntry,
  ChatLogMessage,
  ChatPlace,
  ChatToolRecord,
} from "../../../bridge/records/projects.ts";
import { endsTorn, parseJsonLines, toJsonLines } from "../../common/json-lines.ts";
import { nowIso, storedMessage, storedToolText } from "../../common/stored-texts.ts";
import { checkedId } from "./ids.ts";
import { textOrNothing } from "./records.ts";

export interface ChatSummary {
  readonly chatId: string;
  readonly updatedAt: string;
  readonly approxCount: number;
}

/** What is known of a chat that was written to in this run. */
interface OpenChat {
  nextSeq: number;
  /** Waiting for the first reply, or for a write that succeeds. */
  unwritten: ChatLogEntry[];
  mayEndTorn: boolean;
}

const EXTENSION = ".jsonl";
const USUAL_LINE_BYTES = 120;

/** The chats of all projects, each a log that is only added to. Trouble with the disk is logged, never thrown. */
export class ChatLogs {
  readonly #baseDir: string;
  /** By the chat's file. */
  readonly #open = new Map<string, OpenChat>();

  constructor(baseDir: string) {
    this.#baseDir = baseDir;
  }

  /** A chat gets its file with the first reply: a question that failed leaves nothing behind. */
  appendChatMessage(
    place: ChatPlace,
    message: ChatLogMessage & Partial<Pick<ChatLogEntry, "ts" | "fileRef">>,
  ): void {
    const file = this.#fileOf(place);
    warnOfFailure("appendChatMessage", () => {
      const chat = this.#opened(file);
      const { ts = nowIso(), role, text, fileRef, tools, attachments } = message;
      chat.unwritten.push({
        seq: chat.nextSeq++,
        ts,
        role,
        text: storedMessage(text),
        ...(fileRef !== undefined && { fileRef }),
        ...(tools?.length ? { tools: tools.map(storedTool) } : {}),
        ...(attachments !== undefined && { attachments }),
      });
      if (role === "assistant" || existsSync(file)) this.#flush(file);
    });
  }

  /** The last entries, oldest first. */
  loadChat(place: ChatPlace, limit = 200): ChatLogEntry[] {
    const file = this.#fileOf(place);
    const stored = warnOfFailure("loadChat", () => entriesIn(textOrNothing(file))) ?? [];
    const entries = [...stored, ...(this.#open.get(file)?.unwritten ?? [])];
    return entries.slice(Math.max(0, entries.length - limit));
  }

  listChats(projectId: string): ChatSummary[] {
    const folder = this.#folderOf(projectId);
    if (!existsSync(folder)) return [];
    const names = warnOfFailure("listChats", () => readdirSync(folder)) ?? [];
    return names
      .filter(name => name.endsWith(EXTENSION))
      .map(name => {
        const file = warnOfFailure("listChats", () => statSync(join(folder, name)));
        return {
          chatId: name.slice(0, -EXTENSION.length),
          updatedAt: file?.mtime.toISOString() ?? nowIso(),
          approxCount: Math.round((file?.size ?? 0) / USUAL_LINE_BYTES),
        };
      });
  }

  /** Moves a chat. Where there is one already, its entries follow those; the source goes only when all are over. */
  renameOrMergeChat(from: ChatPlace, to: ChatPlace, operation = "rebindChat rename"): void {
    const [source, target] = [this.#fileOf(from), this.#fileOf(to)];
    if (source === target) return;
    warnOfFailure(operation, () => {
      this.#flush(source);
      if (!existsSync(source)) return;
      this.#flush(target);
      if (existsSync(target)) {
        this.#merge(source, target);
      } else {
        mkdirSync(dirname(target), { recursive: true });
        renameSync(source, target);
      }
      this.#open.delete(source);
      this.#open.delete(target);
    });
  }

  #merge(source: string, target: string): void {
    const before = textOrNothing(target) ?? "";
    const first = nextSeqOf(before);
    const entries = entriesIn(textOrNothing(source)).map((entry, i) => ({
      ...entry,
      seq: first + i,
    }));
    // From here on the target's file is ahead of what is known of it, whatever fails.
    this.#open.delete(target);
    appendFileSync(target, (endsTorn(before) ? "\n" : "") + toJsonLines(entries));
    rmSync(source);
  }

  #opened(file: string): OpenChat {
    const known = this.#open.get(file);
    if (known) return known;
    const text = textOrNothing(file) ?? "";
    const chat = { nextSeq: nextSeqOf(text), unwritten: [], mayEndTorn: endsTorn(text) };
    this.#open.set(file, chat);
    return chat;
  }

  #flush(file: string): void {
    const chat = this.#open.get(file);
    if (!chat?.unwritten.length) return;
    const lines = (chat.mayEndTorn ? "\n" : "") + toJsonLines(chat.unwritten);
    mkdirSync(dirname(file), { recursive: true });
    chat.mayEndTorn = true;
    appendFileSync(file, lines);
    chat.mayEndTorn = false;
    chat.unwritten = [];
  }

  #folderOf(projectId: string): string {
    return join(this.#baseDir, checkedId(projectId), "chats");
  }

  #fileOf({ projectId, chatId }: ChatPlace): string {
    return join(this.#folderOf(projectId), checkedId(chatId) + EXTENSION);
  }
}

/** Runs work on the disk whose failure must not stop the chat. */
export function warnOfFailure<T>(operation: string, work: () => T): T | undefined {
  try {
    return work();
  } catch (error) {
    console.warn(`[project-store] ${operation} failed:`, error);
    return undefined;
  }
}

function entriesIn(text = ""): ChatLogEntry[] {
  const whole = parseJsonLines(text).filter(
    ({ seq, role, text }) =>
      typeof seq === "number" && typeof role === "string" && typeof text === "string",
  );
  return (whole as unknown as ChatLogEntry[]).sort((a, b) => a.seq - b.seq);
}

function nextSeqOf(text: string): number {
  return (entriesIn(text).at(-1)?.seq ?? -1) + 1;
}

function storedTool(tool: ChatToolRecord): ChatToolRecord {
  const { input, output } = tool;
  return {
    ...tool,
    ...(typeof input === "string" && { input: storedToolText(input) }),
    ...(typeof output === "string" && { output: storedToolText(output) }),
  };
}
