/*
 * Works the chat pane in a browser page as a user would, while testBridge plays the main process:
 * it gives the answers, records the calls by channel and emits the events of an answer. The tests
 * share one browser, but each opens and closes a page of its own, so recorded calls do not mix.
 * Where an answer is needed, ask comes first, since hear addresses its events to the latest chat
 * call.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type PageBrowser, pageBrowser } from "../testing/browser.ts";

let browser: PageBrowser;
beforeAll(async () => {
  browser = await pageBrowser();
});
// The browser is unset when beforeAll failed; the question mark keeps that first error from being
// joined by a second one.
afterAll(() => browser?.close());

const question = (page: Page) => page.getByRole("textbox", { name: "Hỏi Pirro" });
const calls = (page: Page, channel: string) =>
  page.evaluate(name => testBridge.calls(name), channel);

/** Sends a message that Pirro leaves open. What follows are the events of its answer. */
async function ask(page: Page, text = "Chào Pirro") {
  // The promise never settles, so the turn stays open and the test alone decides through hear what
  // arrives and when.
  await page.evaluate(() => testBridge.answer("pirro:chat", () => new Promise(() => {})));
  await question(page).fill(text);
  await question(page).press("Enter");
  // Expects exactly one call, so ask serves for the first message of a page; a second one has to
  // be sent by hand.
  await expect.poll(() => calls(page, "pirro:chat")).toHaveLength(1);
}
/**
 * The inner function runs in the page and sees nothing of this scope, so event and data are handed
 * over as its argument.
 */
const hear = (page: Page, event: string, data: unknown) =>
  page.evaluate(
    ([event, data]) => {
      // The pane chooses the requestId, so it is read from the latest call. Until a new message
      // has reached the bridge, events still go to the turn before it.
      const [turn] = testBridge.calls("pirro:chat").at(-1) as [{ requestId: string }];
      testBridge.emit("pirro:event", { requestId: turn.requestId, event, data });
    },
    [event, data] as const,
  );

describe("writing", () => {
  it("leaves Enter to the input method until the word is whole", async () => {
    const page = await browser.open();
    await question(page).focus();
    // Pressing keys through Playwright opens no composition, so the unfinished word is set through
    // the DevTools protocol, with the cursor after its ninth letter.
    const keyboard = await page.context().newCDPSession(page);
    await keyboard.send("Input.imeSetComposition", {
      text: "Tiếng Việ",
      selectionStart: 9,
      selectionEnd: 9,
    });
    await page.keyboard.press("Enter");
    // Looks once, right after the key. A message sent late would still be found below, where the
    // list of calls must hold a single one.
    expect(await calls(page, "pirro:chat")).toEqual([]);
    await keyboard.send("Input.insertText", { text: "Tiếng Việt" });
    // With the word whole, Shift+Enter makes a new line and Enter alone sends, which gives "Tiếng
    // Việt\nhay".
    await page.keyboard.press("Shift+Enter");
    await page.keyboard.type("hay");
    await page.keyboard.press("Enter");
    await expect
      .poll(() => calls(page, "pirro:chat"))
      .toMatchObject([[{ body: { message: "Tiếng Việt\nhay" } }]]);
    await page.close();
  });

  it("takes pictures from the clipboard, shows them, and says what it cannot take", async () => {
    const page = await browser.open({
      prepare: bridge => {
        const pixel = "R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";
        bridge.answer("files:read-image", () => ({
          ok: true as const,
          base64: pixel,
          mime: "image/gif",
        }));
        // Refuses png and accepts other types under one name, so that a single paste can bring
        // both an error and a picture.
        bridge.answer("files:add-pasted-image", (_, ext) =>
          ext === "png"
            ? { accepted: [], rejected: ["Ảnh lớn quá."] }
            : { accepted: [{ path: "/a.gif", name: "a.gif", ext, sizeBytes: 1 }], rejected: [] },
        );
      },
    });
    // Beside the picture of copied cells stand their words.
    await question(page).evaluate(field => {
      // A paste event made by script inserts nothing by itself, so the 9,5 in the field must come
      // from the pane's own handler, which has to prefer the table to the picture.
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["x"], "x", { type: "image/png" }));
      clipboardData.setData("text/html", "<table><tr><td>9,5</table>");
      const cells = new ClipboardEvent("paste", { clipboardData, cancelable: true, bubbles: true });
      field.dispatchEvent(cells);
    });
    expect(await question(page).inputValue()).toBe("9,5");
    await question(page).evaluate(field => {
      const clipboardData = new DataTransfer();
      // Plain words beside pictures, unlike a table, are not to be inserted: the field must still
      // read 9,5 afterwards.
      clipboardData.setData("text/plain", "chữ đi cùng");
      for (const type of ["image/gif", "image/png", "image/tiff"])
        clipboardData.items.add(new File(["x"], "x", { type }));
      const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
      field.dispatchEvent(paste);
    });
    await page.getByRole("alert").getByText("Ảnh lớn quá.").waitFor();
    await page.getByRole("img", { name: "a.gif" }).waitFor();
    expect(await question(page).inputValue()).toBe("9,5");

    await page.getByRole("button", { name: "Gửi" }).click();
    // Once sent, the picture is no longer a chip but a button that opens the viewer.
    await page.getByRole("button", { name: "Xem ảnh: a.gif" }).click();
    // The viewer sends true when it opens and false when it is removed. The last call tells
    // whether the document's view is hidden now, however many came before.
    const lastHide = async () => (await calls(page, "doctabs:an-tai-lieu")).at(-1);
    expect(await lastHide()).toEqual([true]);
    await page.keyboard.press("Escape");
    // The call with false comes from the removal of the viewer, so the dialog must be gone before
    // the calls are read.
    await page.getByRole("dialog").waitFor({ state: "detached" });
    expect(await lastHide()).toEqual([false]);
    await page.close();
  });
});

describe("reading", () => {
  it("shows what an answer cites, sorts its table and saves its chart", async () => {
    const page = await browser.open();
    await ask(page);
    const cited = { entity: "e", title: "Thông tư 27", scope: "Bộ", url: "https://a.example" };
    // The text comes before its citation, so the badge has to become a button when the source
    // arrives later.
    await hear(page, "delta", { text: "Theo [1]" });
    await hear(page, "citation", { n: 1, ...cited });
    // Out of order on purpose: sorting by the column must turn Bình, An into An, Bình.
    const rows = [["Bình"], ["An"]];
    await hear(page, "table", { title: "Lớp", columns: ["Tên"], rows });
    const datasets = [{ label: "5A", data: [3, 5] }];
    await hear(page, "chart", { type: "bar", title: "Điểm", labels: ["a", "b"], datasets });

    await page.getByRole("button", { name: "[1]" }).hover();
    await page.getByRole("tooltip").getByText("Thông tư 27").waitFor();
    await page.getByRole("button", { name: "[1]" }).click();
    expect(await calls(page, "open:external")).toEqual([["https://a.example"]]);

    await page.getByRole("button", { name: "Tên" }).click();
    expect(await page.getByRole("cell").allInnerTexts()).toEqual(["An", "Bình"]);

    await hear(page, "done", { message_id: "a", conversation_id: "c", title: "Lớp" });
    // Not awaited yet, since the listener has to be in place before the click. It takes the text
    // from the copy event and so needs no access to the system's clipboard.
    const copied = page.evaluate(
      () =>
        new Promise(resolve =>
          window.addEventListener("copy", ({ clipboardData }) =>
            resolve(clipboardData?.getData("text/plain")),
          ),
        ),
    );
    await page.getByRole("button", { name: "Chép câu trả lời" }).click();
    // The rows are copied as they came, Bình before An, although the table on the page is sorted
    // by now; the chart adds nothing to the plain text.
    expect(await copied).toBe("Theo [1]\n\nLớp\nTên\nBình\nAn");

    // Waiting starts before the click, or a quick download could be missed.
    const saving = page.waitForEvent("download");
    await page.getByRole("button", { name: "Tải PNG" }).click();
    const saved = await saving;
    expect(saved.suggestedFilename()).toBe("Điểm.png");
    const picture = await readFile(await saved.path());
    // A PNG holds its width at byte 16 and its height at byte 20. Two short labels keep the
    // drawing at its least size, 480 by 260, which is saved at twice that.
    expect([picture.readUInt32BE(16), picture.readUInt32BE(20)]).toEqual([960, 520]);
    await page.close();
  });

  it("leaves an answer that was stopped to be copied while the next one is written", async () => {
    const page = await browser.open();
    await ask(page);
    await hear(page, "delta", { text: "Nửa câu" });
    await page.getByRole("button", { name: "Huỷ" }).click();
    const copy = page.getByRole("button", { name: "Chép câu trả lời" });
    await copy.waitFor();

    await question(page).fill("Tiếp đi");
    await question(page).press("Enter");
    // The second call must be there before hear is used, or the text would go to the turn that was
    // stopped.
    await expect.poll(() => calls(page, "pirro:chat")).toHaveLength(2);
    await hear(page, "delta", { text: "Câu sau" });
    await page.locator(".answer-text").getByText("Câu sau").waitFor();
    // One button in all: the stopped answer keeps its own, and the answer still being written has
    // none yet.
    expect(await copy.count()).toBe(1);
    await page.close();
  });

  it("follows an answer at its end, and leaves a reader in peace who went back", async () => {
    const page = await browser.open();
    await ask(page);
    const thread = page.locator(".thread");
    // The distance from the top, and what is left below the view; the second is 0 when the thread
    // is at its end.
    const place = () =>
      thread.evaluate(view => [
        Math.round(view.scrollTop),
        Math.round(view.scrollHeight - view.scrollTop - view.clientHeight),
      ]);
    const text = "Một đoạn văn của câu trả lời.\n\n".repeat(40);
    await hear(page, "delta", { text });
    await page.locator(".answer-text > p").nth(39).waitFor();
    // Shows first that the text is longer than the view and was followed; a thread too short to
    // scroll would be at its end anyway.
    await expect.poll(async () => (await place())[0]).toBeGreaterThan(500);
    expect((await place())[1]).toBe(0);

    await thread.hover();
    await page.mouse.wheel(0, -100);
    await expect.poll(async () => (await place())[1]).toBe(200);
    const [top] = await place();
    // The same text again, now below the reader: the rest must grow while the distance from the
    // top stays as it was.
    await hear(page, "delta", { text });
    await expect.poll(async () => (await place())[1]).toBeGreaterThan(1000);
    expect((await place())[0]).toBe(top);
    await page.close();
  });

  it("brings older messages without moving the one that is being read", async () => {
    const page = await browser.open({
      prepare: bridge => {
        // Messages 0 to 98, an hour apart, with question and answer in turn.
        const stored = Array.from({ length: 99 }, (_, index) => ({
          id: `m${index}`,
          threadId: "luong_chinh",
          vai: index % 2 ? ("assistant" as const) : ("user" as const),
          noiDung: `Tin ${index}`,
          taiLuc: 1e12 + index * 36e5,
          chuDeId: "cd_1",
          moChuDe: 0 as const,
        }));
        // Newest first and strictly older than the given time, so pages do not overlap: the first
        // brings 98 to 49, the second 48 to 0.
        bridge.answer("chu-de:tin-cu", (before, count) =>
          stored
            .filter(({ taiLuc }) => taiLuc < before)
            .toReversed()
            .slice(0, count),
        );
      },
    });
    const thread = page.locator(".thread");
    await thread.hover();
    // In a thread still empty, turning the wheel up by 199 asks for nothing; one more makes 200
    // and brings the first page.
    await page.mouse.wheel(0, -199);
    expect(await calls(page, "chu-de:tin-cu")).toEqual([]);
    await page.mouse.wheel(0, -1);
    await page.getByText("Tin 98", { exact: true }).waitFor();

    // To the top of the first page, from where the second one comes.
    const first = page.getByText("Tin 49", { exact: true });
    await thread.evaluate(view => view.scrollTo(0, 0));
    await first.waitFor();
    await thread.evaluate(view => view.scrollTo(0, 0));
    // Measured from the window and not from the start of the thread, so it stays the same only if
    // the scroll position makes up for the messages put in above.
    const height = async () => (await first.boundingBox())?.y;
    const before = await height();
    await page.mouse.wheel(0, -200);
    // Asks that the older message is in the document, not that it is visible.
    await page.getByText("Tin 48", { exact: true }).waitFor({ state: "attached" });
    expect(await height()).toBeCloseTo(before ?? 0, 0);

    // That one held 49 messages: there are no more.
    await thread.evaluate(view => view.scrollTo(0, 0));
    await page.getByText("Tin 0", { exact: true }).waitFor();
    await thread.evaluate(view => view.scrollTo(0, 0));
    await page.mouse.wheel(0, -400);
    // The second page came with one message fewer than the first, which marks the end: reaching
    // the top again and turning the wheel by 400 must not ask a third time.
    expect(await calls(page, "chu-de:tin-cu")).toHaveLength(2);
    await page.close();
  });
});
