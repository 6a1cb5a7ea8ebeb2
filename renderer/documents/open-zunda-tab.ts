import { tavri } from "../bridge.ts";

let opening: Promise<boolean> | undefined;

/**
 * Brings up the last 3D tab, or a new one; false when there is none to be had. Callers that meet share one, or each
 * would open its own.
 */
export function openZundaTab(): Promise<boolean> {
  opening ??= bringUp().finally(() => {
    opening = undefined;
  });
  return opening;
}

async function bringUp() {
  const docTabs = tavri()?.docTabs;
  if (!docTabs) return false;
  const last = (await docTabs.list()).findLast(tab => tab.kind === "threed");
  if (!last) return (await docTabs.open("threed")) !== null;
  await docTabs.activate(last.id);
  return true;
}
