import { tavri } from "../bridge.ts";

let opening: Promise<void> | undefined;

/** Brings up the last 3D tab, or a new one. Callers that meet share one, or each would open its own. */
export function openZundaTab(): Promise<void> {
  opening ??= bringUp().finally(() => {
    opening = undefined;
  });
  return opening;
}

async function bringUp() {
  const docTabs = tavri()?.docTabs;
  if (!docTabs) return;
  const last = (await docTabs.list()).findLast(tab => tab.kind === "threed");
  await (last ? docTabs.activate(last.id) : docTabs.open("threed"));
}
