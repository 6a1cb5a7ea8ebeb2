/*
 * Drives the real application through questions to the assistant about an open Markdown note. The
 * tests share one application, one note and one queue of scripted replies, and must run in order:
 * the first leaves the note as it began, the second relies on that, and the third looks for the
 * first one's question in what is sent. The third also switches to the scripted provider, which
 * the last one needs.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Frame, Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { type ScriptedReply, scriptedServer } from "../main/assistant/testing.ts";
import { events, whole } from "../main/docs-main/ai/testing.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { showsSaved, showsUnsaved } from "./frame.ts";

declare const tavri: MainBridge;

const folder = mkdtempSync(join(tmpdir(), "tavri-agent-"));
const text = "# Tuần 1\n\nÔn tập.\n\n## Tuần 2\n\nKiểm tra.\n";
/**
 * Each request to the scripted server takes the next entry; with none left it gets 500.
 */
const replies: ScriptedReply[] = [];
const model = await scriptedServer(() => replies.shift() ?? 500);
let app: RunningApplication;
let note: Frame;
let field: Locator;

beforeAll(async () => {
  const path = join(folder, "Kế hoạch.md");
  writeFileSync(path, text);
  app = await startApplication({ folder: join(folder, "profile") });
  await app.signIn();
  note = await app.openDocument("markdown", path);
  field = note.getByLabel("Nội dung Markdown");
  await showsSaved(note);
});
// The application ends before the folder goes, because its profile lies inside.
afterAll(async () => {
  await app.end();
  model.close();
  rmSync(folder, { recursive: true, force: true });
});

const question = () => app.page.getByRole("textbox", { name: "Hỏi Pirro" });
async function ask(words: string): Promise<void> {
  await question().fill(words);
  await question().press("Enter");
}
/**
 * Earlier answers keep their copy buttons, so the count is taken before asking and one more is
 * awaited.
 */
async function answered(words: string): Promise<void> {
  const answers = app.page.getByRole("button", { name: "Chép câu trả lời" });
  const before = await answers.count();
  await ask(words);
  await expect.poll(() => answers.count()).toBe(before + 1);
}

test("a question beside a note reads it and changes it, as one step of undo", async () => {
  await field.press("Control+End");
  await field.pressSequentially("Xong.");
  await answered("Lập mục lục giúp mình");
  const typed = `${text}Xong.`;
  // The list of contents goes in front of the text, including the words typed just before and not
  // yet saved.
  const changed = `**Mục lục**\n\n- Tuần 1\n- Tuần 2\n\n${typed}`;
  expect(await field.inputValue()).toBe(changed);
  await showsUnsaved(note);
  await app.screenshot("agent-answer");

  // The keyboard has stayed in the conversation.
  await app.window.keyboard.type("rồi");
  expect(await question().inputValue()).toBe("rồi");

  // Following the link puts the cursor at the start of the note and the focus in it, so the keys
  // below reach the note and not the conversation.
  await app.page.getByRole("button", { name: "mục lục", exact: true }).click();
  await expect.poll(() => note.evaluate("document.activeElement.selectionStart")).toBe(0);
  // The first undo takes back the whole insertion at once, redo restores it, and two more undos
  // remove the insertion and then the typed words.
  for (const [keys, left] of [
    ["Control+z", typed],
    ["Control+y", changed],
    ["Control+z", typed],
    ["Control+z", text],
  ] as const) {
    await app.window.keyboard.press(keys);
    expect(await field.inputValue()).toBe(left);
  }
});

test("a call that cannot be done whole changes nothing", async () => {
  // "Ôn tập" occurs once and could be replaced, but "Tuần" occurs twice. The first edit must
  // therefore not be kept when the second fails.
  const edits = [
    { find: "Ôn tập", replace: "Luyện tập" },
    { find: "Tuần", replace: "Buổi" },
  ];
  await answered(`edit_note ${JSON.stringify({ edits })} insert_text {"at": "nowhere"}`);
  await app.page.locator("code", { hasText: "More than once in the note" }).waitFor();
  await app.page.locator("code", { hasText: "Invalid option" }).waitFor();
  expect(await field.inputValue()).toBe(text);
});

test("the user's own provider gets the attachment and what was said of the note before", async () => {
  await note.getByRole("button", { name: "Mô hình AI" }).click();
  await note.getByLabel("Nhà cung cấp").selectOption("anthropic");
  await note.getByLabel("Địa chỉ API").fill(model.url);
  const save = note.getByRole("dialog").getByRole("button", { name: "Lưu" });
  // The key with an ellipsis is refused: the dialog stays open with the field focused and invalid
  // until a proper key is filled in.
  await note.getByLabel("Khoá API").fill("secret-of…");
  await save.click();
  await note.getByLabel("Khoá API").and(note.locator(":focus:invalid")).waitFor();
  await note.getByLabel("Khoá API").fill("secret-of-lan");
  await save.click();
  await note.getByRole("dialog").waitFor({ state: "detached" });
  // The beginning shared by both keys is looked for, so neither may stand in the file as plain
  // text.
  expect(readFileSync(join(app.folder, "ai-settings.json"), "utf8")).not.toContain("secret-of");

  // "An,9" and its line break take 5 characters, so the last five x's lie beyond offset 30,000.
  // Reading on from there gives "xxxxxBình,8".
  const path = join(folder, "điểm.csv");
  writeFileSync(path, `An,9\n${"x".repeat(30_000)}Bình,8`);
  const input = { name: "điểm.csv", offset: 30_000 };
  // The first reply asks for the rest of the attachment, and the second answers once that has been
  // sent back.
  replies.push(
    whole({ content: [{ type: "tool_use", id: "c", name: "read_attachment", input }] }),
    events(
      { type: "content_block_delta", delta: { type: "text_delta", text: "Hai bạn." } },
      { type: "message_stop" },
    ),
  );
  const attachment = { path, name: input.name, ext: "csv", sizeBytes: 1 };
  // The listener is in place before the question goes out, so the end of the turn cannot be
  // missed.
  await app.page.evaluate(
    file =>
      new Promise(resolve => {
        tavri.pirro.onEvent(({ event }) => event === "done" && resolve(event));
        void tavri.docTabs.ask("r", "Có mấy bạn?", "another conversation", [file], []);
      }),
    attachment,
  );
  // The last request is the one that carries the result of the tool.
  const { headers, body } = model.requests.at(-1) ?? {};
  expect(headers?.["x-api-key"]).toBe("secret-of-lan");
  // The question from the first test leads the messages, although this one names another
  // conversation.
  expect(body.messages[0].content).toBe("Lập mục lục giúp mình");
  expect(body.messages.slice(-3)).toMatchObject([
    { content: expect.stringMatching(/^Có mấy bạn\?.*An,9.*read_attachment reads on/s) },
    { role: "assistant" },
    { content: [{ content: "xxxxxBình,8" }] },
  ]);
});

test("a stopped turn lets go of the model, and a refusal is told", async () => {
  const closed = Promise.withResolvers();
  // This reply sends some words and never ends, so the connection closes only when the other side
  // lets go.
  replies.push(response => {
    response.on("close", closed.resolve);
    response.write('data: {"delta":{"type":"text_delta","text":"Để mình xem"}}\n');
  });
  await ask("Viết lại cả bài");
  await app.page.locator(".answer").getByText("Để mình xem").waitFor();
  // Matches both ways of placing the tone mark.
  await app.page.getByRole("button", { name: /^H(uỷ|ủy)$/ }).click();
  // Waiting here proves that stopping reaches the provider's connection and not just the page.
  await closed.promise;

  replies.push(whole({ notice: "Credit balance insufficient" }));
  await ask("Thử lại");
  await app.page.getByText("Đã hết hạn mức dùng mô hình: Credit balance insufficient").waitFor();
});
