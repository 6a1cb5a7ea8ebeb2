import { expect, test } from "vitest";
import { membersOf } from "../bridge/define.ts";
import { mainBridge } from "../bridge/main.ts";
import { usePlatform } from "../platform/current.ts";
import { memoryPlatform } from "../platform/memory/index.ts";
import { load } from "./start.ts";

test("once loaded, the application answers whatever the main page can ask", () => {
  const platform = memoryPlatform();
  usePlatform(platform);
  load();
  const asked = membersOf(mainBridge.members).filter(member => member.kind === "request");
  expect(platform.channels.answered()).toEqual(
    expect.arrayContaining(asked.map(member => member.channel)),
  );
});
