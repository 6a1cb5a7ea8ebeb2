/*
 * Answers one question by alternating between requests to the model and runs of the tools that its
 * replies ask for. The planner fixes the tools on offer beforehand, and the ModelTalk carries the
 * growing list of messages, so the loop only decides whether to go on. Small talk can end the turn
 * without any request, and an opened document ends it with an empty answer, because that
 * document's agent writes the rest. An empty answer with ok also stands for a stopped turn, so a
 * caller has to look at the signal itself.
 */
import type { OpenedDocument } from "../tools/tool.ts";
import type { TurnAttachments } from "./attachments.ts";
import { cannedReply } from "./canned-replies.ts";
import { type DirectFailure, modelError } from "./completions.ts";
import { type ModelAccess, ModelTalk } from "./model-talk.ts";
import { planTools } from "./planner.ts";
import { buildSystemPrompt } from "./system-prompt.ts";
import { collectToolCalls, extractDsmlToolCalls } from "./tool-calls.ts";
import { buildUserContent, type MessageContent, textOfContent } from "./user-content.ts";

/** Passes in which the model may call tools; in the one after them it has to answer. */
const MAX_TOOL_PASSES = 3;
const FINAL_ANSWER_NUDGE =
  "Kết quả công cụ đã có trong các tin nhắn tool phía trên. Hãy trả lời người dùng bằng văn xuôi tiếng Việt. Không gọi thêm công cụ. Không dùng markup DSML, invoke, hay tool_call.";

export interface DirectChatInput extends ModelAccess {
  readonly cauHoi: string;
  /** The history, oldest first. */
  readonly truoc: readonly {
    readonly role: "user" | "assistant";
    readonly content: MessageContent;
  }[];
  readonly dinhKem: TurnAttachments;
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
  if (signal.aborted) return { ok: true, traLoi: "", soLuotCongCu: 0 };
  // A short "ok" sent along with a file may be about that file, so files rule out the canned
  // replies.
  const hasFiles = dinhKem.tepVanBan.length > 0 || dinhKem.anhDinhKem.length > 0;
  const courtesy = hasFiles ? undefined : cannedReply(alias, cauHoi);
  if (courtesy) {
    phat("delta", { text: courtesy });
    return { ok: true, traLoi: courtesy, soLuotCongCu: 0 };
  }

  // Older messages go on as plain text, since the planner matches its patterns against strings.
  const truoc = input.truoc.map(({ role, content }) => ({ role, content: textOfContent(content) }));
  const plan = planTools(cauHoi, truoc);
  const talk = new ModelTalk(input, plan.congCu, [
    { role: "system", content: buildSystemPrompt(new Date(moiTruong.bayGio?.() ?? Date.now())) },
    ...truoc,
    { role: "user", content: buildUserContent(cauHoi, dinhKem) },
  ]);
  const compose = () => phat("status", { text: "Đang soạn câu trả lời…" });
  const answered = (traLoi: string, opened?: OpenedDocument): DirectChatResult => ({
    ok: true,
    traLoi,
    soLuotCongCu: talk.toolsRun,
    ...(opened ? { chuyenSangTaiLieu: opened } : {}),
  });

  compose();
  let pass = 0;
  if (plan.cheDo === "web-truc-tiep") {
    const thamSo = JSON.stringify({ query: plan.query });
    // Plays the part of a tool call by the model: the search runs before the first request, which
    // then already carries the result. The pass jumps to the last one, so a single request without
    // tools follows.
    await talk.use([{ id: "tc_web_0", ten: "web_search", thamSo }]);
    if (signal.aborted) return answered("");
    compose();
    pass = MAX_TOOL_PASSES;
  }

  let answer = "";
  for (; pass <= MAX_TOOL_PASSES; pass++) {
    // Passes 0, 1 and 2 may use tools and pass 3 may not, which makes at most four requests in
    // this loop.
    const toolsAllowed = pass < MAX_TOOL_PASSES;
    const round = await talk.ask(toolsAllowed);
    if (!round.ok) return round;
    const structured = collectToolCalls(round.dangGom, pass);
    // Calls written as markup in the text count only when the reply has no structured ones.
    const calls = structured.length ? structured : extractDsmlToolCalls(round.chuVong, pass);
    // In the last pass, text next to structured calls is taken as the answer and the calls are
    // dropped. Markup calls are not let through this way, because there the text itself holds the
    // markup.
    const speaksAnyway = !toolsAllowed && structured.length > 0 && round.chuVong.trim() !== "";
    if (!calls.length || speaksAnyway) {
      answer = round.chuVong;
      break;
    }
    if (!toolsAllowed) return failures.toolLimit;
    const opened = await talk.use(calls, round);
    if (opened || signal.aborted) return answered("", opened);
    compose();
  }

  if (answer.trim() || signal.aborted) return answered(answer);
  // Silence without tools is a failure at once. After tools, one more request with an explicit
  // instruction gives the model a last chance to answer in prose.
  if (!talk.toolsRun) return failures.empty;
  talk.tell({ role: "user", content: FINAL_ANSWER_NUDGE });
  compose();
  const last = await talk.ask(false);
  if (!last.ok) return last;
  const text = last.chuVong.trim();
  if (!text || extractDsmlToolCalls(text, MAX_TOOL_PASSES).length) return failures.emptyAfterTools;
  return answered(text);
}

const failures = {
  empty: modelError("Pirro không trả lời gì. Vui lòng hỏi lại."),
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
