import { screenOf } from "../../main/common/file-types.ts";
import { tavri } from "../bridge.ts";

let opening: Promise<void> | undefined;

/** Brings up the active 3D tab, else the last, else a new one. Callers that meet share one, or each would open its own. */
export function openZundaTab(): Promise<void> {
  opening ??= bringUp().finally(() => {
    opening = undefined;
  });
  return opening;
}

async function bringUp() {
  const docTabs = tavri()?.docTabs;
  if (!docTabs) return;
  const models = (await docTabs.list()).filter(tab => screenOf(tab.kind) === "zunda");
  const model = models.find(tab => tab.active) ?? models.at(-1);
  await (model ? docTabs.activate(model.id) : docTabs.open("threed"));
}
