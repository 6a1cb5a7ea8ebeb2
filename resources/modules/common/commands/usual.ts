/** The commands that have the same name, icon and keys in every page. */
import { texts } from "../texts.ts";
import type { Command } from "./command.ts";

/** A page adds what each does, and when it applies. */
export const usualCommands = {
  undo: { label: texts.undo, icon: "undo", keys: "Ctrl+Z" },
  redo: { label: texts.redo, icon: "redo", keys: ["Ctrl+Y", "Ctrl+Shift+Z"] },
  zoomIn: { label: texts.zoomIn, icon: "zoomIn", keys: "Ctrl+=" },
  zoomOut: { label: texts.zoomOut, icon: "zoomOut", keys: "Ctrl+-" },
} as const satisfies Record<string, Omit<Command, "run">>;
