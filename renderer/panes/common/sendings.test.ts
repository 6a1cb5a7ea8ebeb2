import { expect, test } from "vitest";
import { Sendings } from "./sendings.ts";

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
])("%s", async (_, presses, onServer, reasons) => {
  const sendings = new Sendings();
  const server = [{ id: 1, text: "ba" }];
  const told: (string | undefined)[] = [];
  for (const { takes, answers, lists } of presses) {
    const reason = await sendings.send("form", {
      thing: "ba",
      known: [...server],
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
  }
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
  const both = [press(), press()];
  answer.resolve();
  expect([await Promise.all(both), sent]).toEqual([[undefined, undefined], 1]);
});
