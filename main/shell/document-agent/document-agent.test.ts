/*
 * Plays both ends of a question to a document: the main page asks through the "doctabs" channels,
 * and a document's page answers as its agent would. Fake time drives the limits for silence and
 * opening, and the messages sent to either page are what the tests compare. A document counts as
 * open only after its page has said so, which decides how long its agent may stay silent.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { documentAgentMembers } from "../../../bridge/document-agent.ts";
import type { MemoryPage } from "../../../platform/memory/pages.ts";
import { memoryWindow } from "../tabs/testing.ts";
import { handedOffRequests, registerDocumentAgent, waitForAgentEvent } from "./index.ts";

let main: ReturnType<typeof memoryWindow>;
// The clock is replaced before any question is put, so that the timers for silence are fake ones
// as well.
beforeEach(() => {
  vi.useFakeTimers();
  main = memoryWindow(undefined, {}, { kind: "test", members: { agent: documentAgentMembers } });
  registerDocumentAgent();
});
afterEach(() => {
  vi.useRealTimers();
});

const ask = (channel: string, ...args: unknown[]) =>
  main.platform.channels.ask(main.window.page, channel, ...args);
/**
 * Tests share one id by default. The record of questions outlives a test, but a question for
 * another page under the same id first ends the old one, with its timer and watches.
 */
const question = (id = "req_1") => ask("doctabs:ask", id, "Tóm tắt", "c1", [], []);
/** What the main page has been sent since the last call. */
const heard = () => main.window.page.sent.splice(0).map(({ values: [value] }) => value);
/**
 * The new document becomes the active one, yet is not open for its agent until isOpen is called.
 */
function openDocument(): MemoryPage {
  main.tabs.open("docs");
  return main.views.at(-1)?.page as MemoryPage;
}
const isOpen = (page: MemoryPage) => main.platform.channels.tell(page, "dunmo:agent-opened");
const says = (page: MemoryPage, event: string, data: unknown = {}) =>
  main.platform.channels.tell(page, "dunmo:agent-event", { requestId: "req_1", event, data });

// The null reply is what tells the chat to answer by itself.
test("a document without an agent leaves the question to Pirro", async () => {
  main.tabs.open("threed");
  expect(await question()).toBeNull();
  expect(main.views[0]?.page.sent).toEqual([]);
});

// With neither an asked page nor an active document, there is nowhere to send the stop.
test("without an open document nothing is asked", async () => {
  expect([await question(), await ask("doctabs:cancel", "req_1")]).toEqual([null, false]);
  expect(await ask("doctabs:navigate", 1)).toBe(false);
});

test("the question reaches the active document with what belongs to it", async () => {
  const page = openDocument();
  const file = (path: string) => ({ path, name: "a.md", ext: "md", sizeBytes: 3 });
  // Files without a path go before the first five are taken. Six remain here, so "b.md" and the
  // files 1 to 4 stay and the fifth is cut. What "b.md" lacks is filled in: the name from its
  // path, an empty extension and a size of 0.
  const files = [{ name: "no path" }, { path: "C:\\x\\b.md" }, ..."12345".split("").map(file)];
  const history = [{ role: "user", content: [{ type: "text", text: "Chào" }, { type: "image" }] }];
  expect(await ask("doctabs:ask", "req_1", "Hỏi", "c1", files, history)).toEqual({
    kind: "docs",
    accepted: true,
  });
  expect(page.sent).toEqual([
    {
      channel: "dunmo:agent-ask",
      values: [
        {
          requestId: "req_1",
          text: "Hỏi",
          conversationId: "c1",
          attachments: [
            { path: "C:\\x\\b.md", name: "b.md", ext: "", sizeBytes: 0 },
            ..."1234".split("").map(file),
          ],
          history: [{ role: "user", content: "Chào" }],
        },
      ],
    },
  ]);
});

// The page that holds the question comes before the active tab; otherwise the stop would go to the
// wrong document and the first agent would go on.
test("a stop reaches the document that was asked, whichever is active by now", async () => {
  const page = openDocument();
  await question();
  main.tabs.open("threed");
  await ask("doctabs:cancel", "req_1");
  expect(page.sent.at(-1)).toEqual({ channel: "dunmo:agent-cancel", values: ["req_1"] });
});

// Asking again under the same id starts the 3 seconds anew: put at 0 and at 2000, the question
// runs out at 5000. The cancel at 2000 leaves that timer running, so 4999 is still quiet. The page
// gets two stops, one from the user and one from the timer.
test("an agent that stays silent for 3 seconds is stopped and reported once, also after a cancel", async () => {
  const page = openDocument();
  isOpen(page);
  await question();
  await vi.advanceTimersByTimeAsync(2000);
  await question();
  expect(await ask("doctabs:cancel", "req_1")).toBe(true);
  await vi.advanceTimersByTimeAsync(2999);
  expect(heard()).toEqual([]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(heard()).toMatchObject([
    { requestId: "req_1", event: "error", data: { code: "no_agent" } },
  ]);
  const stops = page.sent.filter(({ channel }) => channel === "dunmo:agent-cancel");
  expect(stops).toHaveLength(2);
});

// An unopened document has 20 seconds. Opening at 15,000 puts the question again with 3 seconds
// for the answer, hence 18,000. After a stop there is nothing left to put again, so the count
// stays at one.
test.each([
  { what: "is asked again once it is open", openAfter: 15_000, asks: 2, reportedAfter: 18_000 },
  { what: "is not, once the user has stopped it", openAfter: 15_000, isStopped: true, asks: 1 },
  { what: "is given up when it does not open", asks: 1, reportedAfter: 20_000 },
])("a question to a document that still opens $what", async story => {
  const { openAfter, isStopped, asks, reportedAfter } = story;
  const page = openDocument();
  await question();
  // This error is held back while the document still opens; passing it on would end the turn too
  // early.
  says(page, "error", { code: "not_ready" });
  if (isStopped) await ask("doctabs:cancel", "req_1");
  await vi.advanceTimersByTimeAsync(openAfter ?? 0);
  if (openAfter) isOpen(page);
  expect(page.sent.filter(({ channel }) => channel === "dunmo:agent-ask")).toHaveLength(asks);
  if (!reportedAfter) return;
  await vi.advanceTimersByTimeAsync(reportedAfter - (openAfter ?? 0) - 1);
  expect(heard()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(heard()).toMatchObject([{ event: "error", data: { code: "no_agent" } }]);
});

// The first delta stops the timer for silence, so 5 seconds bring no further report. From then on
// "not_ready" is an ordinary error: it reaches the main page and ends the question.
test("the agent's events reach the main page as they are, from the document that was asked only", async () => {
  const another = openDocument();
  const page = openDocument();
  await question();
  says(another, "delta", { text: "not asked" });
  says(page, "delta", { text: "a" });
  says(page, "error", { code: "not_ready" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(heard()).toMatchObject([{ event: "delta", data: { text: "a" } }, { event: "error" }]);
  // This page has no tab and was never asked, so its event is dropped.
  const stranger = main.platform.pages.createView(page.settings).page;
  says(stranger, "delta");
  expect(heard()).toEqual([]);
});

test("a request handed over by the assistant waits unseen until the agent is ready", async () => {
  const page = openDocument();
  // A handed-over request is known by this map alone until an event that is passed on starts the
  // watch over its page.
  handedOffRequests.set("req_1", page);
  const waits = [waitForAgentEvent("req_1", 900), waitForAgentEvent("req_1", 900)];
  says(page, "error", { code: "busy" });
  // One event wakes everybody who waits for the request, and whoever comes later needs the next
  // one.
  expect(await Promise.all(waits)).toMatchObject([{ event: "error" }, { event: "error" }]);
  const late = waitForAgentEvent("req_1", 900);
  await vi.advanceTimersByTimeAsync(900);
  expect(await late).toBeNull();
  expect(heard()).toEqual([]);
  // Only an event that ends the request takes it off the map; "busy" left it there to be tried
  // again.
  says(page, "done");
  expect(heard()).toMatchObject([{ event: "done" }]);
  expect(handedOffRequests.size).toBe(0);
});

// Numbers count from zero and must be whole; a text only has to hold more than blanks.
test.each([
  [0, true],
  [-1, false],
  [2.5, false],
  [" ", false],
  ["sheetnav://Sheet1!A1", true],
  [null, false],
])("a document goes to %j: %s", async (place, accepted) => {
  const page = openDocument();
  expect(await ask("doctabs:navigate", place)).toBe(accepted);
  expect(page.sent).toEqual(accepted ? [{ channel: "dunmo:agent-navigate", values: [place] }] : []);
});

test.each([
  ["closes", (page: MemoryPage) => page.close()],
  ["crashes", (page: MemoryPage) => page.restart()],
])("a turn whose document %s ends with an error, unless it was done", async (_, lose) => {
  // Both rounds use the same id with a new document. "done" removes the watches on the page, so
  // losing it afterwards is silent, while after "delta" they still report the loss.
  for (const last of ["delta", "done"]) {
    const page = openDocument();
    await question();
    says(page, "status");
    says(page, last);
    // Empties the list, so that what follows comes from the loss alone.
    heard();
    lose(page);
    expect(heard()).toMatchObject(last === "done" ? [] : [{ requestId: "req_1", event: "error" }]);
  }
});
