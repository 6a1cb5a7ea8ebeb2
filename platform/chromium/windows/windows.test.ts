/*
 * Drives windows of a real browser through the platform's interface and, as a person would, with
 * mouse and keyboard. One browser and one window titled "main" are opened first and shared, so a
 * test that puts a view into that window closes its page at the end, while the menu, the theme and
 * the text in the main field carry over. Many tests follow where typed keys end up while a view
 * loads, hides or takes the keyboard. The others cover menus, navigation, the separation of pages,
 * crashes and closing.
 */
import { once } from "node:events";
import { existsSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ChildView, Refusable, Window } from "../../index.ts";
import { eventually } from "../testing/eventually.ts";
import { bridgeOf, type Person, type RealBrowser, realBrowser } from "../testing/real-browser.ts";

let browser: RealBrowser;
let window: Window;
let person: Person;
beforeAll(async () => {
  browser = await realBrowser();
  // The input is where keys land while no view has the keyboard. The links lead away from the
  // page, one in place and one to a new window.
  window = await browser.open(`<title>main</title><input>
    <a id=away href="http://elsewhere.example/">away</a>
    <a id=outside target=_blank href="http://outside.example/">outside</a>`);
  person = await browser.personAt(window);
});
afterAll(() => browser.end());

/**
 * Shows a view with this content in the lower part of a window. Loading is begun first but awaited
 * last, because the page has no frame to load in until its view has been added. The view covers
 * 200 to 400 from the top, so a click at (20, 220) lands in it.
 */
async function show(html: string, where = window): Promise<ChildView> {
  const view = browser.platform.pages.createView({});
  const loading = view.page.loadHtml(html);
  where.addView(view);
  view.setBounds({ x: 0, y: 200, width: 400, height: 200 });
  await loading;
  return view;
}

/** A page with a field that gets what was typed for the page before. */
const noteWith = (script = "") => `<textarea id=note></textarea><script>
  addEventListener("tavri:typed", ({ detail }) => { note.value += detail; });
  ${script}
</script>`;

/** What the keyboard is in, as the window has it. */
const hasKeyboard = () => person.window.evaluate("document.activeElement.tagName");

test("a view has its place in the window, and runs at full speed while it is hidden", async () => {
  const view = await show("<title>view</title>");
  const { page } = view;
  expect(await page.run("[innerWidth, innerHeight]")).toEqual([400, 200]);
  expect(browser.platform.pages.windowOf(page)).toBe(window);

  view.setVisible(false);
  // A hidden page that the browser slows down has one turn a second.
  const time = page.run<number>(`new Promise(resolve => {
    const [start, turns] = [performance.now(), []];
    setInterval(() => turns.push(0) === 30 && resolve(performance.now() - start), 10);
  })`);
  // `push` returns the new length, so the promise resolves at the thirtieth turn. At full speed
  // that takes about 0.3 seconds, at one turn a second about 30, and the limit of 20 lies between
  // the two.
  expect(await time).toBeLessThan(20_000);
  // It keeps the size that the window had when it was last seen.
  view.setBounds({ x: 0, y: 0, width: 9000, height: 9000 });
  // Read in the window's own page: a hidden frame that really took 9000 pixels would make that
  // page taller than the window.
  const scrolls = "document.documentElement.scrollHeight > innerHeight";
  expect(await person.window.evaluate(scrolls)).toBe(false);

  let destroyed = 0;
  page.destroyed.on(() => destroyed++);
  page.close();
  page.close();
  // The second `close` changes nothing, so `destroyed` is emitted once, and sending to a closed
  // page gives false instead of throwing.
  expect([destroyed, page.isDestroyed(), page.send("news")]).toEqual([1, true, false]);
});

test("a hidden view is drawn at full speed while the theme changes", async () => {
  const view = await show("<title>hidden</title>");
  view.setVisible(false);
  const { page } = view;
  // Each frame notes the milliseconds since the one before and changes the colour, so that there
  // is something to draw. The list is put on the page's `window`, where the later calls of `run`
  // find it.
  await page.run(`{
    window.gaps = [];
    let last = performance.now();
    requestAnimationFrame(function draw(now) {
      gaps.push(now - last);
      last = now;
      document.documentElement.style.background = gaps.length % 2 ? "red" : "blue";
      requestAnimationFrame(draw);
    });
  }`);
  // The page must have been slowed down first, or the quick frames below would prove nothing. Two
  // long gaps in a row show that it has.
  await eventually(() => page.run("gaps.at(-2) > 900 && gaps.at(-1) > 900")).toBe(true);
  // Quick frames from before the slowdown would otherwise be counted as the effect of the theme.
  await page.run("void (gaps.length = 0)");
  browser.platform.system.theme.source = "dark";
  // A few come in any case.
  await eventually(() => page.run("gaps.filter(gap => gap < 500).length > 10")).toBe(true);
  page.close();
});

test("a view that does not show never gets the keyboard", async () => {
  const field = (await person.at("main")).locator("input");
  await field.click();
  const view = browser.platform.pages.createView({});
  view.setVisible(false);
  window.addView(view);
  const { page } = view;
  await page.loadHtml("<textarea id=note autofocus></textarea><script>note.focus()</script>");
  // While it loads it may be given the keyboard, since it is about to show.
  await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
  // The application asks for the keyboard, then the page itself does, then nobody. One x is typed
  // after each, and all three belong in the main page's field.
  const attempts = [() => page.focus(), () => page.run("note.focus(); focus()"), () => {}];
  for (const attempt of attempts) {
    await attempt();
    await person.keyboard.type("x");
  }
  expect([await field.inputValue(), await page.run("note.value")]).toEqual(["xxx", ""]);
  page.close();
});

test("a press that a busy view takes in after it has gone out of sight leaves the keyboard where it is", async () => {
  const field = (await person.at("main")).locator("input");
  const view = await show(`<textarea id=note></textarea><script>
    onpointerdown = () => {
      for (const end = performance.now() + 500; performance.now() < end; );
    };
  </script>`);
  await view.page.run("note.focus()");
  await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
  // The test before leaves its text in this field.
  await field.fill("");
  // Not awaited, because the view's handler blocks it for 500 ms. The view is hidden and the main
  // page focused 100 ms into that, so the press is done with only when the view is out of sight.
  const press = person.window.mouse.click(20, 220);
  await wait(100);
  view.setVisible(false);
  window.page.focus();
  await press;
  // Leaves time for a late grab at the keyboard to happen before the key is typed.
  await wait(500);
  await person.keyboard.type("x");
  expect([await field.inputValue(), await view.page.run("note.value")]).toEqual(["x", ""]);
  view.page.close();
});

test("what is typed for a view that still loads waits until that has a field, also when it is clicked on", async () => {
  const { page } = await show(noteWith());
  page.focus();
  // While a view is not ready, a text field in the window's own page has the keyboard and keeps
  // what is typed. Seeing TEXTAREA here means that keys are being kept; IFRAME would mean that a
  // page gets them.
  await eventually(hasKeyboard).toBe("TEXTAREA");
  await person.keyboard.type("chào");
  // The frame is still marked as busy, and a click on it must not take the keyboard from the field
  // that keeps the keys.
  await person.window.locator("iframe[aria-busy]").click();
  await eventually(hasKeyboard).toBe("TEXTAREA");
  await person.keyboard.type(" cô");
  // Whoever closes it does not wait.
  let closes = 0;
  const items = [{ accelerator: "CmdOrCtrl+W", click: () => closes++ }];
  browser.platform.menus.set([{ label: "File", items }]);
  await person.keyboard.press("Control+w");
  await eventually(() => closes).toBe(1);
  // Only now does the page have a field with the focus, and both parts, typed before and after the
  // click, have to arrive in it as one text.
  await page.run("note.focus()");
  await eventually(() => page.run("note.value")).toBe("chào cô");
  page.close();
});

test("a click on a view that is just taking the keyboard leaves it there", async () => {
  const { page } = await show(`<textarea id=note></textarea><script>
    // The window waits for a moment in which the page has nothing to do.
    const { promise, resolve } = Promise.withResolvers();
    scheduler.postTask = () => promise;
  </script>`);
  page.focus();
  await page.run("note.focus()");
  await eventually(hasKeyboard).toBe("TEXTAREA");
  // Counts from here on how often the window's own field gets the focus back. It also blocks the
  // window's page for 300 ms, from a timer so that this call returns. The click below comes some
  // 100 ms into that, while the view is taking over.
  await person.window.evaluate(`{
    window.takenBack = 0;
    addEventListener("focusin", ({ target }) => (takenBack += target.tagName === "TEXTAREA"));
    setTimeout(() => {
      for (const end = performance.now() + 300; performance.now() < end; );
    });
  }`);
  // Ends the wait that the page's replaced `postTask` holds open, and so lets the view take the
  // keyboard.
  await page.run("resolve()");
  await wait(100);
  await person.window.mouse.click(20, 220);
  await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
  expect(await person.window.evaluate("takenBack")).toBe(0);
  page.close();
});

test("a view that is turned to once more while it takes over what was typed still gets every key", async () => {
  const { page } = await show(noteWith());
  page.focus();
  await eventually(hasKeyboard).toBe("TEXTAREA");
  await person.keyboard.type("a");
  // Listens before the note gets the focus, since the blur marks the start of the handover and a
  // listener added afterwards could miss it.
  const taken = person.window.evaluate(
    "new Promise(resolve => addEventListener('blur', () => resolve(), { once: true }))",
  );
  await page.run("note.focus()");
  await taken;
  // Asks for the keyboard a second time in the middle of the handover. The "a" typed before and
  // the "b" typed after must both arrive, in this order.
  page.focus();
  await eventually(hasKeyboard).toBe("IFRAME");
  await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
  await person.keyboard.type("b");
  await eventually(() => page.run("note.value")).toBe("ab");
  page.close();
});

test("an Enter that is pressed for a view is one in it once that shows, and means nothing before", async () => {
  const { page } = await show(
    noteWith(`
    // The window waits for a moment in which the page has nothing to do.
    const { promise, resolve } = Promise.withResolvers();
    scheduler.postTask = () => promise;`),
  );
  page.focus();
  // Also tells who has the keyboard: the window's own field has a string as its value, even when
  // empty, while a frame has no value at all.
  const kept = () => person.window.evaluate("document.activeElement.value");
  await eventually(kept).toBe("");
  await person.keyboard.press("Enter");
  expect(await kept()).toBe("\n");
  await page.run("note.focus()");
  // The first Enter was pressed before the page had a field and is dropped here. The second falls
  // into the handover, which `postTask` still holds open, and counts. The note therefore ends up
  // with one line break before the "a", not two.
  await eventually(kept).toBe("");
  await person.keyboard.press("Enter");
  await person.keyboard.type("a");
  await page.run("resolve()");
  await eventually(() => page.run("note.value")).toBe("\na");
  page.close();
});

test("what is typed after a page has asked for a view stays in the window until that has a frame", async () => {
  const main = await person.at("main");
  await main.locator("input").click();
  // The page tells the window that it has asked for a view. None exists yet, but the window's own
  // field must take the keyboard for it all the same.
  await main.evaluate("top.postMessage({ asks: true }, '*')");
  await eventually(hasKeyboard).toBe("TEXTAREA");
  await wait(100);
  // Tab would usually move the focus to another element. Here it has to stay in the field as a
  // character, which the note later receives as "\t".
  await person.keyboard.press("Tab");
  await person.keyboard.type("a");
  expect(await hasKeyboard()).toBe("TEXTAREA");

  const { page } = await show(noteWith());
  page.focus();
  await page.run("note.focus()");
  await eventually(() => page.run("note.value")).toBe("\ta");
  page.close();
});

test("what is typed after a form has asked for a view and closed is for that view, however busy the window is", async () => {
  // The request is marked with `opens`. Calling it has to be enough for the window to keep the
  // keys, without the message that the test above posts by hand.
  const open = { kind: "request", channel: "open", opens: true } as const;
  browser.platform.channels.handle("open", () => "opened");
  const asking = await browser.open(
    "<title>asking</title><button>+</button><dialog><input></dialog>",
    { bridge: { kind: "test", members: { open } } },
  );
  const at = await browser.personAt(asking);
  const main = await at.at("asking");
  await main.locator("button").click();
  await main.evaluate("document.querySelector('dialog').showModal()");
  // Blocks the window's own page for 500 ms, from a timer so that this call returns at once. The
  // request, the closing of the form and the keys are then sent without waiting for the window to
  // take the keyboard.
  await at.window.evaluate(`void setTimeout(() => {
    for (const end = performance.now() + 500; performance.now() < end; );
  })`);
  await main.evaluate("void tavri.open(), document.querySelector('dialog').close()");
  for (const key of ["a", "Enter", "b"]) await at.keyboard.press(key);

  const { page } = await show(noteWith(), asking);
  page.focus();
  await page.run("note.focus()");
  await eventually(() => page.run("note.value")).toBe("a\nb");
  asking.destroy();
});

test.each([
  ["a question is left", "Escape"],
  ["a file is chosen", "Enter"],
])(
  "a view that gets busy as it gets the keyboard has all that is typed after %s",
  async (_, key) => {
    // The alphabet four times over makes 104 letters, and neighbours always differ, so a lost key
    // or two in the wrong order show in the result. With 3 ms between them they take at least 312
    // ms, which lets them overlap with the 400 ms of work in the page.
    const words = "abcdefghijklmnopqrstuvwxyz".repeat(4);
    const view = await show(
      noteWith(`
    const { postTask } = scheduler;
    const work = () => { for (const end = performance.now() + 400; performance.now() < end; ); };
    // The window waits for a moment in which the page has nothing to do.
    scheduler.postTask = (...task) =>
      postTask.apply(scheduler, task).then(() => void setTimeout(work));`),
    );
    const { page } = view;
    await page.run("note.focus()");
    await eventually(() => person.window.locator("iframe[aria-busy]").count()).toBe(0);
    page.focus();
    // Waits until the view's frame itself has the keyboard. The dialog then takes it away, and the
    // view gets it a second time when the dialog closes, which is the moment under test.
    await eventually(() => person.window.evaluate("document.activeElement.className")).toBe("page");
    const path = join(browser.folder, "chosen.txt");
    writeFileSync(path, "");
    const { dialogs } = browser.platform;
    // Kept as a promise, since it settles only after the key that is pressed below; awaiting it
    // here would never end.
    const asked =
      key === "Enter"
        ? dialogs.open(window, { defaultPath: path })
        : dialogs.message(window, { kind: "question", message: "?", buttons: ["Có", "Không"] });
    const dialog = person.window.locator("dialog");
    await dialog.waitFor();
    if (key === "Enter") await dialog.getByRole("textbox", { name: "Tên tệp" }).fill(path);
    // On a busy computer keys come closely one after the other, and none waits until the last one has done its work.
    const presses = [person.keyboard.press(key)];
    // It looks for the file first.
    if (key === "Enter") await dialog.waitFor({ state: "detached" });
    for (const letter of words) {
      presses.push(person.keyboard.down(letter));
      await wait(3);
    }
    await Promise.all([asked, ...presses]);
    await eventually(() => page.run("note.value")).toBe(words);
    page.close();
  },
);

test("the content's width is the page's, also after a view has been too large", async () => {
  const other = await browser.open("", { width: 900, height: 700 });
  const view = await show("", other);
  view.setBounds({ x: 0, y: 0, width: 850, height: 650 });
  // The window shrinks to 700 while the view is still 850 wide and reaches beyond it. The first
  // check only waits until the change has been noticed; once the view is down to 300, the width
  // must be exactly 700.
  other.setBounds({ x: 0, y: 0, width: 700, height: 500 });
  await eventually(() => other.contentWidth()).toBeLessThan(800);
  view.setBounds({ x: 0, y: 0, width: 300, height: 300 });
  await eventually(() => other.page.run("innerWidth")).toBe(700);
  await eventually(() => other.contentWidth()).toBe(700);
  other.destroy();
});

test("a page with a bridge stays on its site, and no page comes by the window's powers", async () => {
  const own = await browser.open("<title>own</title>", { bridge: bridgeOf("x") });
  const asked = new Promise(resolve => own.page.navigating.once(resolve));
  // Nobody refuses this move, so it is not a listener that keeps the page on its site. The 0 at
  // the end is merely the result of the script.
  await own.page.run(`location = "${person.window.url()}"; 0`);
  await asked;
  // A move that went through would need a moment, and without the wait the old title would prove
  // nothing.
  await wait(300);
  expect(await own.page.run("document.title")).toBe("own");

  // The same site as the window's own page, and so the same process.
  const folder = join(browser.folder, "made");
  const question = {
    is: "question",
    number: 1,
    name: "makeFolder",
    args: [browser.folder, "made"],
  };
  // This page calls the function by which the window's own page reports, with a well-formed
  // question that would make a folder. The question is turned into JSON twice: once as the
  // payload, and once more as a string literal in the script.
  const server = createServer((_, response) =>
    response.end(`<!doctype html><title>stranger</title>
      <script>globalThis.tavriReport?.(${JSON.stringify(JSON.stringify(question))})</script>`),
  );
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { page } = await show("");
  // The host is the same and the port another. A port makes a different origin, but not a
  // different site.
  const address = `http://tavri.localhost:${(server.address() as AddressInfo).port}`;
  // Later, since a page that is gone cannot answer.
  await page.run(`setTimeout(() => { location = "${address}"; }); 0`);
  await person.at("stranger");
  await wait(300);
  // The window takes reports only from the script context of its own page, so the question goes
  // unanswered and no folder appears.
  expect(existsSync(folder)).toBe(false);
  server.close();
  page.close();
  own.destroy();
});

test("pages in one window neither read nor replace each other", async () => {
  const { page } = await show("<title>view</title>");
  // Run in the view with `parent.` in front of them: the first reads the main page, the second
  // replaces it, and the third replaces the window's own page.
  const attempts = [
    "frames[0].document.title",
    "frames[0].location = 'about:blank'",
    "location = '/'",
  ];
  const outcomes = await page.run(
    `${JSON.stringify(attempts)}.map(attempt => {
      try { return new Function("parent", "return parent." + attempt)(parent); }
      catch (error) { return error.name; }
    })`,
  );
  // An attempt that succeeded would show up here with its value instead of the name of an error.
  expect(outcomes).toEqual(attempts.map(() => "SecurityError"));
  expect(await window.page.run("document.title")).toBe("main");
  page.close();
});

test("a page that crashes takes no other with it, and comes back as the same page", async () => {
  const around = await browser.open("<title>around</title>");
  const { page } = await show("<title>view</title>", around);
  const { id } = page;
  // Listens before the restart, because the page is reported as gone while that is under way.
  const gone = new Promise(resolve => page.gone.once(resolve));
  const back = page.restart();
  expect(await gone).toMatchObject({ reason: "crashed" });
  await back;
  // Whoever holds the page can go on using it: the object and its id are the same, and only the
  // document has been loaded again.
  expect([await page.run("document.title"), page.id, page.isDestroyed()]).toEqual([
    "view",
    id,
    false,
  ]);
  expect(await around.page.run("document.title")).toBe("around");
  around.destroy();
});

test("pages go to other documents only when nobody objects, and never open windows", async () => {
  const asked: string[] = [];
  const refused: string[] = [];
  let loads = 0;
  const stops = [
    window.page.navigating.on(to => {
      asked.push(to.address);
      to.refuse();
    }),
    window.page.windowRefused.on(address => refused.push(address)),
    window.page.loadStarted.on(() => loads++),
  ];
  const frame = await person.at("main");
  // The plain click asks the listener, which refuses. The link with a target, the click with Shift
  // and `open` below would each need a new window, so they are refused without asking and make up
  // the three addresses.
  await frame.click("#away");
  await frame.click("#outside");
  await frame.click("#away", { modifiers: ["Shift"] });
  // A new fragment and added text stay within the document, so they neither ask nor count as a
  // load.
  await window.page.run(
    "open('/new'); location.hash = 'moved'; document.body.append('still here')",
  );
  await eventually(() => refused.length).toBe(3);
  const { origin } = new URL(await window.page.run<string>("location.href"));
  expect(asked).toEqual(["http://elsewhere.example/"]);
  expect(refused).toEqual([
    "http://outside.example/",
    "http://elsewhere.example/",
    `${origin}/new`,
  ]);
  expect([loads, person.window.context().pages().length]).toEqual([0, 1]);
  for (const stop of stops) stop();

  // The listeners are gone, so nobody objects and a click on the same link now goes through.
  await window.page.run(`document.querySelector("#away").href = "/~text?again"`);
  await frame.click("#away");
  await eventually(() => window.page.run("location.search")).toBe("?again");
});

test("the browser's keys leave the page alone, and the menu's keys work on every page", async () => {
  const { page } = await show("<title>view</title><textarea></textarea>");
  const field = (await person.at("view")).locator("textarea");
  const begun = Date.now();
  const chosen: (Window | undefined)[] = [];
  const click = (on: Window | undefined) => void chosen.push(on);
  browser.platform.menus.set([{ label: "File", items: [{ accelerator: "CmdOrCtrl+W", click }] }]);

  await field.click();
  const clickedAt = browser.platform.pages.lastPress();
  await person.keyboard.type("một hai");
  // A browser would use these to reload, open tabs or windows, go back, print, save or show its
  // tools. Had one of them reloaded or left the page, the text in the field would be lost.
  const keys =
    "F5 Control+r Control+Shift+r Control+t Control+n Alt+ArrowLeft Control+p Control+s F12";
  for (const key of keys.split(" ")) await person.keyboard.press(key);
  await person.keyboard.press("Control+w");
  await eventually(() => chosen).toEqual([window]);
  expect(await field.inputValue()).toBe("một hai");
  expect(browser.platform.pages.focused()).toBe(page);
  expect(browser.platform.windows.focused()).toBe(window);
  // Sorting must change nothing: the start of the test, the click, the last press and the present
  // moment are already in order.
  const presses = [begun, clickedAt, browser.platform.pages.lastPress(), Date.now()];
  expect(presses).toEqual(presses.toSorted((one, other) => one - other));

  // Keys of the text are nobody else's.
  await person.keyboard.press("Control+a");
  await person.keyboard.press("Control+x");
  expect(await field.inputValue()).toBe("");
  page.close();
});

test("keys of one kind of page leave the others theirs, and the menu is for the mouse and for keys", async () => {
  const { menus } = browser.platform;
  const own = await browser.open("<title>own</title><input>", { bridge: bridgeOf("x") });
  let undone = 0;
  const undo = { label: "Undo", accelerator: "CmdOrCtrl+Z", click: () => undone++ };
  const file = { label: "File", items: [{ label: "Open" }] };
  // `keysIn` on "Edit" also covers the item within it, since a menu that does not count is not
  // searched further. "about" is not shown in the menu, which leaves "File" first and "Edit"
  // second.
  menus.set([{ role: "about" }, file, { label: "Edit", keysIn: "test", items: [undo] }]);
  const left = [];
  for (const [at, title] of [
    [await browser.personAt(own), "own"],
    [person, "main"],
  ] as const) {
    const field = (await at.at(title)).locator("input");
    await field.click();
    await field.evaluate(input => Object.assign(input, { value: "" }));
    await at.keyboard.type("a");
    await at.keyboard.press("Control+z");
    left.push(await field.inputValue());
  }
  // In the page with the bridge the menu takes Control+z, so the "a" stays and `undone` becomes 1.
  // In the main page the key is left to the field, which undoes the typing.
  expect([left, undone]).toEqual([["a", ""], 1]);

  // Chosen with the mouse, the item works for the main page too, because `keysIn` restricts only
  // the keys.
  menus.popUp(window.page, { x: 100, y: 20 });
  await person.window.getByRole("menuitem", { name: "Edit" }).click();
  await person.window.getByRole("menuitem", { name: "Undo" }).click();
  await eventually(() => undone).toBe(2);

  menus.popUp(window.page, { x: 100, y: 20 });
  await person.window.getByRole("menuitem").first().waitFor();
  // Down goes from "File" to "Edit", Right opens it, Left closes it, Right opens it again, and
  // Enter chooses "Undo".
  for (const key of ["ArrowDown", "ArrowRight", "ArrowLeft", "ArrowRight", "Enter"])
    await person.keyboard.press(key);
  await eventually(() => undone).toBe(3);
  own.destroy();
});

test("links can be dropped into a text, and nothing beside its place", async () => {
  const { page } = await show("<p>text</p><textarea></textarea>");
  // `dispatchEvent` returns after the listeners have run, so `defaultPrevented` already tells
  // whether the drop was stopped. `add` takes either a text with its type or a file alone, hence
  // the two shapes of content.
  const taken = await page.run(`(() => {
    const drop = (content, on) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(...content);
      const event = new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true });
      document.querySelector(on).dispatchEvent(event);
      return event.defaultPrevented ? "stopped" : "free";
    };
    const link = ["http://a.example/", "text/uri-list"];
    const file = [new File([], "a.docx")];
    return [drop(link, "p"), drop(file, "p"), drop(link, "textarea"), drop(file, "textarea")];
  })()`);
  expect(taken).toEqual(["stopped", "stopped", "free", "stopped"]);
  page.close();
});

test("a window closes when its listeners agree, and takes its pages with it", async () => {
  const other = await browser.open("<title>closing</title>");
  const atOther = await browser.personAt(other);
  let asked = 0;
  let closed = 0;
  const refuse = (close: Refusable) => {
    asked++;
    close.refuse();
  };
  const stop = other.closing.on(refuse);
  other.closed.on(() => closed++);
  // Closes the window as the user's button does, with the question before unloading. That reaches
  // the listener by way of the browser, so it has to be waited for, whereas `close` below asks at
  // once.
  await atOther.window.close({ runBeforeUnload: true });
  await eventually(() => asked).toBe(1);
  other.close();
  expect([asked, closed, await other.page.run("document.title")]).toEqual([2, 0, "closing"]);

  stop();
  await atOther.window.close({ runBeforeUnload: true });
  await eventually(() => closed).toBe(1);
  expect([other.isDestroyed(), other.page.isDestroyed()]).toEqual([true, true]);
  // Holds only while the tests before this one destroy the windows they open.
  expect(browser.platform.windows.all()).toEqual([window]);
});

test("a window that crashes is closed, not left behind without life", async () => {
  const other = await browser.open("<title>crashing</title>");
  const atOther = await browser.personAt(other);
  const closed = new Promise<void>(resolve => other.closed.once(resolve));
  // This address makes the browser crash the window's own page. The navigation cannot succeed, so
  // its error is dropped.
  atOther.window.goto("chrome://crash").catch(() => {});
  await closed;
  expect(other.page.isDestroyed()).toBe(true);
  // `closed` is emitted without waiting for the browser, whose window may go a little later.
  await eventually(() => atOther.window.isClosed()).toBe(true);
});

test("the application loads a page anew, also one that objects to leaving", async () => {
  const { page } = await show("<title>first</title><input>");
  let closing = 0;
  // The page's objection must not be taken for the close button of the window, which is asked
  // through the same kind of dialog.
  const stop = window.closing.on(() => closing++);
  await page.run("onbeforeunload = () => 'unsaved'; 0");
  // Browsers heed `beforeunload` only in a page that the user has interacted with, so something
  // has to be typed.
  await (await person.at("first")).locator("input").fill("typed");
  const file = join(browser.folder, "second.html");
  writeFileSync(file, "<title>second</title>");
  // The second round differs from the first only in its fragment. A browser could treat that as a
  // move within the document, yet `loadFile` has to finish then too.
  for (const fragment of ["a", "b"]) {
    await page.loadFile(file, { query: { mode: "tab" }, fragment });
    expect(await page.run("document.title + location.search + location.hash")).toBe(
      `second?mode=tab#${fragment}`,
    );
  }
  expect(closing).toBe(0);
  stop();
  page.close();
});

test("a page that does not load says why", async () => {
  const { page } = await show("<title>view</title>");
  const codes: number[] = [];
  // A failure is told in two ways, by the rejected promise and by this event with its code, so two
  // failed loads leave two codes.
  page.loadFailed.on(failure => codes.push(failure.code));
  await expect(page.loadFile("/nowhere/index.html")).rejects.toThrow("ERR_FILE_NOT_FOUND");
  await expect(page.loadAddress("http://localhost:9/")).rejects.toThrow("ERR_");
  expect(codes).toHaveLength(2);
  page.close();
});
