/** Runs in every frame, sent as source text: it must not use anything from outside itself. */
import type { withPress } from "../../../ui/early-keys.ts";
import type { KeptKeys } from "../page/contract.ts";

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/**
 * A page's script says which of its fields has the keyboard, but never which page has it: that is the user's and the
 * window's to say. The field gets it in the very moment in which the page does, so no key falls between the two.
 */
export function keepToOwnFields(add: typeof withPress): void {
  if (window === window.top) return;
  // biome-ignore lint/suspicious/noExplicitAny: elements of the page
  type Element = any;
  const { focus } = window.HTMLElement.prototype;
  const { showModal, close } = window.HTMLDialogElement.prototype;
  let field: Element;
  const openers = new WeakMap<object, Element>();

  // A page may keep a press from moving the caret, and then name the field itself: that is the user's word too.
  const isPressed = () =>
    window.event?.isTrusted && /(down|up|click|drop)$/.test(window.event.type);
  const mayFocus = () => window.document.hasFocus() || isPressed();

  /** Does what would focus an element, and leaves that for later while another page has the keyboard. */
  function focusing(element: Element, act: () => void): void {
    const isLater = element && !element.inert && !mayFocus();
    if (isLater) element.inert = true;
    act();
    if (!isLater) return;
    element.inert = false;
    name(element);
  }

  function setField(element: Element): void {
    // At once, not by way of the main process: what is pressed from now on is meant for what shows.
    if (!field) window.top.postMessage({ shows: true }, "*");
    field = element;
  }
  function name(element: Element): void {
    setField(element);
    window.dispatchEvent(new CustomEvent("tavri:field"));
  }

  window.focus = () => {};
  // Back to the page from which a press in this one has taken the keyboard.
  window.blur = () => window.top.postMessage({ returns: true }, "*");
  window.HTMLElement.prototype.focus = function (options?: object) {
    if (mayFocus()) focus.call(this, options);
    else name(this);
  };
  window.HTMLDialogElement.prototype.showModal = function () {
    openers.set(this, window.document.activeElement);
    focusing(this, () => showModal.call(this));
  };
  window.HTMLDialogElement.prototype.close = function (value?: string) {
    focusing(openers.get(this), () => close.call(this, value));
  };
  window.addEventListener("focusin", (event: { target: Element }) => setField(event.target));
  window.addEventListener("focus", () => {
    window.top.postMessage({ focused: Date.now() }, "*");
    if (field?.isConnected) focus.call(field, { preventScroll: true });
  });

  // A page that takes the keyboard by itself loses no key: it has it before the browser sends one here. What is pressed
  // from then on follows what was typed for it before, and that may come late.
  let kept: { value: string } | null = null;
  let lastHandover = 0;
  // What is pressed after a page has asked for a document is not for the page either.
  window.addEventListener("tavri:keeps", ({ detail }: { detail: typeof kept }) => {
    kept = detail;
  });
  window.addEventListener("message", ({ source, data }: { source: unknown; data: Element }) => {
    if (source !== window.top || !(data?.takesKeyboard > lastHandover)) return;
    kept ??= { value: "" };
    const { body } = window.document;
    if (field?.isConnected) focus.call(field, { preventScroll: true });
    else {
      body.tabIndex = -1;
      focus.call(body, { preventScroll: true });
      body.removeAttribute("tabindex");
    }
    window.top.postMessage({ tookKeyboard: true }, "*");
  });
  window.addEventListener("tavri:kept", ({ detail }: { detail: KeptKeys }) => {
    const typed = detail.typed + (kept?.value ?? "");
    lastHandover = detail.number;
    kept = null;
    window.dispatchEvent(new CustomEvent("tavri:typed", { detail: typed }));
  });
  window.addEventListener(
    "keydown",
    (press: Element) => {
      if (!kept || !press.isTrusted || press.isComposing) return;
      const { key } = press;
      const { value } = kept;
      const written = { Enter: `${value}\n`, Backspace: value.slice(0, -1) }[key as string];
      const typed = add(value, press) ?? written;
      // Windows names no letter that has a sign. What a press writes comes after it.
      if (typed === undefined && [...key].length > 1 && key !== "Unidentified") return;
      press.stopImmediatePropagation();
      if (typed === undefined) return;
      press.preventDefault();
      kept.value = typed;
    },
    true,
  );
  // Where no field has the keyboard, there is only the first of these.
  for (const writing of ["keypress", "beforeinput"])
    window.addEventListener(
      writing,
      (event: Element) => {
        const letters = event.data ?? String.fromCharCode(event.charCode || 0);
        if (!kept || !event.isTrusted || event.isComposing || letters < " ") return;
        kept.value += letters;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
}
