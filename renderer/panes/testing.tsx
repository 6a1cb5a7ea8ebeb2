/** A pane in jsdom, over a stand-in for the main process. */
import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished, vi } from "vitest";
import { viStrings } from "../i18n/index.ts";
import { AppProvider } from "../store/index.ts";
import { type Answers, testBridge } from "../testing/bridge.ts";
import { type Translate, translator } from "./common/use-text.ts";

export const t: Translate = translator(key => viStrings[key]);

export async function showPane(pane: ReactNode, answers: Answers) {
  const bridge = testBridge(answers);
  vi.stubGlobal("tavri", bridge.tavri);
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  // jsdom has no layout.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
  Element.prototype.scrollTo = () => {};
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  const leave = () => act(() => root.unmount());
  onTestFinished(() => {
    leave();
    place.remove();
  });
  await act(async () => root.render(<AppProvider>{pane}</AppProvider>));

  /** The last such button: a dialog's stands after the pane's. */
  function button(text: string): HTMLButtonElement {
    const found = [...place.querySelectorAll("button")].findLast(each =>
      each.textContent?.startsWith(text),
    );
    if (!found) throw new Error(`No button "${text}" in: ${place.textContent}`);
    return found;
  }
  return {
    bridge,
    button,
    leave,
    text: () => place.textContent,
    press: (text: string) => act(async () => button(text).click()),
    type: (selector: string, value: string) =>
      act(async () => {
        const field = place.querySelector(selector);
        // Past React's own note of the value, or it would see no change.
        Reflect.set(Object.getPrototypeOf(field), "value", value, field);
        field?.dispatchEvent(new Event("input", { bubbles: true }));
      }),
  };
}
