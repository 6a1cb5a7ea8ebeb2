/** Using what all document pages share: the menus, the forms of commands, and saving. */
import type { Frame } from "playwright-core";

/** By the label of each field: its text, the value of a choice, or `true` for a tick. */
export type FormValues = Readonly<Record<string, string | true>>;

export const button = (page: Frame, name: string) =>
  page.getByRole("button", { name, exact: true });

/** Starts the first command of a menu that has these words in its name. */
export async function choose(page: Frame, menu: string, command: string): Promise<void> {
  await button(page, menu).and(page.locator(".menu-bar-button, .cowork button")).click();
  await page.getByRole("menu").getByText(command).first().click();
  // The command starts when the menu has closed.
  await page.evaluate("new Promise(resolve => setTimeout(resolve))");
}

/** Fills in the open form and submits it. It comes back when its command fails. */
export async function submit(page: Frame, values: FormValues): Promise<void> {
  for (const [label, value] of Object.entries(values)) {
    const field = page.getByRole("dialog").getByLabel(label).first();
    const isChoice = await field.evaluate(({ tagName }) => tagName === "SELECT");
    if (value === true) await field.check();
    else await (isChoice ? field.selectOption(value) : field.fill(value));
  }
  await button(page, "Áp dụng").click();
}

/** Resolves when the command of the last form is done: until then that is only out of sight. */
export const formClosed = (page: Frame) =>
  page.locator("dialog").first().waitFor({ state: "detached" });

/** Fills in the open form, and resolves when its command is done. */
export async function apply(page: Frame, values: FormValues): Promise<void> {
  await submit(page, values);
  await formClosed(page);
}

export const showsSaved = (page: Frame) => page.getByText("Đã lưu", { exact: true }).waitFor();

export const showsUnsaved = (page: Frame) => page.getByText("Chưa lưu", { exact: true }).waitFor();

export async function save(page: Frame): Promise<void> {
  await button(page, "Lưu").click();
  await showsSaved(page);
}

/** Gives a document's page `hold()`, after which its host hears nothing, and `letGo()`. */
export const canHold = (page: Frame): Promise<unknown> =>
  page.evaluate(`{
    const { send } = WebSocket.prototype;
    const held = [];
    window.hold = () => {
      WebSocket.prototype.send = function (data) { held.push(() => send.call(this, data)); };
    };
    window.letGo = () => {
      WebSocket.prototype.send = send;
      for (const go of held.splice(0)) go();
    };
  }`);
