import { failed, notices } from "../notices.ts";
import { texts } from "../texts.ts";
import type { Command, Fields, Values } from "./command.ts";

/** What the frame does for commands. */
export interface CommandStage {
  showForm(command: Command, fields: Fields): void;
  /** Gives the keyboard back to the document. */
  focus(): void;
}

let stage: CommandStage | undefined;

export function setCommandStage(next: CommandStage): void {
  stage = next;
}

/** Runs a command that applies: with the given values, else after its form when it has one. Never fails. */
export async function startCommand(command: Command, values?: Values): Promise<void> {
  if (command.when === false) return;
  try {
    stage?.focus();
    if (command.fields && !values) stage?.showForm(command, await command.fields());
    else await command.run(values ?? {});
  } catch (error) {
    notices.problem(failed(texts.notDone, error));
  }
}
