import { platform } from "../../../platform/current.ts";
import type { MessageBox } from "../../../platform/index.ts";
import { errorMessage } from "../../common/loose-values.ts";
import { shell } from "../../common/shell/state.ts";

const onScreen = new Set<string>();

/** Tells the user something and does not wait for the answer. What is on the screen already is not said twice. */
export function showNotice(box: Omit<MessageBox, "buttons"> & { readonly button: string }): void {
  const { button, ...rest } = box;
  const text = `${box.message}\n${box.detail}`;
  if (onScreen.has(text)) return;
  onScreen.add(text);
  platform.dialogs
    .message(shell.mainWindow, { ...rest, buttons: [button] })
    .catch(error => console.error("[tavri] a notice could not be shown:", error))
    .finally(() => onScreen.delete(text));
}

/** Tells the user that a document could not be made, and why. */
export function showFailure(title: string, message: string, error: unknown): void {
  const detail = errorMessage(error);
  showNotice({ kind: "error", title, message, detail, button: "Đóng" });
}
