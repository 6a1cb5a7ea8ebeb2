// @vitest-environment jsdom
import { afterEach, expect, test, vi } from "vitest";
import type { ConversationCache, PublicSession } from "../../bridge/records/index.ts";
import { keepConversations } from "./keep-conversations.ts";
import { createAppStore } from "./store.ts";

const auth = {} as PublicSession;
const conversation = { id: "c_1", title: "Cũ", pinned: false, last_message_at: 1 };
const cached = {
  conversations: [conversation],
  messagesByConv: {},
  appsVisible: {},
  model: "pirro",
};

/** A page that has started with this cache, and what it has written since. */
async function start(cache: Partial<ConversationCache> | null) {
  const write = vi.fn<(cache: ConversationCache) => Promise<void>>(async () => {});
  vi.stubGlobal("tavri", { cache: { read: async () => cache, write } });
  const store = createAppStore();
  keepConversations(store);
  store.dispatch({ type: "ready", auth });
  store.dispatch({ type: "online", online: true });
  await new Promise(resolve => setTimeout(resolve));
  return { store, write };
}
afterEach(() => vi.unstubAllGlobals());

test("a start brings the conversations back and writes nothing; a change writes them all", async () => {
  const { store, write } = await start(cached);
  expect(store.state().conversations).toEqual([conversation]);
  expect(write).not.toHaveBeenCalled();

  store.dispatch({ type: "draft", text: "x" });
  expect(write).not.toHaveBeenCalled();
  store.dispatch({ type: "model", model: "pirro-pro" });
  expect(write.mock.lastCall?.[0]).toMatchObject({
    ...cached,
    appsVisible: {},
    model: "pirro-pro",
  });
});

test.each<[string, Record<string, boolean>, boolean]>([
  ["an earlier version hid the app", { dunmo: false }, false],
  ["both names are there", { dunmo: true, telvo: false }, false],
  ["neither is there", {}, true],
])("the office app's place in the tray when %s", async (_, appsVisible, shown) => {
  const { store } = await start({ appsVisible });
  expect(store.state().appsVisible).toMatchObject({ telvo: shown, drive: true });
  expect(store.state().appsVisible).not.toHaveProperty("dunmo");
});

test("a cache that cannot be used leaves the page as it is", async () => {
  const { store, write } = await start(null);
  store.dispatch({ type: "toggleApp", id: "learn" });
  expect(write.mock.lastCall?.[0].appsVisible.learn).toBe(false);
});
