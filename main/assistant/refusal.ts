/** What the user reads when Pirro does not answer: what happened, and what can be done. The rest goes to the log. */
import { failureText } from "../common/http.ts";

const refusals: readonly (readonly [status: RegExp, words: string])[] = [
  [
    /^40[13]$/,
    "Pirro không nhận phiên đăng nhập này nữa. Hãy đăng xuất, đăng nhập lại rồi thử lần nữa.",
  ],
  [/^402$/, "Tài khoản này đã hết lượt dùng Pirro. Hãy hỏi người quản lý tài khoản của trường."],
  [/^413$/, "Nội dung gửi đi quá lớn. Hãy rút gọn câu hỏi hoặc bớt tệp đính kèm."],
  [/^429$/, "Pirro đang nhận quá nhiều câu hỏi. Hãy chờ một phút rồi thử lại."],
  [/^5/, "Máy chủ của Pirro đang gặp sự cố. Hãy thử lại sau ít phút."],
  [/^/, "Pirro không nhận yêu cầu này. Hãy thử lại; nếu vẫn vậy, hãy báo người quản trị."],
];

/** For a server that has refused. `own` is what it says to the user itself, if anything. */
export function refusalText(server: string, status: number, own?: unknown): string {
  console.error(`[pirro] ${server} answered ${status}.`);
  if (typeof own === "string" && own) return own;
  return refusals.find(([kind]) => kind.test(String(status)))?.[1] ?? "";
}

/** For servers that gave no answer, or only a part of one. */
export function unreachedText(servers: string, error: unknown): string {
  const reason = failureText(error);
  console.error(`[pirro] ${servers}: ${reason}`);
  return `Chưa hỏi được Pirro: ${reason}. Hãy xem lại mạng rồi thử lần nữa.`;
}
