/** A menu's accelerator, like "CmdOrCtrl+Shift+S", as `guardFrame` writes the keys that were pressed. */
export function combinationOf(accelerator: string, mac = process.platform === "darwin"): string {
  const words = accelerator.split("+");
  // "CmdOrCtrl++" is the plus key.
  const key = accelerator.endsWith("++") ? "=" : (words.pop() ?? "").toLowerCase();
  // A word that names no modifier becomes undefined, which the filter below passes over:
  // "CmdOrCtrl++" splits into "CmdOrCtrl" and two empty words, and only the first leaves a trace.
  const held = new Set(words.map(word => modifiers[word.toLowerCase()]?.(mac)));
  // The order is fixed here, whatever the order in the accelerator: "Alt+Command+I" gives
  // "Meta+Alt+i".
  return [
    ...["Ctrl", "Meta", "Alt", "Shift"].filter(word => held.has(word)),
    keyNames[key] ?? key,
  ].join("+");
}

const modifiers: Readonly<Record<string, (mac: boolean) => string>> = {
  cmdorctrl: mac => (mac ? "Meta" : "Ctrl"),
  commandorcontrol: mac => (mac ? "Meta" : "Ctrl"),
  command: () => "Meta",
  cmd: () => "Meta",
  super: () => "Meta",
  ctrl: () => "Ctrl",
  control: () => "Ctrl",
  alt: () => "Alt",
  option: () => "Alt",
  shift: () => "Shift",
};

/**
 * Looked up in lower case; a key that is not listed stands for itself.
 */
const keyNames: Readonly<Record<string, string>> = {
  plus: "=",
  esc: "escape",
  return: "enter",
  left: "arrowleft",
  right: "arrowright",
  up: "arrowup",
  down: "arrowdown",
};
