// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ConversationCache, PublicSession } from "../../bridge/records/index.ts";
import { testBridge } from "../testing/bridge.ts";
import { keepConversations } from "./keep-conversations.ts";
import { createAppStore } from "./store.ts";

/**
 * With no loggedIn here, no account claims the conversation, so it can be compared with the cached
 * one unchanged.
 */
const auth = {} as PublicSession;
const conversation = { id: "c_1", title: "Cũ", pinned: false, last_message_at: 1 };
const message = {
  id: "u_1",
  role: "user",
  content: "Chào “cô”",
  citations: [],
  tables: [],
  charts: [],
};
/**
 * Two messages in one thread need a comma between them and c_2 needs an empty list, so the
 * hand-built JSON is tried with both.
 */
const cached = {
  conversations: [conversation],
  messagesByConv: { c_1: [message, { ...message, id: "u_2" }], c_2: [] },
  appsVisible: {},
  model: "pirro",
};

/** A page that has started with this file, and what it has written since. */
async function start(file: object | null, write = () => {}) {
  // A null file is handed on as null, which stands for having no cache yet.
  const bridge = testBridge({
    "cache:read": () => file && new TextEncoder().encode(JSON.stringify(file)),
    "cache:write": write,
  });
  vi.stubGlobal("tavri", bridge.tavri);
  const store = createAppStore();
  keepConversations(store);
  store.dispatch({ type: "ready", auth });
  // This comes while the file is still being read, and must not begin a second read.
  store.dispatch({ type: "online", online: true });
  // Lets the read finish, because changes are written only once the keeper has reached its
  // "keeping" stage.
  await vi.runAllTimersAsync();
  const written = async (): Promise<ConversationCache | undefined> => {
    await vi.runAllTimersAsync();
    const [last] = bridge.calls("cache:write").at(-1) ?? [];
    return last && JSON.parse(new TextDecoder().decode(last as Uint8Array));
  };
  return { store, written };
}
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a start brings the conversations back and writes nothing; a change writes them all", async () => {
  const { store, written } = await start(cached);
  expect(store.state()).toMatchObject({ conversations: [conversation], messages: [] });
  // The draft is not among the four kept values, so changing it sets no timer.
  store.dispatch({ type: "draft", text: "x" });
  expect(await written()).toBeUndefined();

  store.dispatch({ type: "model", model: "pirro-pro" });
  // Restoring merges the file's empty record over the default apps, so the expected value comes
  // from the state and not from the file.
  const { appsVisible } = store.state();
  expect(await written()).toEqual({ ...cached, appsVisible, model: "pirro-pro" });
});

test("what a full disk refuses is said to be unsaved, and is written once there is room", async () => {
  let full = true;
  const { store, written } = await start(cached, () => {
    if (full) throw new Error("ENOSPC");
  });
  store.dispatch({ type: "model", model: "pirro-pro" });
  // 200 ms is past the 100 ms delay of the first write and well short of the 10 000 ms before the
  // next try, so just the failure has happened.
  await vi.advanceTimersByTimeAsync(200);
  expect(store.state().unsaved).toBe(true);
  full = false;
  // Running all timers reaches the second try, which now succeeds and takes the mark away.
  expect((await written())?.model).toBe("pirro-pro");
  expect(store.state().unsaved).toBe(false);
});

// The old name counts only where telvo has no value: dunmo false alone gives telvo false, while
// telvo false beside dunmo true stays false. With neither, the default stands.
test.each<[string, Record<string, boolean>, boolean]>([
  ["an earlier version hid the app", { dunmo: false }, false],
  ["both names are there", { dunmo: true, telvo: false }, false],
  ["neither is there", {}, true],
])("the office app's place in the tray when %s", async (_, appsVisible, shown) => {
  const { store } = await start({ appsVisible });
  expect(store.state().appsVisible).toMatchObject({ telvo: shown, drive: true });
  expect(store.state().appsVisible).not.toHaveProperty("dunmo");
});

test.each([
  ["none", null],
  ["one of another kind", []],
])("with %s the page starts as new", async (_, file) => {
  // Null skips restoring. The empty array is restored but has none of the expected fields, so it
  // changes nothing, and later changes are still written.
  const { store, written } = await start(file);
  store.dispatch({ type: "toggleApp", id: "learn" });
  expect((await written())?.appsVisible).toMatchObject({ learn: false, drive: true });
});
