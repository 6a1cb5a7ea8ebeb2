// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { inTurn } from "../deck/changes.ts";
import { Draft } from "../deck/draft.ts";
import { agentStep } from "./step.ts";

/**
 * Hoisted above the imports, so that the global tavri exists when they load.
 */
const host = vi.hoisted(() => {
  const steps: string[] = [];
  const history = {
    beginBatch: async () => void steps.push("begin"),
    // push returns the new length, so endBatch yields a number as its snapshot.
    endBatch: async () => steps.push("end"),
  };
  Object.assign(globalThis, { tavri: { language: async () => "vi", history } });
  return { steps };
});

test("the agent's change is a step of its own while the user goes on with her notes", async () => {
  const type = () => new Draft(async () => {}).changed();
  type();
  const change = agentStep("Nothing to do.", async () => {
    host.steps.push("change");
    return null;
  });
  type();
  await expect(change).rejects.toThrow("Nothing to do.");
  // Queues behind the second draft, so that its "begin" is recorded before the comparison.
  await inTurn(() => {});
  expect(host.steps.join(" ")).toBe("begin end begin change end begin");
});
