import { flushSync } from "react-dom";
import { earlyField } from "../../../../ui/early-field.ts";
import { host } from "../host.ts";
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

let atWork: Command | undefined;

/** The label of the command that works now, by which the user knows what she has asked for. */
export const commandAtWork = () => atWork?.label;

/** The user goes on with something else, which is no part of it. */
export function leaveCommand(): void {
  atWork = undefined;
}

/** The document does not take what was done, whatever the values: it is as before. The message is for the user. */
export class TakenBack extends Error {}

/** Fails where other values may help, as in a form. */
export async function runCommand(command: Command, values: Values): Promise<void> {
  atWork = command;
  host.confirmed();
  try {
    await command.run(values);
  } catch (error) {
    if (!(error instanceof TakenBack)) throw error;
    notices.problem(error.message);
  } finally {
    if (atWork === command) atWork = undefined;
  }
}

/** Runs a command that applies: with the given values, else after its form when it has one. Never fails. */
export async function startCommand(command: Command, values?: Values): Promise<void> {
  if (command.when === false) return;
  try {
    stage?.focus();
    if (command.fields && !values) await openForm(command, command.fields());
    else await runCommand(command, values ?? {});
  } catch (error) {
    notices.problem(failed(texts.notDone, error));
  }
}

/** What is typed while the values are looked up is meant for the form, and not for the document. */
async function openForm(command: Command, fields: Fields | Promise<Fields>): Promise<void> {
  const early = fields instanceof Promise ? earlyField() : undefined;
  let found: Fields;
  try {
    found = await fields;
  } finally {
    if (early && document.activeElement === early) stage?.focus();
    early?.remove();
  }
  flushSync(() => stage?.showForm(command, found));
  const typed = early?.value.replace(/\n+$/, "");
  if (typed) document.execCommand("insertText", false, typed);
}
