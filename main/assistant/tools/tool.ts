import type { DocumentKind, LibraryEntry } from "../../../bridge/records/documents.ts";
import type { NotesCall, ServiceReply } from "../../../bridge/records/work.ts";
import type { AssistantDriveBridge } from "../../work/drive/index.ts";

/** A document that a tool has opened: its agent answers the rest of the turn. */
export interface OpenedDocument {
  readonly kind: DocumentKind;
  /** "" for a document without a file. */
  readonly duongDan: string;
  readonly tabId: string;
}

/** What a tool found out: a line for the user, and a JSON text for the model. */
export interface ToolOutcome {
  readonly summary: string;
  readonly content: string;
  readonly chuyenSangTaiLieu?: OpenedDocument;
}
export interface ToolResult extends ToolOutcome {
  /** The tool's label. */
  readonly display: string;
}

/** One tool: how the model is told of it, what the user sees while it runs, and what it does. */
export interface AssistantTool {
  readonly name: string;
  readonly label: string;
  readonly description: string;
  readonly properties: Readonly<Record<string, ToolParameter>>;
  readonly required?: readonly string[];
  /** A failure that it throws becomes a result, too. */
  run(args: ToolArgs, environment: ToolEnvironment): Promise<ToolOutcome>;
}
export interface ToolParameter {
  readonly type: "string" | "number" | "boolean";
  readonly enum?: readonly string[];
  readonly description: string;
}
/** As the model wrote them: any field may be missing or of another type. */
export type ToolArgs = Readonly<Record<string, unknown>>;

/** The services that tools read. Each says for itself when it cannot be reached. */
export interface ToolEnvironment {
  rilla(call: NotesCall): Promise<ServiceReply>;
  thuVien(): Promise<LibraryEntry[]>;
  readonly drive: AssistantDriveBridge;
  timWeb(query: string): Promise<WebSearchResult>;
  taoTepOffice(file: {
    loai: string;
    ten?: string;
  }): Promise<({ ok: true } & OpenedDocument) | { ok: false; loi: string }>;
  timKienThuc(question: { query: string; k?: number }): Promise<KnowledgeResult>;
  /** The system's clock when absent. */
  bayGio?(): Date | number;
}

export interface WebSearchResult {
  readonly results: readonly { title: string; url: string; snippet: string }[];
  readonly answer?: string;
  readonly error?: string;
}
export interface KnowledgeResult {
  readonly facts: readonly unknown[];
  /** The facts are not there yet; `ly_do` says why when something went wrong. */
  readonly chua_tong_hop: boolean;
  readonly ly_do?: string;
}

/** The most entries of one list that the model is given. */
export const LIST_CAP = 40;

/** The longest that an answer waits for a search. */
export const SEARCH_LIMIT_MS = 30_000;

const clipLength = 400;

/** The beginning of a text. */
export function clipText(value: unknown): string {
  const text = textOf(value);
  return text.length > clipLength ? `${text.slice(0, clipLength)}…` : text;
}

/** A value as trimmed text; "" for none. */
export function textOf(value: unknown): string {
  return String(value ?? "").trim();
}

/** A value when it is text, trimmed; "" for any other. */
export function givenText(value: unknown): string {
  return typeof value === "string" ? value.trim() : "";
}

/** The model's text for a tool that could not read: it must pass the reason on, and claim nothing. */
function toolFailure(reason: string): string {
  return JSON.stringify({
    doc_duoc: false,
    ly_do: reason,
    nhac: 'KHÔNG được diễn giải thành "không có dữ liệu". Nói đúng lý do này cho người dùng.',
  });
}

export function failed(summary: string, reason = summary): ToolOutcome {
  return { summary, content: toolFailure(reason) };
}
export function read(summary: string, fields: Record<string, unknown>): ToolOutcome {
  return { summary, content: JSON.stringify({ doc_duoc: true, ...fields }) };
}
