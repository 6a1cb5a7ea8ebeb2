/*
 * Drives the document tabs in an in-memory window and checks what a user would notice: which view
 * shows and where, who has the keyboard, and what closing asks. `views` holds the views in the
 * order they were made, `told` the messages that modules received, and `answers` how a document
 * replies when asked to close. Tabs are named `t1`, `t2` and so on in the order of opening, behind
 * a fixed `home` tab.
 */
import { expect, test, vi } from "vitest";
import { inWindowUnits } from "./placement.ts";
import { memoryWindow } from "./testing.ts";

const place = { x: 10, y: 20, width: 300, height: 200 };
/**
 * Keeps expected errors out of the test output, and returns the spy so that a test can read them.
 */
const silent = () => vi.spyOn(console, "error").mockImplementation(() => {});

test("a path opens once, blank documents each time", () => {
  const { tabs, told } = memoryWindow();
  const first = tabs.open("docs", "/a/plan.docx");
  tabs.open("docs");
  tabs.open("sheets");
  expect(tabs.open("docs", "/a/plan.docx")).toBe(first);
  expect(tabs.list().map(tab => [tab.id, tab.title, tab.active, tab.closable])).toEqual([
    ["home", "Tavri", false, false],
    ["t1", "plan.docx", true, true],
    ["t2", "Văn bản mới", false, true],
    ["t3", "Bảng tính mới", false, true],
  ]);
  // Only blank documents are announced as new; the one with a path is not.
  expect(told.filter(line => line.startsWith("new"))).toEqual([
    "new blank docs",
    "new blank sheets",
  ]);
});

test("only the active document shows, in its place, and only while nothing hides it", () => {
  const { tabs, views, window } = memoryWindow();
  tabs.open("docs", "/a.docx");
  tabs.open("docs", "/b.docx");
  const visible = () => views.map(view => view.visible);
  // The second tab is active, yet nothing shows until the page has given a place.
  expect(visible()).toEqual([false, false]);
  // The page calls itself 500 wide and the window is twice that, so every measure doubles: x from
  // 10 to 20, width from 300 to 600.
  tabs.setHost(place, 500);
  expect(visible()).toEqual([false, true]);
  expect(views[1]?.bounds).toEqual({ x: 20, y: 40, width: 600, height: 400 });
  // Each name is a separate reason to hide, and the call without a name is one too. Giving `menu`
  // twice still needs only one removal, but the unnamed reason keeps the views hidden until it is
  // withdrawn.
  tabs.anView(true);
  tabs.anView(true, "menu");
  tabs.anView(true, "menu");
  tabs.anView(false, "menu");
  expect(visible()).toEqual([false, false]);
  tabs.anView(false);
  tabs.activate("t1");
  expect(visible()).toEqual([true, false]);
  // At 500 the window matches the page, so the view moves to the plain place without a new
  // `setHost`.
  window.setBounds({ x: 0, y: 0, width: 500, height: 600 });
  expect(views[0]?.bounds).toEqual(place);
  tabs.setHost({ ...place, width: 0 });
  expect(visible()).toEqual([false, false]);
  tabs.anView(true);
  // A fresh load of the main page drops the reasons it had given; otherwise the document would
  // stay hidden with nobody left to withdraw them.
  window.page.loadStarted.emit();
  tabs.setHost(place);
  expect(visible()).toEqual([true, false]);
});

test("a document gets the keyboard when the user turns to it, and before it shows only a new one", () => {
  const { tabs, platform } = memoryWindow();
  const typed: (string | undefined)[] = [];
  const createView = platform.pages.createView.bind(platform.pages);
  platform.pages.createView = settings => {
    const view = createView(settings);
    // Notes which tab is active at the moment of focus, not merely that a focus happened.
    view.page.focus = () => void typed.push(tabs.list().find(tab => tab.active)?.id);
    return view;
  };
  // Returns the tabs focused during one act: an empty string means none, and a second focus would
  // show as `t1,t1`.
  const gets = (act: () => unknown) => {
    typed.length = 0;
    act();
    return typed.join();
  };
  // The steps build on each other, so their order matters. Activating `t1` while hidden focuses
  // nothing; the focus follows when the view is shown again. A tab opened `behind` takes nothing,
  // and coming back to the documents still focuses `t1`.
  expect([
    gets(() => tabs.open("docs", "/a.docx")),
    // It has the keyboard already, unless the user has turned to the conversation since.
    gets(() => tabs.setHost(place)),
    gets(() => tabs.setHost({ ...place, width: 200 })),
    gets(() => tabs.open("docs", "/b.docx")),
    gets(() => [tabs.anView(true), tabs.activate("t1")]),
    gets(() => tabs.anView(false)),
    // The way from the screen of a work app and back to the documents.
    gets(() => tabs.setHost(null)),
    gets(() => tabs.setHost(place)),
    // Something that the user has not waited for.
    gets(() => tabs.open("sheets", "/c.xlsx", { behind: true })),
    gets(() => [tabs.setHost(null), tabs.setHost(place)]),
    gets(() => tabs.activate("t3")),
  ]).toEqual(["t1", "", "", "t2", "", "t1", "", "t1", "", "t1", "t3"]);
});

test("the keyboard goes from one document straight to the next: the one that is left goes out of sight after that", () => {
  const { tabs, views } = memoryWindow();
  tabs.setHost(place);
  tabs.open("docs", "/a.docx");
  tabs.open("docs", "/b.docx");
  // Captured inside the focus call, because afterwards the view that was left is hidden and the
  // order could no longer be seen.
  let visible: boolean[] = [];
  Object.assign(views[0]?.page ?? {}, {
    focus: () => {
      visible = views.map(view => view.visible);
    },
  });
  tabs.activate("t1");
  expect(visible).toEqual([true, true]);
});

test("a form above the documents keeps the keyboard, until it is confirmed or gone", () => {
  const { tabs, platform, window } = memoryWindow();
  const typed: string[] = [];
  const createView = platform.pages.createView.bind(platform.pages);
  platform.pages.createView = settings => {
    const view = createView(settings);
    view.page.focus = () => void typed.push("document");
    return view;
  };
  // The main window's own page stands for the form, so the log tells which side received the
  // keyboard.
  window.page.focus = () => void typed.push("form");
  const gets = (act: () => unknown) => {
    typed.length = 0;
    act();
    return typed.join();
  };
  const fromOutside = { fromOutside: true };
  // Also one continuous story. While `new file` is up, a document that comes from outside gets
  // nothing, whereas one opened without that mark takes the keyboard at once.
  expect([
    gets(() => tabs.open("docs", "/a.docx", fromOutside)),
    gets(() => tabs.anView(true, "ve-trang-chu")),
    gets(() => tabs.anView(true, "sign-in")),
    gets(() => tabs.setHost(place)),
    gets(() => [tabs.anView(false, "ve-trang-chu"), tabs.anView(false, "sign-in")]),
    gets(() => tabs.anView(true, "new file")),
    gets(() => tabs.open("docs", "/b.docx", fromOutside)),
    // What the form itself has asked for.
    gets(() => tabs.open("docs", "/c.docx")),
    gets(() => tabs.anView(false, "new file")),
  ]).toEqual(["document", "", "form", "", "document", "", "", "document", ""]);
});

// A width of 0 on either side leaves the place unscaled. At 1362 against 1361, 300 becomes about
// 299.8 and rounds back to 300; at 681 against 1362 everything doubles.
test.each([
  [0, 1361, place],
  [1362, 1361, { x: 10, y: 20, width: 300, height: 200 }],
  [681, 1362, { x: 20, y: 40, width: 600, height: 400 }],
  [1362, 0, place],
])("a page %i wide in a window %i wide", (viewport, window, bounds) => {
  expect(inWindowUnits(place, viewport, window)).toEqual(bounds);
});

test("a closed tab gives way to its neighbour, at last to the home tab", async () => {
  const closed: unknown[] = [];
  const { tabs, views } = memoryWindow(undefined, { onTabClosed: path => closed.push(path) });
  for (const name of ["a", "b", "c"]) tabs.open("docs", `/${name}.docx`);
  tabs.activate("t2");
  const active = () => tabs.list().find(tab => tab.active)?.id;
  const order = [];
  // `closeActive` gives false on the home tab, which ends the loop. From `t2` the right neighbour
  // `t3` follows; that has none to its right, so `t1` is next.
  while (await tabs.closeActive()) order.push(active());
  expect(order).toEqual(["t3", "t1", "home"]);
  expect(closed).toEqual(["/b.docx", "/c.docx", "/a.docx"]);
  expect(views.every(view => view.page.isDestroyed())).toBe(true);
});

test("a module that refuses keeps its tab and gets the keyboard; two closes at once ask once", async () => {
  const { tabs, told, answers, views } = memoryWindow();
  tabs.open("docs", "/a.docx");
  tabs.setHost(place);
  const typed = vi.fn();
  Object.assign(views[0]?.page ?? {}, { focus: typed });
  // Holds the answer back, so that the second close arrives while the first question is still
  // open.
  const { promise, resolve: answer } = Promise.withResolvers<boolean>();
  answers.set("/a.docx", () => promise);
  const closes = [tabs.close("t1"), tabs.close("t1")];
  // The question is not asked within the call itself, so the test waits for it before answering.
  await expect.poll(() => told).toContain("close /a.docx?");
  answer(false);
  expect(await Promise.all(closes)).toEqual([false, false]);
  expect(typed).toHaveBeenCalled();
  expect(told.filter(line => line.startsWith("close"))).toHaveLength(1);
  expect(tabs.hasDocTabs()).toBe(true);
});

test("before all close each document is asked once, up to the first refusal, and only that one comes forward", async () => {
  const { tabs, told, answers } = memoryWindow();
  for (const name of ["a", "b", "c"]) tabs.open("docs", `/${name}.docx`);
  answers.set("/b.docx", async () => false);
  // Forgets what opening the tabs has told, leaving only the questions.
  told.length = 0;
  expect(await tabs.confirmCloseAll()).toBe(false);
  // The third document is never asked, and the one that refused is activated.
  expect(told).toEqual(["close /a.docx?", "close /b.docx?", "active /b.docx"]);
  expect(tabs.list()).toHaveLength(4);
  expect(await tabs.closeAll()).toBe(false);
  // The first document had agreed, yet it stays open too: nothing closes until all have agreed.
  // Four tabs are the three documents and `home`.
  expect(tabs.list()).toHaveLength(4);
  answers.clear();
  told.length = 0;
  expect([await tabs.closeAll(), tabs.hasDocTabs()]).toEqual([true, false]);
  expect(told.filter(line => line.endsWith("?"))).toHaveLength(3);
});

test("a crashed document closes without a question and keeps its recovery copies", async () => {
  const errors = silent();
  const { tabs, views, told } = memoryWindow();
  tabs.open("docs", "/a.docx");
  views[0]?.page.unresponsive.emit();
  // The crash comes after the hang and replaces it as the tab's state.
  views[0]?.page.gone.emit({ reason: "crashed", exitCode: 11 });
  expect(tabs.list()[1]?.dead).toBe("crash");
  expect(errors.mock.lastCall?.[0]).toBe("[doc-tabs] tab t1 (docs) crash — crashed (mã 11)");
  told.length = 0;
  expect(await tabs.close("t1")).toBe(true);
  // Not a single message may reach the module here, neither the question nor word of a close.
  expect(told).toEqual([]);
});

test("a hanging document is asked, and may recover", async () => {
  silent();
  const { tabs, views, answers } = memoryWindow();
  tabs.open("docs", "/a.docx");
  answers.set("/a.docx", async () => false);
  views[0]?.page.unresponsive.emit();
  // Unlike after a crash, the page still exists, so its refusal counts and the tab remains.
  expect(tabs.list()[1]?.dead).toBe("hang");
  expect(await tabs.close("t1")).toBe(false);
  views[0]?.page.responsive.emit();
  expect(tabs.list()[1]?.dead).toBeUndefined();
});

test("a page that its module has restarted is alive, and is asked again", async () => {
  silent();
  const { tabs, views, answers } = memoryWindow();
  tabs.open("docs", "/a.docx");
  answers.set("/a.docx", async () => false);
  // A restart goes through the same page object, so the tab must not be left marked as dead.
  await views[0]?.page.restart();
  expect([tabs.list()[1]?.dead, await tabs.close("t1")]).toEqual([undefined, false]);
});

test("a dead tab is rebuilt in its place, a healthy one is left alone", () => {
  silent();
  const { tabs, views, told } = memoryWindow();
  tabs.setHost(place);
  tabs.open("docs");
  tabs.open("docs", "/b.docx");
  // Reload does nothing for a tab that is alive, and `home` cannot be reloaded.
  expect([tabs.reload("t1"), tabs.reload("home")]).toEqual([false, false]);
  views[0]?.page.gone.emit({ reason: "crashed", exitCode: 0 });
  tabs.activate("t1");
  told.length = 0;
  expect(tabs.reload("t1")).toBe(true);
  // The rebuilt view is appended as the third, although its tab keeps its id and its position in
  // the list.
  const [old, , rebuilt] = views;
  expect([old?.page.isDestroyed(), rebuilt?.visible, rebuilt?.bounds]).toEqual([true, true, place]);
  // The blank document is not announced as new a second time.
  expect(told).toEqual(["active blank docs"]);
  // `toEqual` ignores undefined properties, so this also holds that `dead` is no longer set.
  expect(tabs.list()[1]).toEqual({
    id: "t1",
    kind: "docs",
    title: "Văn bản mới",
    active: true,
    closable: true,
    hasAgent: true,
  });
  // A late event from the replaced page must not touch the tab; only the new page's events count.
  old?.page.responsive.emit();
  rebuilt?.page.unresponsive.emit();
  expect(tabs.list()[1]?.dead).toBe("hang");
});

test("a document that gets a path gets its name", () => {
  const { tabs, views } = memoryWindow();
  tabs.open("markdown");
  // The tab is found by the id of its page, not by its own id.
  tabs.setFileFor(views[0]?.page.id ?? 0, "/notes/Lớp 9A.md");
  expect(tabs.list()[1]).toMatchObject({ title: "Lớp 9A.md", filePath: "/notes/Lớp 9A.md" });
});

test("a tab lets go of its file for one in another folder, not for a new name", () => {
  const left: string[] = [];
  const { tabs, views } = memoryWindow(undefined, { onFileLeft: path => left.push(path) });
  tabs.open("markdown", "/copy/a.md");
  // The first path stays in `/copy`, so it counts as a rename. The second moves to `/notes`, and
  // the file left is the renamed one, not `/copy/a.md`.
  for (const path of ["/copy/b.md", "/notes/b.md"]) tabs.setFileFor(views[0]?.page.id ?? 0, path);
  expect(left).toEqual(["/copy/b.md"]);
});

test("a kind without a module does not open", () => {
  // The argument limits the window to modules for these kinds, so `pdf` has none.
  const { tabs } = memoryWindow(["docs"]);
  expect(tabs.open("pdf", "/a.pdf")).toBeNull();
  expect(tabs.hasDocTabs()).toBe(false);
});
