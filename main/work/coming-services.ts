import { membersOf } from "../../bridge/define.ts";
import { mainBridge } from "../../bridge/main.ts";
import { platform } from "../../platform/current.ts";

/** Answers for the services that are still to come, so that whoever asks is told so and nothing waits. */
export function registerComingServices(): void {
  const { rilla, learn } = mainBridge.members;
  for (const { channel } of membersOf({ rilla, learn })) {
    platform.channels.handle(channel, () => {
      throw new Error("Bản Tavri này chưa có phần này.");
    });
  }
}
