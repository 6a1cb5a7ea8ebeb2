/*
 * Drives the whole page in a real browser, by the roles, labels and keys that a user has, while
 * `testBridge` answers in place of the main process. One browser is started for all tests; each
 * test opens a page of its own and closes it at its end, so that those running at once do not
 * disturb each other. What the page asked of the main process is read back from the bridge by
 * channel, and events are sent in through the same bridge.
 */
import type { AxeResults } from "axe-core";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type PageBrowser, type PageOptions, pageBrowser } from "./testing/browser.ts";

let browser: PageBrowser;
beforeAll(async () => {
  browser = await pageBrowser();
});
// `browser` stays unset when its start fails, and the clean-up must not add an error of its own to
// that one.
afterAll(() => browser?.close());

/**
 * The name must match as a whole, so "Telvo" does not hit "Mở trong Telvo". Where several buttons
 * share a name, `first` takes the earliest in the document, as Playwright refuses to click a
 * locator that matches more than one.
 */
const press = (page: Page, name: string) =>
  page.getByRole("button", { name, exact: true }).first().click();
/**
 * The function runs inside the page and cannot see variables of this file, so the channel goes in
 * as an argument.
 */
const calls = (page: Page, channel: string) =>
  page.evaluate(name => testBridge.calls(name), channel);
/**
 * This reads once and does not wait: a test must first wait for something on the page that shows
 * that the call was made.
 */
const lastCall = async (page: Page, channel: string) => (await calls(page, channel)).at(-1);

describe.concurrent("everybody can use it", () => {
  type Screen = [name: string, options: PageOptions, go: (page: Page) => Promise<unknown>];
  const screens: Screen[] = [
    ["sign-in", { signedOut: true }, async () => {}],
    ["registration", { signedOut: true }, page => press(page, "Đăng ký")],
    ["chat", {}, async () => {}],
    [
      "an answer",
      {},
      async page => {
        await page.getByRole("textbox").fill("Sĩ số tuần này?");
        await page.keyboard.press("Enter");
        // The button comes with the answer, so the check does not judge a page that is still
        // waiting for it.
        await page.getByRole("button", { name: "Tải PNG" }).waitFor();
        await page.getByRole("button", { name: "[1]" }).focus();
        // Told as a whole to those who do not see it.
        await page.getByRole("status").filter({ hasText: "[1]" }).waitFor();
      },
    ],
    ["documents", {}, page => press(page, "Telvo")],
    ["library", {}, page => page.keyboard.press("Control+l")],
    ["a work app with its samples", {}, page => press(page, "KORVO Learn")],
    ["new menu", {}, page => press(page, "Tạo mới")],
    [
      "new file",
      {},
      async page => {
        await press(page, "Tạo mới");
        await page.getByRole("menuitem", { name: "Tạo file mới" }).click();
      },
    ],
    [
      "settings",
      {},
      async page => {
        await press(page, "Cài đặt");
        await press(page, "Đổi mật khẩu");
        await press(page, "Gắn email");
      },
    ],
    ["apps", {}, page => press(page, "Bật tắt ứng dụng")],
    [
      "app window",
      {},
      page => page.evaluate(() => testBridge.emit("deeplink", { kind: "app", appId: "admin" })),
    ],
    [
      "a document that crashed",
      {},
      async page => {
        await press(page, "Telvo");
        // The crash is only told, by a list of tabs with one marked `dead`; no document has to
        // fail for it.
        await page.evaluate(() =>
          testBridge.emit("doctabs:changed", [
            {
              id: "t1",
              kind: "docs",
              title: "a.docx",
              active: true,
              closable: true,
              dead: "crash",
            },
          ]),
        );
      },
    ],
  ];
  it.each(screens)("%s", async (_name, options, go) => {
    const page = await browser.open(options);
    await go(page);
    // The path is relative to the folder that the tests are started from, so that must be the one
    // that holds `node_modules`.
    await page.addScriptTag({ path: "node_modules/axe-core/axe.min.js" });
    for (const theme of ["light", "dark"]) {
      // Both themes are judged on the same page, one after the other, so `go` runs once and its
      // screen must survive the change of theme.
      const faults = await page.evaluate(async theme => {
        document.documentElement.dataset.theme = theme;
        // Colours are judged where they have arrived.
        const moves = document
          .getAnimations()
          .filter(animation => animation.effect?.getTiming().iterations !== Infinity);
        // Endless animations, such as those of a spinner, are left out above because their
        // `finished` never settles, and the test would hang here.
        await Promise.all(moves.map(animation => animation.finished));
        const { axe } = globalThis as unknown as { axe: { run(): Promise<AxeResults> } };
        // Lesser findings do not fail the test. Each element at fault gives a line of its own with
        // the rule and its HTML, so the failed comparison says what to look for.
        return (await axe.run()).violations
          .filter(({ impact }) => impact === "serious" || impact === "critical")
          .flatMap(({ id, nodes }) => nodes.map(node => `${id}: ${node.html}`));
      }, theme);
      expect(faults, theme).toEqual([]);
    }
    await page.close();
  });
});

// Tests that run at once each need the `expect` of their own.
describe.concurrent("signing in", () => {
  // The mode is chosen once, at the start, and must still be there as `mode: "org"` in the call of
  // the second step, after two refusals and a change to the recovery code.
  it("keeps what was typed when the server refuses, and takes the mode through the second step", async ({
    expect,
  }) => {
    const page = await browser.open({ signedOut: true });
    const username = page.getByLabel("Tên đăng nhập");
    const password = page.getByLabel("Mật khẩu");
    await page.getByText("Tổ chức").click();
    // The name is typed only here. The later sign-in reaches the second step only because the form
    // keeps it through both refusals.
    await username.fill(" mfa ");
    await password.fill("sai");
    await page.keyboard.press("Enter");
    await page.getByText("Tên đăng nhập hoặc mật khẩu không đúng.").waitFor();
    expect(await password.inputValue()).toBe("sai");

    await press(page, "Đăng nhập");
    await page.getByText("Tên đăng nhập hoặc mật khẩu không đúng.").waitFor();
    // The next password takes the place of the wrong one.
    await page.keyboard.type("đúng rồi đó");
    // The keys went to whatever had the focus. The exact value shows that this was the password
    // field and that its old text was selected; otherwise it would read "saiđúng rồi đó" or still
    // "sai".
    expect(await password.inputValue()).toBe("đúng rồi đó");
    await press(page, "Đăng nhập");
    await page.getByLabel("Mã 6 số").fill("123");
    await press(page, "Dùng mã khôi phục");
    // The three digits typed for the other kind of code must not be carried over into this field.
    expect(await page.getByLabel("Mã khôi phục").inputValue()).toBe("");
    await page.keyboard.type("cứu-tôi");
    await page.keyboard.press("Enter");
    await page.getByRole("navigation").waitFor();
    // `toEqual` treats an undefined `code` like a missing one, but a leftover "123" would fail
    // here.
    expect(await lastCall(page, "auth:loginMfa")).toEqual([
      { challenge: "c1", code: undefined, recoveryCode: "cứu-tôi", mode: "org" },
    ]);
    await page.close();
  });

  it("leads a reset back to the sign-in with the name and the server's word", async ({
    expect,
  }) => {
    const page = await browser.open({ signedOut: true });
    await press(page, "Quên mật khẩu");
    await page.getByLabel("Tên đăng nhập hoặc email").fill("nhung");
    await press(page, "Tiếp tục");
    await page.getByLabel("Mã 6 số").fill("123456");
    const password = page.getByLabel("Mật khẩu mới (từ 10 ký tự)");
    // Nine characters, one fewer than the label asks for: the button must stay disabled until the
    // tenth.
    await password.fill("123456789");
    const submit = page.getByRole("button", { name: "Tiếp tục" });
    expect(await submit.isDisabled()).toBe(true);
    await password.fill("1234567890");
    await submit.click();
    await page.getByText("Đã đặt lại mật khẩu.").waitFor();
    // The name comes along from the first step of the reset, while the new password has to be
    // typed again.
    expect(await page.getByLabel("Tên đăng nhập").inputValue()).toBe("nhung");
    expect(await page.getByLabel("Mật khẩu").inputValue()).toBe("");
    await page.close();
  });
});

describe.concurrent("the way through the window", () => {
  it("follows a link and files from before the page was there, asking for each once", async ({
    expect,
  }) => {
    const page = await browser.open({
      // Both answers are set before the page loads, as nothing after the opening prompts it to
      // ask.
      prepare: bridge => {
        bridge.answer("deeplink:pending", () => ({ kind: "app", appId: "drive" }) as const);
        bridge.answer("files:pending-telvo", () => true);
      },
    });
    await page.getByRole("heading", { name: "Tệp mở gần đây" }).waitFor();
    // `StrictMode` runs effects twice in development builds, so a question asked carelessly from
    // an effect would be counted twice here.
    expect(await calls(page, "deeplink:pending")).toHaveLength(1);
    await page.close();
  });

  it("places the open document, and hides it under menus, under dialogs and on the way home", async ({
    expect,
  }) => {
    const page = await browser.open();
    const hidden = () =>
      expect.poll(() =>
        page.evaluate(() => {
          // Each call gives a flag and its reason. As a map keeps the last value for a key, each
          // reason counts with its latest word: after [true, "a"], [true, "b"], [false, "a"] the
          // document is still hidden, because of "b".
          const reasons = new Map(
            testBridge.calls("doctabs:an-tai-lieu").map(([hide, reason]) => [reason, hide]),
          );
          return [...reasons.values()].includes(true);
        }),
      );
    await hidden().toBe(true);
    await press(page, "Telvo");
    // Two quick clicks must make one new document, not two.
    await page.getByRole("button", { name: "Văn bản" }).dblclick();
    expect(await calls(page, "doctabs:open")).toHaveLength(1);
    await page.getByRole("button", { name: "Đóng Văn bản mới" }).click();
    await page.getByText("Thư mời phụ huynh.docx").click();
    const rail = page.getByRole("list", { name: "Tệp đang mở" });
    await rail.getByText("Thư mời phụ huynh.docx").waitFor();
    const place = { x: 64, y: 46, width: 916, height: 834 };
    // The host gets the rectangle in which the document is to lie; once the pane is left, the same
    // call carries null in its place.
    expect(await lastCall(page, "doctabs:host")).toEqual([place, 1360]);
    await hidden().toBe(false);

    await press(page, "Tạo mới");
    await hidden().toBe(true);
    await page.keyboard.press("Escape");
    await hidden().toBe(false);
    await press(page, "Cài đặt");
    await hidden().toBe(true);
    await page.keyboard.press("Escape");
    await hidden().toBe(false);

    await press(page, "Telvo");
    await hidden().toBe(true);
    expect(await lastCall(page, "doctabs:host")).toEqual([null, 1360]);
    // The pane must leave the page altogether; being out of sight is not enough.
    await page.getByRole("region", { name: "Không gian tài liệu" }).waitFor({ state: "detached" });
    await page.close();
  });

  it("opens one 3D model although the tray and the pane both ask for it, and another when it closes", async ({
    expect,
  }) => {
    const page = await browser.open();
    await press(page, "Zunda");
    await expect.poll(() => calls(page, "doctabs:open")).toEqual([["threed"]]);
    // While the model is being presented, the navigation goes away; Control+N below must bring it
    // back.
    await page.evaluate(() => testBridge.emit("zunda:presenting", true));
    await expect.poll(() => page.getByRole("navigation").isVisible()).toBe(false);
    await page.evaluate(() => testBridge.tavri.docTabs.close("t1"));
    // The count runs from the start of the page: one opening for the first press and one more
    // after the closing.
    await expect.poll(() => calls(page, "doctabs:open")).toHaveLength(2);
    await page.keyboard.press("Control+n");
    await page.getByRole("navigation").waitFor();
    await page.close();
  });

  // The waits are the checks here: each fails by its timeout, so the test needs no `expect`.
  it("shows the pane that was asked for where the chat has no room beside it", async () => {
    const page = await browser.open();
    await press(page, "Telvo");
    await page.setViewportSize({ width: 680, height: 440 });
    const pane = page.getByRole("region", { name: "Không gian tài liệu" });
    await pane.waitFor();
    // In this narrow window the chat takes the place of the pane, and asking for another app then
    // has to bring a pane back.
    await press(page, "Hiện side chat Pirro");
    await pane.waitFor({ state: "hidden" });
    await press(page, "KORVO Learn");
    await page.getByRole("tab", { name: "Lớp học" }).waitFor();
    await page.close();
  });

  it("offers Telvo where the system has no program for its links", async ({ expect }) => {
    const page = await browser.open({
      prepare: bridge => bridge.answer("open:external", () => ({ ok: false })),
    });
    // The capital letter gives the page "L" as the key, without Shift, as Caps Lock does; the
    // shortcut must work in both cases.
    await page.keyboard.press("Control+L");
    await press(page, "Mở trong Telvo");
    await page.getByRole("dialog", { name: "Chưa cài Telvo" }).waitFor();
    await page.keyboard.press("Escape");
    // `count` does not wait, so the dialog must be gone as soon as the key press is done.
    expect(await page.getByRole("dialog").count()).toBe(0);
    await press(page, "Thêm vào cuộc trò chuyện");
    await page.getByText("Kế hoạch bài dạy tuần 18.docx").waitFor();
    await page.close();
  });
});

it.concurrent("takes menus and dialogs by keyboard, and gives the focus back", async ({
  expect,
}) => {
  const page = await browser.open();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  const button = page.getByRole("button", { name: "Tạo mới" });
  await button.focus();
  await page.keyboard.press("Enter");
  await expect.poll(focused).toBe("Mở từ máy…");
  // Going up from the item on which the menu opens leads round to its other end.
  await page.keyboard.press("ArrowUp");
  await expect.poll(focused).toBe("Tệp Markdown.md");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Tạo file mới" }).waitFor();
  // No field is looked up first: the dialog must have put the focus into the name field by itself.
  await page.keyboard.type("Bài 1");
  await page.keyboard.press("Enter");
  await expect.poll(() => calls(page, "doctabs:moi")).toEqual([["markdown", "Bài 1"]]);
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The menu item that led to the dialog is gone by now, so the focus has to return to the button
  // that opened the menu.
  expect(await focused()).toBe("Tạo mới");
  await page.close();
});

it.concurrent("counts the uploads that failed and still tells of the others", async ({
  expect,
}) => {
  const page = await browser.open({
    prepare: bridge => {
      const file = (ten: string) => ({ ten, soByte: 1, duongDan: `/${ten}` });
      bridge.answer("drive:chon-tep", () => [file("a"), file("b"), file("c")]);
      bridge.answer("drive:tai-len", ({ ten }) => {
        // The second of three files fails by a throw, with one still after it: "a" and "c" must
        // arrive all the same, which makes two in the toast and one failure on the page.
        if (ten === "b") throw new Error("no network");
        return { ok: true, giaTri: null } as const;
      });
    },
  });
  await press(page, "Tạo mới");
  await page.getByRole("menuitem", { name: "Tải tệp lên" }).click();
  await press(page, "Chọn tệp");
  await page.getByText("1 tệp tải lên thất bại").waitFor();
  expect(await lastCall(page, "notify:toast")).toEqual([
    { title: "Tải tệp lên", body: "Đã tải 2 tệp lên KORVO Drive" },
  ]);
  await page.close();
});

it.concurrent("changes the recovery address by a code, the language and the theme at once", async ({
  expect,
}) => {
  const page = await browser.open();
  await press(page, "Cài đặt");
  const dialog = page.getByRole("dialog");
  await press(page, "Gắn email");
  await dialog.getByLabel("Email khôi phục").fill("moi@hoasen.example");
  // The same name is pressed twice: the first press opened the field, this one sends the address.
  await press(page, "Gắn email");
  // The blanks around the code must be cut off before it is sent, as the call below has "99".
  await dialog.getByLabel("Mã trong email").fill(" 99 ");
  await press(page, "Xác nhận");
  await dialog.getByText("Đã gắn email cho tài khoản.").waitFor();
  expect(await lastCall(page, "auth:emailVerify")).toEqual([
    { email: "moi@hoasen.example", code: "99" },
  ]);

  await dialog.getByText("Tối").click();
  const theme = () =>
    expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme));
  await theme().toBe("dark");
  await dialog.getByText("Theo hệ thống").click();
  await theme().toBe("light");
  // Nothing is clicked between the two checks: a page that follows the system must notice the
  // change by itself.
  await page.emulateMedia({ colorScheme: "dark" });
  await theme().toBe("dark");
  await press(page, "Kiểm tra cập nhật");
  await dialog.getByText("Đang dùng bản mới nhất (2.3.16).").waitFor();
  await dialog.getByLabel("Ngôn ngữ").selectOption("en");
  // The message from before the change must appear in the new language too, without another check
  // for updates.
  await dialog.getByText("You're on the latest build (2.3.16).").waitFor();
  await press(page, "Sign out");
  await page.getByRole("heading", { name: "Sign in to Tavri" }).waitFor();
  await page.close();
});
