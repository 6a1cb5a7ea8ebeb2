/** Answers without the gateway: the account's own key, the model's endpoint and the assistant's tools. */
import type { ChatRequest } from "../../../bridge/records/chat.ts";
import { platform } from "../../../platform/current.ts";
import { userAgentFor } from "../../common/brand.ts";
import { readAccountApiKey } from "../../shell/account/ai-settings.ts";
import { agentHistory } from "../../shell/document-agent/agent-messages.ts";
import { toolEnvironment } from "../tools/environment.ts";
import type { Turn } from "../turn.ts";
import { readChatAttachments } from "./attachments.ts";
import { completionsHost } from "./completions.ts";
import { agentAttachments, handOver } from "./hand-off.ts";
import { type DirectChatInput, runDirectChat } from "./loop.ts";
import { rememberedQuestion } from "./user-content.ts";

type Spoken = DirectChatInput["truoc"][number];

/** The latest messages by account and conversation, for this run. */
const directChatHistory = new Map<string, Spoken[]>();
/**
 * Counts single messages, so at two a turn twenty of them are ten questions with their answers.
 */
const rememberedMessages = 20;
const titleLength = 48;

/** Runs one turn to its end. What its requests throw, a stop by the user included, goes to the caller. */
export async function chatDirect(turn: Turn, body: ChatRequest): Promise<void> {
  const key = readAccountApiKey();
  if (!key) {
    turn.sendError(
      "thieu_khoa",
      `Chưa có khoá ${completionsHost()} cho tài khoản này. Đăng nhập bằng tài khoản KORVO, hoặc mở Cài đặt rồi bấm "Cấp lại khoá".`,
    );
    return;
  }
  const question = body.message ?? "";
  // A conversation without an id gets one from the clock in base 36. The same id is part of the
  // memory key below and goes back to the page with "done"; a later request that comes without it
  // gets another key and finds no remembered history.
  const conversationId = body.conversation_id || `c_${Date.now().toString(36)}`;
  const { user, siteUrl } = turn.session;
  // Account and site belong to the key, so the same conversation id under another login finds
  // nothing here.
  const memory = `${user} ${siteUrl} ${conversationId}`;
  // History sent with the request wins. An empty list counts as none, and then what this run
  // remembers is used.
  const history = body.ngu_canh?.length ? body.ngu_canh : (directChatHistory.get(memory) ?? []);
  const attachments = await readChatAttachments(body.attachments);

  const result = await runDirectChat({
    key,
    alias: body.model_alias === "pirro-pro" ? "pirro-pro" : "pirro",
    cauHoi: question,
    truoc: history,
    dinhKem: attachments,
    moiTruong: toolEnvironment(turn.askedAt),
    phat: turn.send,
    signal: turn.signal,
    userAgent: userAgentFor(platform.app.version),
  });
  if (!result.ok) return turn.sendError(result.code, result.message_vi);
  // A stopped turn can come back as ok, for example with an empty answer, which must neither be
  // remembered nor announced as done.
  if (turn.signal.aborted) return;

  const remember = (answer: string) => {
    const exchange: Spoken[] = [
      { role: "user", content: rememberedQuestion(question, attachments) },
      { role: "assistant", content: answer },
    ];
    // Puts a new list in place of the old one and drops the oldest messages first: 20 remembered
    // plus this exchange make 22, of which the first two go.
    directChatHistory.set(memory, [...history, ...exchange].slice(-rememberedMessages));
  };

  if (result.chuyenSangTaiLieu) {
    const handed = await handOver(turn, result.chuyenSangTaiLieu, {
      text: question,
      conversationId,
      attachments: agentAttachments(body.attachments),
      history: agentHistory(history),
    });
    if (handed) remember("Đã mở tài liệu và chuyển câu hỏi sang agent của tệp.");
    return;
  }

  remember(result.traLoi);
  const ids = { message_id: `m_${Date.now().toString(36)}`, conversation_id: conversationId };
  // An empty question slices to an empty string and so takes the fallback title.
  turn.send("done", { ...ids, title: question.slice(0, titleLength) || "Cuộc trò chuyện" });
  const stored = turn.topics?.ghiXong(turn.requestId, ids, result.traLoi);
  if (stored) turn.send("chu_de", stored);
}
