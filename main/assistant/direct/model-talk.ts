import type { ChatEventData, ModelAlias } from "../../../bridge/records/chat.ts";
import { parseToolArgs, runTool, type ToolDefinition, toolLabel } from "../tools/index.ts";
import type { OpenedDocument, ToolEnvironment } from "../tools/tool.ts";
import {
  type CompletionMessage,
  type CompletionRound,
  completionError,
  type DirectFailure,
  postCompletion,
  readCompletionStream,
} from "./completions.ts";
import type { PendingToolCall } from "./tool-calls.ts";

/** Tells the page of a turn's text, tools and progress. */
export type TurnReporter = <K extends "status" | "delta" | "tool_call" | "tool_result">(
  event: K,
  data: ChatEventData[K],
) => void;

export interface ModelAccess {
  /** The account's key. */
  readonly key: string;
  readonly alias: ModelAlias;
  readonly userAgent: string;
  readonly signal: AbortSignal;
  readonly moiTruong: ToolEnvironment;
  readonly phat: TurnReporter;
}

/** One turn's talk with the model: each request carries all that was said and all that the tools answered. */
export class ModelTalk {
  /** How many tools have run. */
  toolsRun = 0;
  readonly #access: ModelAccess;
  readonly #tools: readonly ToolDefinition[];
  readonly #messages: CompletionMessage[];

  constructor(
    access: ModelAccess,
    tools: readonly ToolDefinition[],
    messages: readonly CompletionMessage[],
  ) {
    this.#access = access;
    this.#tools = tools;
    this.#messages = [...messages];
  }

  tell(message: CompletionMessage): void {
    this.#messages.push(message);
  }

  /** Asks for the next reply. Its text reaches the page as it comes. */
  async ask(toolsAllowed: boolean): Promise<({ ok: true } & CompletionRound) | DirectFailure> {
    const { alias, phat } = this.#access;
    const reply = await postCompletion({
      ...this.#access,
      messages: this.#messages,
      tools: this.#tools,
      toolsAllowed,
    });
    if (!reply.ok || !reply.body) {
      return completionError(reply.status, await reply.text().catch(() => ""));
    }
    return readCompletionStream(reply.body, alias, text => phat("delta", { text }));
  }

  /** Runs the tools of a reply, in order, until the user stops the turn. Gives the document that one opened. */
  async use(
    calls: readonly PendingToolCall[],
    { chuVong = "", suyLuanVong = "" }: Partial<CompletionRound> = {},
  ): Promise<OpenedDocument | undefined> {
    this.tell({
      role: "assistant",
      content: chuVong,
      ...(suyLuanVong ? { reasoning_content: suyLuanVong } : {}),
      tool_calls: calls.map(({ id, ten, thamSo }) => ({
        id,
        type: "function",
        function: { name: ten, arguments: thamSo || "{}" },
      })),
    });
    const { phat, moiTruong, signal } = this.#access;
    let opened: OpenedDocument | undefined;
    for (const { id, ten, thamSo } of calls) {
      if (signal.aborted) break;
      const args = parseToolArgs(thamSo);
      phat("tool_call", {
        id,
        tool: ten,
        display: toolLabel(ten),
        args: Array.isArray(args) ? {} : args,
      });
      const result = await runTool(ten, thamSo, moiTruong);
      phat("tool_result", { id, summary: result.summary });
      this.tell({ role: "tool", tool_call_id: id, content: result.content });
      this.toolsRun++;
      opened = result.chuyenSangTaiLieu ?? opened;
    }
    return opened;
  }
}
