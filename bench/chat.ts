/*
 * Drives the production page in a real browser, with the bridge's answers played by the test, and
 * checks two things. First it streams a long answer at a fixed pace and compares the page's work
 * in an early second with that in a late one, while a loop in the page records the longest frame.
 * Then it loads two kept conversations, of 100 and 10,000 messages, opens them alternately and
 * sends a message in each. The limits are mostly ratios, which depend less on the computer's speed
 * than plain times do.
 */
import type { CDPSession, Page } from "playwright-core";
import type { ChatMessage } from "../bridge/records/index.ts";
import { pageBrowser } from "../renderer/testing/browser.ts";
import { report, reportCalmest } from "./common/measure.ts";

/** How the chat bears a long answer and a long conversation, in the page as it will run. */

const pieceMs = 10;
const wordsAtOnce = 20;

/** About 20,000 words, with a table of 30 rows in every fifth part. */
function longAnswer(): string[] {
  const sentence =
    "Đây là một câu **vừa phải** với *nhiều* từ [1] và [một liên kết](https://a.example). ";
  const table = `| Họ tên | Điểm |\n|---|---|\n${"| Nguyễn Văn An | 9 |\n".repeat(30)}\n`;
  const parts = Array.from(
    { length: 180 },
    (_, n) =>
      `## Phần ${n}\n\n${sentence.repeat(5)}\n\n- mục một\n- mục hai\n\n${n % 5 ? "" : table}`,
  );
  // Cuts the text after every 20 words and keeps the white space with the word before it, so the
  // pieces joined give the same Markdown again. This makes about 1,100 pieces, or 11 seconds of
  // streaming.
  return parts.join("").match(new RegExp(`(?:\\S+\\s*){1,${wordsAtOnce}}`, "g")) ?? [];
}

/** The milliseconds of work that the page has had so far. */
async function workOf(session: CDPSession): Promise<number> {
  const { metrics } = await session.send("Performance.getMetrics");
  // The metric is a running total in seconds. Callers subtract two readings to get the work done
  // between them.
  return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0);
}

async function streamLongAnswer(page: Page) {
  const session = await page.context().newCDPSession(page);
  // The processor's time: while others work, a task takes longer and is still the same.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const pieces = longAnswer();
  // The function runs inside the page and sees nothing of this module, so the values are handed
  // over as an argument.
  await page.evaluate(
    ({ pieces, pieceMs }) => {
      testBridge.answer("pirro:chat", async ({ requestId }) => {
        const start = performance.now();
        for (const [index, text] of pieces.entries()) {
          // Each piece is due at a time counted from the start, not from the piece before. Piece
          // 300 is due at 3,000 ms; if the page is late, pieces follow without a pause until it
          // has caught up.
          const wait = start + index * pieceMs - performance.now();
          if (wait > 0) await new Promise(next => setTimeout(next, wait));
          testBridge.emit("pirro:event", { requestId, event: "delta", data: { text } });
        }
        // The signal that ends the frame loop below.
        document.title = "done";
        return { broken: false };
      });
    },
    { pieces, pieceMs },
  );
  // Not awaited here: the loop has to run while the answer streams, and is awaited only in the
  // result.
  const longestFrame = page.evaluate(async () => {
    let longest = 0;
    let last = await new Promise(requestAnimationFrame);
    while (document.title !== "done") {
      const now = await new Promise(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return Math.round(longest);
  });
  await page.getByRole("textbox").fill("Viết thật dài");
  await page.keyboard.press("Enter");

  const second = async () => {
    const before = await workOf(session);
    await page.waitForTimeout(1000);
    return (await workOf(session)) - before;
  };
  await page.waitForTimeout(1000);
  const early = await second();
  // With about 1,100 pieces this waits some 6 seconds after the first 2, so the late second is
  // measured at about 8 to 9 of 11, while pieces still arrive.
  await page.waitForTimeout(pieces.length * pieceMs - 5000);
  const late = await second();
  return { longestFrame: await longestFrame, growth: late / early };
}

const thread = (length: number): ChatMessage[] =>
  Array.from({ length }, (_, index) => ({
    id: `m${index}`,
    role: index % 2 ? "assistant" : "user",
    content: "Một câu về **kế hoạch** năm học. ".repeat(index % 2 ? 20 : 1),
    citations: [],
    tables: [],
    charts: [],
    tai_luc: 1e12 + index * 6e5,
  }));

/** Milliseconds until the kept conversation is drawn, and until a message sent in it is. */
async function openAndSend(page: Page, length: number): Promise<[open: number, send: number]> {
  return page.evaluate(async id => {
    const drawn = async (change: () => void) => {
      const start = performance.now();
      change();
      await new Promise(requestAnimationFrame);
      // A frame callback runs before the frame is painted. The timeout after it lets the painting
      // happen first, so that it counts too.
      await new Promise(next => setTimeout(next));
      return performance.now() - start;
    };
    // Lets work that a step leaves behind finish before the next step is timed.
    const rest = () => new Promise(next => setTimeout(next, 400));
    const open = await drawn(() => testBridge.emit("deeplink", { kind: "conversation", id }));
    await rest();
    const field = document.querySelector("textarea") as HTMLTextAreaElement;
    field.focus();
    // Inserts the text as typing does, with an input event; setting `value` from a script fires
    // none.
    document.execCommand("insertText", false, "Xin chào");
    testBridge.answer("pirro:chat", async ({ requestId }) => {
      const data = { message_id: requestId, conversation_id: id, title: id };
      testBridge.emit("pirro:event", { requestId, event: "done", data });
      return { broken: false };
    });
    // `requestSubmit` fires the form's submit event, which `submit` would not.
    const send = await drawn(() => field.form?.requestSubmit());
    await rest();
    return [open, send];
  }, `c${length}`);
}

const browser = await pageBrowser("production");
await reportCalmest(async () => {
  const { longestFrame, growth } = await streamLongAnswer(await browser.open());
  return [
    ["20,000 words at 100 pieces a second, longest frame", longestFrame, 50, " ms"],
    ["a second of work at the end of that answer, against its beginning", growth, 1.5, "×"],
  ];
});

const page = await browser.open();
/**
 * The keys have to match the `c${length}` that `openAndSend` builds.
 */
const messagesByConv = { c100: thread(100), c10000: thread(10_000) };
const conversations = Object.keys(messagesByConv).map(id => ({
  id,
  title: id,
  pinned: false,
  last_message_at: 1,
}));
// Init scripts run before the page's own, but only from the next load on: hence the reload below,
// after which the page finds these conversations in its cache.
await page.addInitScript(
  cache => {
    globalThis.prepare = bridge =>
      bridge.answer("cache:read", () => new TextEncoder().encode(JSON.stringify(cache)));
  },
  { conversations, messagesByConv, appsVisible: {}, model: "pirro" },
);
await page.reload();
await page.waitForTimeout(1000);
const best = { open: [0, 0], send: [0, 0] };
for (let run = 0; run < 12; run++) {
  for (const [index, length] of [100, 10_000].entries()) {
    const [open, send] = await openAndSend(page, length);
    // The first run also loads what the page needs for its first answer.
    const least = (list: number[], value: number) => {
      // Runs 0 and 1 overwrite and later ones take the minimum, so run 0 is dropped and the best
      // of the other 11 remains.
      list[index] = run < 2 ? value : Math.min(list[index] ?? value, value);
    };
    least(best.open, open);
    least(best.send, send);
  }
}
await browser.close();
const ratio = ([few = 1, many = 1]: number[]) => many / few;
report("opening 10,000 messages, against 100", ratio(best.open), 1.5, "×");
report("sending among 10,000 messages, against 100", ratio(best.send), 1.5, "×");
