/*
 * Runs real room clients against a real room server, with small pages whose document is only a
 * list of texts. A page types into a queue, the room sends the steps back as commits, and only
 * then do they stand in the document, so a test reads the outcome from `seen` by polling. A line
 * between page and server can be cut, mended or slowed to play a bad network. Where time matters
 * only some of the clocks are faked, since the sockets need the others to go on.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { CoworkRoomServer } from "../../../../main/work/cowork/room/server.ts";
import { type Line, startLine } from "../../../../services/line.ts";
import { RoomClient, type RoomClientOptions, type RoomState } from "./room-client.ts";
import type { SharedWork } from "./shared-work.ts";

let server: CoworkRoomServer;
const rooms: RoomClient[] = [];
async function startServer() {
  server = new CoworkRoomServer();
  await server.start();
}
beforeEach(startServer);
// The rooms leave before their server stops, and `splice` empties the list, so the next test
// starts without them.
afterEach(() => {
  for (const room of rooms.splice(0)) room.leave();
  return server.stop();
});

/**
 * Reads `server` at each call, so a page that asks again after a restart gets the port and token
 * of the server that runs then.
 */
const ticket = () => ({ port: server.port, phong: "p", token: server.tokenChoPhong("p") });

/** A page whose document is a list, to which each step adds a text. */
function page(doc: unknown[], options: Partial<RoomClientOptions> = {}) {
  // Steps typed but not yet confirmed. The client is handed this very array, so it sees what is
  // added later.
  const typed: string[] = [];
  const seen = { doc, state: "joining" as RoomState, others: 0, failure: "" };
  const work: SharedWork = {
    begin({ base, log }) {
      // The room's base replaces the page's own document; without one the page keeps what it has.
      // The steps of the log follow in either case.
      seen.doc = [...((base as unknown[]) ?? seen.doc), ...log.flatMap(({ steps }) => steps)];
    },
    async receive(commits, own) {
      // Takes a turn of the event loop, so more can be typed or arrive while commits are being
      // received.
      await new Promise(resolve => setTimeout(resolve));
      for (const { steps, cid } of commits) {
        seen.doc.push(...steps);
        // A confirmed commit of its own takes as many steps off the front of the queue as it
        // holds; what was typed since stays for the next one.
        if (cid === own) typed.splice(0, steps.length);
      }
    },
    unconfirmed: () => typed,
    base: () => seen.doc,
  };
  const room = new RoomClient({
    ticket: async () => ticket(),
    hasReplaced: async () => false,
    isNewest: async () => true,
    joined() {},
    work,
    changed: (state, people) => Object.assign(seen, { state, others: people.length }),
    failed: error => Object.assign(seen, { failure: (error as Error).message }),
    ...options,
  });
  rooms.push(room);
  const type = (...steps: string[]) => {
    typed.push(...steps);
    room.flush();
  };
  const is = (wanted: Partial<typeof seen>) => expect.poll(() => seen).toMatchObject(wanted);
  return { seen, work, room, type, is };
}

test("pages that type at once end with one document, and see each other come and go", async () => {
  const first = page(["title"]);
  await first.is({ state: "inside" });
  const second = page(["older copy"]);
  await second.is({ state: "inside", doc: ["title"], others: 1 });
  first.type(...Array.from({ length: 1500 }, (_, i) => `a${i}`));
  for (let i = 0; i < 20; i++) second.type(`b${i}`);
  // One title, 1500 steps from the first page and 20 from the second make 1521. How the two mix is
  // not fixed, so the second document is compared with the first, not with a written list.
  await expect.poll(() => first.seen.doc.length).toBe(1521);
  await second.is({ doc: first.seen.doc });
  second.room.leave();
  await first.is({ others: 0 });
});

test("what is typed while the room is away is sent when it is back", async () => {
  const alone = page([]);
  alone.type("before");
  await alone.is({ doc: ["before"] });
  await server.stop();
  await alone.is({ state: "away" });
  alone.type("meanwhile");
  // The page has to find its way to the new server by a fresh ticket, and "before" must be there
  // once, neither lost nor doubled.
  await startServer();
  await alone.is({ state: "inside", doc: ["before", "meanwhile"] });
});

/**
 * The second text is typed a turn later, and then the clock jumps 1001 ms, just over the second in
 * which an answer is due.
 */
const typeAndWait = (type: (...words: string[]) => void) => {
  type("hers");
  setTimeout(() => {
    type("hers");
    vi.setSystemTime(Date.now() + 1001);
  });
};

test.each<[string, boolean[], number, (type: (...words: string[]) => void, line: Line) => void]>([
  [
    "what comes counts as missed until the room has all that was written while the line was broken",
    [true, false],
    0,
    (type, line) => {
      line.cut();
      type(...Array(1001).fill("hers"));
      line.mend();
    },
  ],
  ["and without an answer for a second", [true, false], 0, typeAndWait],
  ["but not on a line that is always slow", [false, false], 1001, typeAndWait],
])("%s", async (_, missed, answerMs, write) => {
  const line = await startLine(() => server.port);
  onTestFinished(() => line.close());
  // Only the date is faked: timers still run, so the line and the sockets work while the clock
  // jumps.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const colleague = page([]);
  await colleague.is({ state: "inside" });
  const { send } = WebSocket.prototype;
  // Changes just the next call that is sent: the clock moves on by `answerMs` right after it, so
  // its answer seems to have taken that long. With 1001 the page has learned that its line is
  // slow, and a late answer later on no longer counts as a break.
  vi.spyOn(WebSocket.prototype, "send").mockImplementationOnce(function (this: WebSocket, call) {
    send.call(this, call);
    vi.setSystemTime(Date.now() + answerMs);
  });
  const own = page([], { ticket: async () => ({ ...ticket(), port: line.port }) });
  await own.is({ state: "inside" });
  colleague.type("before");
  await own.is({ doc: ["before"] });
  // What a colleague writes is there before the rest of hers.
  line.delayMs = 30;
  const { receive } = own.work;
  const areMissed: boolean[] = [];
  // Each delivery with a commit of its own makes the colleague write once, and each delivery
  // without one notes whether it counted as missed. Two values thus stand for two rounds: the
  // first still within the gap, the second after it.
  own.work.receive = async (commits, cid, isMissed) => {
    await receive(commits, cid, isMissed);
    if (commits.some(commit => commit.cid === cid)) colleague.type("theirs");
    else areMissed.push(isMissed);
  };
  write(own.type, line);
  await expect.poll(() => areMissed).toEqual(missed);
});

test.each([
  ["again when others have written meanwhile", ["theirs"], 1],
  ["once when nobody else has", [], 0],
])("a page that saves while it is away does so %s", async (_, theirs, times) => {
  const line = await startLine(() => server.port);
  onTestFinished(() => line.close());
  const joined = vi.fn();
  const colleague = page([]);
  const own = page([], { ticket: async () => ({ ...ticket(), port: line.port }), joined });
  colleague.type("before");
  await own.is({ doc: ["before"] });
  line.cut();
  await own.is({ state: "away" });
  colleague.type(...theirs);
  await colleague.is({ doc: ["before", ...theirs] });
  // Saved while the line is cut, at the version this page knows, which lacks what the colleague
  // wrote meanwhile.
  await own.room.noteSave("hash", own.room.version);
  line.mend();
  own.type("hers");
  await colleague.is({ doc: ["before", ...theirs, "hers"] });
  // Counting waits until the page has caught up; before that, no calls would prove nothing. In the
  // case without others, zero also covers the first entry into the room.
  await expect.poll(() => own.room.hasAll).toBe(true);
  expect(joined).toHaveBeenCalledTimes(times);
});

test("whoever was invited tries until the gateway gives the others' room, and goes into no other", async () => {
  // First a failure that may pass, then a room without a `url`. An awaited guest has to get beyond
  // both, which the emptied list shows, and enter only the room that the later tickets name by
  // `url`.
  const answers = [Promise.reject(new Error("503")), ticket()];
  const guest = page(["word"], {
    isAwaited: true,
    ticket: async () => answers.shift() ?? { ...ticket(), url: `ws://127.0.0.1:${server.port}` },
  });
  await guest.is({ state: "inside", failure: "" });
  expect(answers).toEqual([]);
  expect(guest.room.isOnThisComputer).toBe(false);
});

test("a refusal, and a step that no frame holds, end the visit with their reason", async () => {
  await page([], { ticket: async () => ({ ...ticket(), token: "wrong" }) }).is({
    state: "outside",
    failure: "token sai",
  });
  // Unlike the 503 above, this code ends the visit even for a guest who is awaited and would
  // otherwise go on trying.
  const noRight = Object.assign(new Error("no right"), { code: "MAY_NOT_WRITE" });
  await page([], { isAwaited: true, ticket: () => Promise.reject(noRight) }).is({
    state: "outside",
    failure: "no right",
  });
  const heavy = page([]);
  // Each of these letters takes three bytes in UTF-8, so six million of them make 18 million
  // bytes.
  heavy.type("ệ".repeat(6_000_000));
  await heavy.is({ state: "outside", failure: "tooLarge" });
});

test("a page knows whose file holds all that it shows", async () => {
  const [first, second] = [page([]), page([])];
  first.type("a");
  await second.is({ doc: ["a"] });
  expect(second.room.filesWithAll).toEqual([]);
  await first.room.noteSave("hash", first.room.version);
  await expect.poll(() => second.room.filesWithAll).toEqual(["hash"]);
  second.type("b");
  // Checked without polling: typing alone empties the list at once, before the room has answered.
  expect(second.room.filesWithAll).toEqual([]);
  await first.is({ doc: ["a", "b"] });
  expect(first.room.filesWithAll).toEqual([]);
});

test("whoever loses the right to write while she is there leaves within a minute", async ({
  onTestFinished,
}) => {
  vi.useFakeTimers({ toFake: ["setInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  // There is one ticket to enter with; every later request is refused. The minute of faked
  // intervals must therefore bring another request, though the connection itself never broke.
  const tickets = [{ ...ticket(), url: `ws://127.0.0.1:${server.port}` }];
  const noRight = Object.assign(new Error("no right"), { code: "MAY_NOT_WRITE" });
  const guest = page([], { ticket: async () => tickets.pop() ?? Promise.reject(noRight) });
  await guest.is({ state: "inside" });
  await vi.advanceTimersByTimeAsync(60_000);
  await guest.is({ state: "outside", failure: "no right" });
});

test("a page whose words get no answer says so, until one comes", async ({ onTestFinished }) => {
  const line = await startLine(() => server.port);
  onTestFinished(() => line.close());
  vi.useFakeTimers({ toFake: ["setInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const alone = page([], { ticket: async () => ({ ...ticket(), port: line.port }) });
  await alone.is({ state: "inside" });
  // The delay runs on real timers, as `setTimeout` is not faked, while the 15 seconds of intervals
  // pass much faster. The page is thus away, with an empty document, before the answer arrives.
  line.delayMs = 500;
  alone.type("a");
  await vi.advanceTimersByTimeAsync(15_000);
  await alone.is({ state: "away", doc: [] });
  await alone.is({ doc: ["a"] });
  // After the late answer the intervals go on for 5 seconds more, and with that the page counts as
  // inside again.
  await vi.advanceTimersByTimeAsync(5000);
  await alone.is({ state: "inside" });
});
