import type { ChatEventData, ModelAlias } from "../../../bridge/records/chat.ts";
import { parseToolArgs, runTool, toolLabel } from "../tools/index.ts";
import type { OpenedDocument, ToolEnvironment, ToolResult } from "../tools/tool.ts";
import type { TurnAttachments } from "./attachments.ts";
import { cannedReply } from "./canned-replies.ts";
import {
  type CompletionMessage,
  type CompletionRound,
  completionError,
  type DirectFailure,
  postCompletion,
  readCompletionStream,
} from "./completions.ts";
import { planTools } from "./planner.ts";
import { buildSystemPrompt } from "./system-prompt.ts";
import { collectToolCalls, extractDsmlToolCalls, type PendingToolCall } from "./tool-calls.ts";
import { buildUserContent, type MessageContent, textOfContent } from "./user-content.ts";

/** Passes in which the model may call tools; in the one after them it has to answer. */
const MAX_TOOL_PASSES = 3;
const FINAL_ANSWER_NUDGE =
  "Kết quả công cụ đã có trong các tin nhắn tool phía trên. Hãy trả lời người dùng bằng văn xuôi tiếng Việt. Không gọi thêm công cụ. Không dùng markup DSML, invoke, hay tool_call.";

export interface DirectChatInput {
  readonly key: string;
  readonly alias: ModelAlias;
  readonly cauHoi: string;
  /** The history, oldest first. */
  readonly truoc: readonly {
    readonly role: "user" | "assistant";
    readonly content: MessageContent;
  }[];
  readonly dinhKem: TurnAttachments;
  readonly moiTruong: ToolEnvironment;
  readonly phat: <K extends "status" | "delta" | "tool_call" | "tool_result">(
    event: K,
    data: ChatEventData[K],
  ) => void;
  readonly signal: AbortSignal;
  readonly userAgent: string;
}

export type DirectChatResult =
  | {
      readonly ok: true;
      readonly traLoi: string;
      /** How many tools ran. */
      readonly soLuotCongCu: number;
      /** A tool has opened this document, whose agent answers the rest. */
      readonly chuyenSangTaiLieu?: OpenedDocument;
    }
  | DirectFailure;

/**
 * Answers a question with the model and the assistant's own tools. Text and tool steps reach the page as they
 * come. Rejects when the endpoint cannot be reached, its stream breaks or the turn is stopped meanwhile.
 */
export async function runDirectChat(input: DirectChatInput): Promise<DirectChatResult> {
  const { alias, cauHoi, dinhKem, moiTruong, phat, signal } = input;
  const truoc = input.truoc.map(({ role, content }) => ({ role, content: textOfContent(content) }));
  let toolsRun = 0;
  const answered = (traLoi: string, opened?: OpenedDocument): DirectChatResult => ({
    ok: true,
    traLoi,
    soLuotCongCu: toolsRun,
    ...(opened ? { chuyenSangTaiLieu: opened } : {}),
  });
  if (signal.aborted) return answered("");

  if (!dinhKem.tepVanBan.length && !dinhKem.anhDinhKem.length) {
    const reply = cannedReply(alias, cauHoi);
    if (reply) {
      phat("delta", { text: reply });
      return answered(reply);
    }
  }

  const messages: CompletionMessage[] = [
    { role: "system", content: buildSystemPrompt(new Date(moiTruong.bayGio?.() ?? Date.now())) },
    ...truoc,
    { role: "user", content: buildUserContent(cauHoi, dinhKem) },
  ];
  const compose = () => phat("status", { text: "Đang soạn câu trả lời…" });
  compose();
  const plan = planTools(cauHoi, truoc);

  async function ask(
    toolsAllowed: boolean,
  ): Promise<({ ok: true } & CompletionRound) | DirectFailure> {
    const reply = await postCompletion({ ...input, messages, tools: plan.congCu, toolsAllowed });
    if (!reply.ok || !reply.body) {
      return completionError(reply.status, await reply.text().catch(() => ""));
    }
    const round = await readCompletionStream(reply.body, alias, text => phat("delta", { text }));
    return { ok: true, ...round };
  }

  async function use({ id, ten, thamSo }: PendingToolCall): Promise<ToolResult> {
    const args = parseToolArgs(thamSo);
    phat("tool_call", {
      id,
      tool: ten,
      display: toolLabel(ten),
      args: Array.isArray(args) ? {} : { ...args },
    });
    const result = await runTool(ten, thamSo, moiTruong);
    phat("tool_result", { id, summary: result.summary });
    messages.push({ role: "tool", tool_call_id: id, content: result.content });
    toolsRun++;
    return result;
  }

  let pass = 0;
  if (plan.cheDo === "web-truc-tiep") {
    const search = {
      id: "tc_web_0",
      ten: "web_search",
      thamSo: JSON.stringify({ query: plan.query }),
    };
    messages.push(callingMessage("", "", [search]));
    await use(search);
    if (signal.aborted) return answered("");
    compose();
    pass = MAX_TOOL_PASSES;
  }

  let answer = "";
  for (; pass <= MAX_TOOL_PASSES; pass++) {
    if (signal.aborted) return answered(answer);
    const toolsAllowed = pass < MAX_TOOL_PASSES;
    const round = await ask(toolsAllowed);
    if (!round.ok) return round;
    const structured = collectToolCalls(round.dangGom, pass);
    const calls = structured.length ? structured : extractDsmlToolCalls(round.chuVong, pass);

    const speaks = !calls.length || (!toolsAllowed && structured.length && round.chuVong.trim());
    if (speaks) {
      answer += round.chuVong;
      break;
    }
    if (!toolsAllowed) return failures.toolLimit;

    messages.push(callingMessage(round.chuVong, round.suyLuanVong, calls));
    let opened: OpenedDocument | undefined;
    for (const call of calls) {
      if (signal.aborted) return answered(answer);
      opened = (await use(call)).chuyenSangTaiLieu ?? opened;
    }
    if (opened) return answered(answer, opened);
    compose();
  }

  if (!toolsRun || answer.trim() || signal.aborted) return answered(answer);
  messages.push({ role: "user", content: FINAL_ANSWER_NUDGE });
  compose();
  const last = await ask(false);
  if (!last.ok) return last;
  const text = last.chuVong.trim();
  if (!text || extractDsmlToolCalls(text, MAX_TOOL_PASSES).length) return failures.emptyAfterTools;
  return answered(text);
}

const failures = {
  toolLimit: {
    ok: false,
    code: "model_tool_limit",
    message_vi: "Pirro chưa thể chốt câu trả lời sau khi dùng công cụ. Vui lòng thử lại.",
  },
  emptyAfterTools: {
    ok: false,
    code: "model_empty_after_tools",
    message_vi:
      "Pirro đã tra cứu nhưng chưa soạn được câu trả lời. Thử hỏi lại, hoặc rút gọn câu hỏi.",
  },
} satisfies Record<string, DirectFailure>;

/** The assistant's message that asks for tools; their results follow it. */
function callingMessage(
  content: string,
  reasoning: string,
  calls: readonly PendingToolCall[],
): CompletionMessage {
  return {
    role: "assistant",
    content,
    ...(reasoning ? { reasoning_content: reasoning } : {}),
    tool_calls: calls.map(({ id, ten, thamSo }) => ({
      id,
      type: "function",
      function: { name: ten, arguments: thamSo || "{}" },
    })),
  };
}
