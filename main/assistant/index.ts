/** The assistant Pirro: the chat over the gateway, the direct path in its place, and the topics of both. */
import { answer } from "../common/channels.ts";
import { registerChat } from "./chat/index.ts";
import { accountTopics } from "./topics/account-topics.ts";

/** Registers the channels of the chat and its topics, once, during load. */
export function registerAssistant(): void {
  registerChat();
  answer(
    "chu-de:danh-sach",
    async (_, limit) => (await accountTopics())?.danhSachChuDe(limit) ?? [],
  );
  answer("chu-de:tin-chu-de", async (_, topicId) =>
    typeof topicId === "string" && topicId
      ? ((await accountTopics())?.tinChuDe(topicId) ?? [])
      : [],
  );
  answer("chu-de:dang-mo", async () => (await accountTopics())?.chuDeDangMo() ?? null);
  answer("chu-de:tin-cu", async (_, beforeMs, n) =>
    Number.isFinite(beforeMs) && beforeMs > 0
      ? ((await accountTopics())?.tinCu(beforeMs, n) ?? [])
      : [],
  );
}

/**
 * Opens the topics of whoever is signed in, in the background; another account's are opened when it signs in.
 * `shell.topicService` then holds them, for the last push when the application quits.
 */
export function startTopicService(): void {
  void accountTopics();
}
