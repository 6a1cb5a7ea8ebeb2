/*
 * Plays presses of a send button against a small list that stands for the server, and compares
 * what arrived with what each press was told. Further tests cover two presses at once and a change
 * of user while the list is loading.
 */
import { expect, test, vi } from "vitest";
import { createAppStore } from "../../store/store.ts";
import { Sendings, sendOnce } from "./sendings.ts";

/** Each press: whether the server takes it, whether its answer comes, and whether the list can be read after it. */
const sound = { takes: true, answers: true, lists: true };
const cut = { takes: false, answers: false, lists: false };

test.each<[string, presses: (typeof sound)[], onServer: number, reasons: (string | undefined)[]]>([
  ["what fails is sent again", [cut, sound], 1, ["Mất mạng", undefined]],
  ["a lost answer is looked up", [{ ...sound, answers: false }], 1, [undefined]],
  ["at once or at the next press", [{ ...cut, takes: true }, sound], 1, ["Mất mạng", undefined]],
  [
    "and not sent before that is known",
    [{ ...cut, takes: true }, { ...sound, lists: false }, sound],
    1,
    ["Mất mạng", "Mất mạng", undefined],
  ],
  ["the same words may be sent twice", [sound, sound], 2, [undefined, undefined]],
  [
    "and have not arrived because the first have, which no list has shown",
    [
      { ...sound, lists: false },
      { ...cut, lists: true },
    ],
    1,
    [undefined, "Mất mạng"],
  ],
])("%s", async (_, presses, onServer, reasons) => {
  const sendings = new Sendings();
  // An entry with the same words is there from the start, so a match by `isIt` alone proves
  // nothing: only one that is not in `known` can be the new one.
  const server = [{ id: 1, text: "ba" }];
  let known = [...server];
  const told: (string | undefined)[] = [];
  for (const { takes, answers, lists } of presses) {
    const reason = await sendings.send("form", {
      thing: "ba",
      known,
      isIt: ({ text }) => text === "ba",
      onFailure: () => {},
      async load() {
        if (!lists) throw new Error("Mất mạng");
        return [...server];
      },
      async send() {
        if (takes) server.push({ id: server.length + 1, text: "ba" });
        if (!answers) throw new Error("Mất mạng");
      },
    });
    told.push(reason);
    // Like a screen, this shows only what was last read. In the last row `known` lacks the first
    // press's entry, which must not pass for the arrival of the second.
    if (lists) known = [...server];
  }
  // The entry from the start is not counted.
  expect([server.length - 1, told]).toEqual([onServer, reasons]);
});

test("what is on its way is not sent beside itself", async () => {
  const sendings = new Sendings();
  const answer = Promise.withResolvers<void>();
  let sent = 0;
  const press = () =>
    sendings.send("form", {
      thing: "ba",
      known: [] as { id: number }[],
      isIt: () => false,
      onFailure: () => {},
      load: async () => [],
      send() {
        sent++;
        return answer.promise;
      },
    });
  // Both presses come before the answer, so they must share one sending and its result.
  const both = [press(), press()];
  answer.resolve();
  expect([await Promise.all(both), sent]).toEqual([[undefined, undefined], 1]);
});

test("what waits for its list is not sent for the next user", async () => {
  const store = createAppStore();
  const signIn = (user: string) =>
    store.dispatch({ type: "ready", auth: { loggedIn: true, user, siteUrl: "" } as never });
  signIn("lan");
  const send = vi.fn();
  const reason = await sendOnce(store, "form", {
    thing: "ba",
    known: undefined,
    isIt: () => false,
    onFailure: () => {},
    async load() {
      // With `known` undefined the list is loaded before sending, and the user changes during that
      // load: the press gets a reason, and `send` is not called.
      signIn("minh");
      return [];
    },
    send,
  });
  expect([reason, send.mock.calls]).toEqual([expect.any(String), []]);
});
