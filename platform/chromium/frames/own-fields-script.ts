/** Runs in every frame, sent as source text: it must not use anything from outside itself. */

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/**
 * A page's script says which of its fields has the keyboard, but never which page has it: that is the user's and the
 * window's to say. The field gets it in the very moment in which the page does, so no key falls between the two.
 */
export function keepToOwnFields(): void {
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

  function name(element: Element): void {
    field = element;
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
  window.addEventListener("focusin", (event: { target: Element }) => {
    field = event.target;
  });
  window.addEventListener("focus", () => {
    window.top.postMessage({ focused: true }, "*");
    if (field?.isConnected) focus.call(field, { preventScroll: true });
  });
}
