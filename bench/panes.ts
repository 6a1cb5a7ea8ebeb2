/*
 * Opens three long lists in a browser page and measures how soon the first rows show and how long
 * the longest frame lasts while scrolling. `longLists` answers the calls of the page with made-up
 * data and marks the moment of some answers; `timeToOpen` measures from the latest mark. The loop
 * takes a new page for each turn and scrolls only once the whole list is there, and the best of
 * the turns is reported.
 */
import type { Page } from "playwright-core";
import type { DriveItem, DriveStatus } from "../bridge/records/work.ts";
import { pageBrowser } from "../renderer/testing/browser.ts";
import { report } from "./common/measure.ts";

/** How the work apps bear long lists, in the page as it will run. The main process answers at once. */

const turns = 3;

/** Runs in the page. Marks each answer, so that the wait after it can be told. */
function longLists(bridge: typeof testBridge) {
  const many = <T>(length: number, make: (index: number) => T) =>
    Array.from({ length }, (_, index) => make(index));
  const answered = <T>(reply: T) => {
    performance.mark("answer");
    return reply;
  };

  const dungLuong = { tong: 0, hienHanh: 0, banCu: 0, hanMuc: 0 };
  // 7919 shares no factor with 2000, so the values of `suaLuc` are all different and out of order:
  // row 1 gets 1919, row 2 gets 1838.
  const hang = many(
    2000,
    n =>
      ({
        id: `${n}`,
        ten: `Giáo án ${n}.docx`,
        loai: "tep",
        chuSoHuu: "lan",
        suaLuc: (n * 7919) % 2000,
        kichThuoc: n,
        soBan: 1,
      }) as DriveItem,
  );
  bridge.answer("drive:trang-thai", () => ({ san: true, dungLuong }) as DriveStatus);
  bridge.answer("drive:duyet", () => answered({ duong: [], hang, tong: hang.length }));

  const Todo = many(500, n => ({
    name: `${n}`,
    title: `Chấm bài kiểm tra số ${n}`,
    status: ["Todo", "Todo", "Doing", "Done"][n % 4],
    due_date: "2026-01-01",
    assignees: ["lan"],
    labels: ["10A1"],
  }));
  bridge.answer("rilla:status", () => ({
    connected: true as const,
    siteUrl: "",
    siteName: "",
    user: "",
    nguon: "phien-korvo" as const,
  }));
  bridge.answer("rilla:call", ({ method }) => ({
    ok: true as const,
    data: method.endsWith("board") ? { Todo } : [],
  }));

  const lop = { id: 1, ten: "Toán 10A1" };
  bridge.answer("learn:status", () => ({ noiDuoc: true as const, user: "", fullName: "" }));
  bridge.answer("learn:goi", async ({ duong }) => {
    if (!duong.includes("?"))
      return { ok: true as const, data: { lop: duong.endsWith("1") ? lop : [lop] } };
    // The pages hold 2000 lessons: at offset 38,000 `conNua` turns false, which makes 20 pages and
    // 40,000 lessons.
    const offset = Number(/offset=(\d+)/.exec(duong)?.[1] ?? 0);
    const khoaBai = many(2000, n => ({
      khoaBai: `toan/${offset + n}`,
      tieuDe: `Bài ${offset + n}`,
    }));
    await new Promise(next => setTimeout(next));
    const reply = {
      ok: true as const,
      data: { offset, khoaBai, conNua: offset < 38_000, hop: 40_000 },
    };
    // Marks the first page alone; a later mark would move the start of the measurement past rows
    // that are already painted.
    return offset ? reply : answered(reply);
  });
}

/** From the last answer, or from the press when it needs none, until the first rows are painted. */
function timeToOpen(page: Page, control: string, rows: string): Promise<number> {
  // Playwright sends this function to the browser as text, so `rows` must go along as an argument.
  return page.locator(control).evaluate(async (element: HTMLElement, rows) => {
    // `measure` takes the newest mark of this name, so this one counts only until an answer sets
    // another.
    performance.mark("answer");
    element.click();
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector(rows));
    // The frame callback comes before painting; the timer lets the frame be painted first.
    await new Promise(painted => setTimeout(painted));
    return performance.measure("", "answer").duration;
  }, rows);
}

/** Scrolls from the top to the end in 120 frames. */
function longestFrame(page: Page, list: string): Promise<number> {
  return page
    .locator(list)
    .first()
    .evaluate(async element => {
      let [longest, last] = [0, await new Promise(requestAnimationFrame)];
      for (let step = 1; step <= 120; step++) {
        // The last step asks for more than can be scrolled, and the browser stops at the end.
        element.scrollTop = (element.scrollHeight * step) / 120;
        const now = await new Promise(requestAnimationFrame);
        [longest, last] = [Math.max(longest, now - last), now];
      }
      return longest;
    });
}

const lists = [
  {
    name: "2,000 Drive rows",
    before: [],
    open: '[aria-label="KORVO Drive"]',
    rows: ".row-list-row",
    whole: '[aria-rowcount="2001"]',
    list: ".row-list",
  },
  {
    name: "500 tasks",
    before: ['[aria-label="Fennik"]', ".rilla-legend >> nth=0"],
    open: '.tab:text-is("Việc")',
    rows: ".rilla-task",
    whole: ".rilla-task:nth-child(250)",
    list: ".rilla-column > ul",
  },
  {
    name: "40,000 lessons",
    before: ['[aria-label="KORVO Learn"]', ".learn-chip >> nth=0"],
    open: '.tab:text-is("Bài tập")',
    rows: ".row-list-row",
    whole: '[aria-rowcount="40000"]',
    list: ".row-list",
  },
];

const browser = await pageBrowser("production");
for (const { name, before, open, rows, whole, list } of lists) {
  const [waits, frames]: [number[], number[]] = [[], []];
  for (let turn = 0; turn < turns; turn++) {
    const page = await browser.open({ prepare: longLists });
    for (const control of before) await page.locator(control).click();
    waits.push(await timeToOpen(page, open, rows));
    await page.locator(whole).waitFor({ state: "attached" });
    frames.push(await longestFrame(page, list));
    await page.close();
  }
  report(`${name} open`, Math.min(...waits), 100, " ms");
  report(`${name}, the longest frame while scrolling`, Math.min(...frames), 50, " ms");
}
await browser.close();
