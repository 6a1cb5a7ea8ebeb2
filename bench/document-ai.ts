/*
 * Measures three waits one after another, each against a limit: a piece of a streamed answer, a
 * co-work step that reaches ten members, and the reading of the project list with a timeline.
 * `usualWorst` does the timing for all three, and building up the data stays outside its clock.
 * The co-work server and the project store share one temporary folder, which is removed at the
 * end.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync, utimesSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { scriptedServer } from "../main/assistant/testing.ts";
import { defaultAiSettings } from "../main/docs-main/ai/settings.ts";
import { streamTurn } from "../main/docs-main/ai/turns.ts";
import { ProjectStore } from "../main/docs-main/projects/store.ts";
import { CoworkRoomServer } from "../main/work/cowork/room/server.ts";
import { connect } from "../main/work/cowork/testing.ts";
import { report } from "./common/measure.ts";

/** What a user waits for beside a document: the pieces of an answer, the edits of others, the list of projects. */

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-document-ai-"));

/** The time that 19 of 20 runs stay under. */
async function usualWorst(runs: number, run: (i: number) => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < runs; i++) {
    const start = performance.now();
    await run(i);
    times.push(performance.now() - start);
  }
  // For 40 runs the index is 38, the second longest time; for 2000 it is 1900.
  return times.sort((a, b) => a - b)[Math.floor(runs * 0.95)] ?? 0;
}

async function streamedPiece(): Promise<number> {
  const opened = Promise.withResolvers<ServerResponse>();
  // The response is handed over still open, so that the pieces can be written by hand below.
  const provider = await scriptedServer(() => opened.resolve);
  const settings = defaultAiSettings();
  settings.providers.dunmo = { apiKey: "k", model: "m", baseUrl: provider.url };
  let arrived = () => {};
  // Not awaited yet: the response stays open until `response.end()` further down, and the pieces
  // must be written before that.
  const turn = streamTurn({ requestId: "r", settings, system: "", messages: [] }, ({ type }) => {
    if (type === "delta") arrived();
  });
  const response = await opened.promise;
  const time = await usualWorst(
    2000,
    () =>
      new Promise<void>(resolve => {
        // Set before the write, so that the delta finds the resolver of its own run; the next
        // piece is written only after this one has arrived.
        arrived = resolve;
        response.write('data: {"choices":[{"delta":{"content":"chữ "}}]}\n\n');
      }),
  );
  response.end();
  await turn;
  provider.close();
  return time;
}

async function stepToTenMembers(): Promise<number> {
  const server = new CoworkRoomServer({ khoLog: folder });
  const { port, token } = await server.start();
  const url = `ws://127.0.0.1:${port}`;
  const host = await connect(url);
  const members = [host, ...(await Promise.all(Array.from({ length: 9 }, () => connect(url))))];
  host.say({ t: "vao", phong: "p", tu: 0, token });
  await once(host.socket, "message");
  host.say({ t: "base", doc: "a".repeat(10_000_000), tai: 0 });
  await host.next("init");
  // The guests enter after the host has given the base, and each waits for its `init`, so that
  // loading the 10 MB does not fall into the timed steps.
  for (const guest of members.slice(1)) {
    guest.say({ t: "vao", phong: "p", tu: 0, token });
    await guest.next("init");
  }
  const time = await usualWorst(1000, base => {
    // One step per run, and all ten members see it before the next, so the run number can serve as
    // `base`; run 23 is sent by `members[3]`.
    members[base % 10]?.say({ t: "steps", base, steps: [{ at: base, text: "chữ" }], cid: "c" });
    return Promise.all(members.map(member => member.next("commit")));
  });
  await server.stop();
  return time;
}

/** Fifty projects; 500 chats of 200 messages, an hour apart, lie in one of them. */
function listAndTimeline(): Promise<number> {
  const store = new ProjectStore(folder);
  for (let i = 1; i < 50; i++) store.createProject(`Tổ ${i}`);
  for (let i = 0; i < 500; i++) {
    const time = new Date(Date.now() - i * 3_600_000);
    const place = { projectId: "default", chatId: `c${i}` };
    for (let n = 1; n <= 200; n++) {
      const role = n === 200 ? "assistant" : "user";
      store.chats.appendChatMessage(place, {
        role,
        text: "chữ ".repeat(30),
        ts: time.toISOString(),
      });
    }
    // Written just now, the files would all look new; this gives them the age of their messages.
    utimesSync(join(folder, "projects", "default", "chats", `c${i}.jsonl`), time, time);
  }
  return usualWorst(40, async () => [
    store.listProjectsSummary(),
    store.getProjectTimeline("default"),
  ]);
}

report("a streamed piece from the provider to its channel", await streamedPiece(), 5, " ms");
report("a stored co-work step to ten members", await stepToTenMembers(), 5, " ms");
report("the list of projects and a timeline", await listAndTimeline(), 100, " ms");
rmSync(folder, { recursive: true, force: true });
