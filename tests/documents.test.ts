/*
 * Drives one running application, which the tests share, and checks how its document tabs open,
 * answer, close and recover. The order matters: the first test signs in and opens "Ghi chép.md",
 * and the hang and crash tests reuse that tab. `tab` polls the tab list that the main page gets
 * from `tavri`, while `documentPage` finds a document's own frame so that a test can act inside
 * it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MainBridge } from "../bridge/main.ts";
import { launch, type RunningApplication, startApplication, until } from "./application.ts";

/**
 * Has a value only in the main page: functions given to `evaluate` run there, not in the test
 * process.
 */
declare const tavri: MainBridge;

const testDocuments = pathToFileURL(join(import.meta.dirname, "test-documents.ts")).href;
/**
 * Node splits this variable at spaces. The file URL writes a space as %20, so a folder with a
 * space in its name still gives one option.
 */
const env = { NODE_OPTIONS: `--import=${testDocuments}` };
let app: RunningApplication;
beforeAll(async () => {
  app = await startApplication({ env });
});
afterAll(() => app.end());

const tabs = () => app.page.evaluate(() => tavri.docTabs.list());
/** Waits for a tab to be in a state, found by its title. */
const tab = (title: string, state: { dead?: string; active?: boolean } = {}) =>
  until(
    async () =>
      (await tabs()).find(
        found =>
          found.title === title &&
          found.dead === state.dead &&
          (state.active === undefined || found.active === state.active),
      ),
    () => `The tab "${title}" did not become ${JSON.stringify(state)}.`,
  );
/** The page of an open document, once its script has run; of a blank one without a path. */
async function documentPage(path: string | null = null) {
  const page = await until(
    () =>
      app.window.frames().find(frame => {
        // A frame that has just been made has no address yet.
        const url = URL.parse(frame.url());
        // `get` returns the decoded path, or null when the parameter is absent, so the default
        // null matches a blank document.
        return url?.hostname.startsWith("test-document-") && url.searchParams.get("path") === path;
      }),
    () => `The page of "${path}" did not load.`,
  );
  await page.waitForLoadState();
  return page;
}
/** Starts the application once more, as a double click on a file or a link does. */
async function startAgain(...args: string[]) {
  expect(await launch({ folder: app.folder, args, env }).exited).toBe(0);
}
function file(name: string): string {
  const path = join(app.folder, name);
  writeFileSync(path, "");
  return path;
}

test("files and links of another start arrive, before and after sign-in", async () => {
  // Looks at what the main page marks as current; before sign-in the test reads only the tab list.
  const shown = (name: string) => app.page.locator(`[aria-current="page"]`, { hasText: name });
  await startAgain(file("Kế hoạch.docx"));
  await tab("Kế hoạch.docx", { active: true });
  await app.signIn();
  await shown("Kế hoạch.docx").waitFor();
  await startAgain("tavri://app/drive");
  await app.page.locator('[aria-current="page"][aria-label*="Drive"]').waitFor();
  await startAgain(file("Ghi chép.md"));
  await shown("Ghi chép.md").waitFor();
  await documentPage(join(app.folder, "Ghi chép.md"));
});

test("a question goes to the open document, which answers in the conversation", async () => {
  await app.page.getByPlaceholder("Yêu cầu sửa").fill("đếm từ");
  await app.page.getByPlaceholder("Yêu cầu sửa").press("Enter");
  await app.page.locator(".answer").getByText("Bạn hỏi: đếm từ").waitFor();
});

test("a document with unsaved work closes only when the user agrees", async () => {
  await app.page.evaluate(() => tavri.docTabs.open("slides"));
  const close = () => app.page.getByRole("button", { name: /Đóng Trình chiếu mới/ }).click();
  const answer = (name: string) => app.window.getByRole("button", { name, exact: true }).click();
  // Typing gives the blank document unsaved work, so that closing it asks first.
  await (await documentPage()).getByLabel("Nội dung").fill("Bài 1");
  await close();
  await answer("Hủy");
  await tab("Trình chiếu mới");
  await close();
  await answer("Không lưu");
  await until(
    async () => (await tabs()).every(({ title }) => title !== "Trình chiếu mới"),
    () => "The document did not close.",
  );
});

test("a document that hangs is marked and can be opened anew", async () => {
  const { id } = await tab("Ghi chép.md");
  const page = await documentPage(join(app.folder, "Ghi chép.md"));
  // Not awaited, since the loop never returns. The empty `catch` takes the rejection that comes
  // once the frame is gone, which would otherwise count as unhandled.
  page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {});
  await tab("Ghi chép.md", { dead: "hang" });
  expect(await app.page.evaluate(id => tavri.docTabs.reload(id), id)).toBe(true);
  await tab("Ghi chép.md", { dead: undefined });
  // The old frame has the same path as its successor, so it must be gone first, or `documentPage`
  // could return the hung one.
  await expect.poll(() => page.isDetached()).toBe(true);
  await documentPage(join(app.folder, "Ghi chép.md"));
});

test("a document that crashed is marked and can be opened anew", async () => {
  const path = join(app.folder, "Ghi chép.md");
  const { id } = await tab("Ghi chép.md");
  const context = app.window.context();
  // The test tool gives a window up when one page in it crashes: from here on the main page is asked directly.
  const main = await context.newCDPSession(app.page);
  const ask = async (expression: string) => {
    // `awaitPromise` yields the settled result of a bridge call, and `returnByValue` sends it as
    // plain data instead of a handle to an object in the page.
    const reply = await main.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    return reply.result.value;
  };
  const state = (dead: string | undefined) =>
    until(
      async () =>
        (await ask("tavri.docTabs.list()")).some(
          (found: { id: string; dead?: string }) => found.id === id && found.dead === dead,
        ),
      () => `The tab is not marked "${dead}".`,
    );
  // The session must be attached while the document still lives. The crash command is then not
  // awaited, because the process that would reply to it dies.
  const page = await context.newCDPSession(await documentPage(path));
  page.send("Page.crash").catch(() => {});
  await state("crash");
  expect(await ask(`tavri.docTabs.reload("${id}")`)).toBe(true);
  await state(undefined);
});
