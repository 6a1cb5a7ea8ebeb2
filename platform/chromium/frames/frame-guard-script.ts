/** Functions that run in every frame, sent as source text: they must not use anything from outside themselves. */

/** What happens in a frame that the main process has to know of or decide. */
export type FrameReport =
  | { readonly is: "key"; readonly keys: string }
  | { readonly is: "navigating" | "opening"; readonly address: string }
  | { readonly is: "focused" | "blurred" }
  /** A key, or a button of the mouse, at this time. */
  | { readonly is: "press"; readonly at: number }
  /** For the first time, the page has said which of its fields takes what is typed. */
  | { readonly is: "ready" }
  | ({ readonly is: "menu" } & ContextMenuPlace);

export interface ContextMenuPlace {
  readonly x: number;
  readonly y: number;
  readonly editable: boolean;
  readonly selection: boolean;
}

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/** A page that opens a window gets none; the application may open the address elsewhere. */
export function refuseWindows(): void {
  window.open = (address = "about:blank") => {
    const detail = new URL(address, window.document.baseURI).href;
    window.dispatchEvent(new CustomEvent("tavri:open", { detail }));
    return null;
  };
}

export function guardFrame(): void {
  // biome-ignore lint/suspicious/noExplicitAny: events of the browser
  type Happening = any;
  const report = (what: FrameReport) => window.tavriGuard(JSON.stringify(what));
  const mac = /mac/i.test(window.navigator.platform);
  const isPage = window.parent === window.top && window !== window.top;

  /** Like "Ctrl+Shift+s": letters as typed, other keys by their place on the keyboard. */
  function combination(event: Happening): string {
    const places: Record<string, string> = {
      Equal: "=",
      Minus: "-",
      Slash: "/",
      Comma: ",",
      Period: ".",
      Semicolon: ";",
      Quote: "'",
      BracketLeft: "[",
      BracketRight: "]",
      Backslash: "\\",
      Backquote: "`",
    };
    const key = /^[a-z]$/i.test(event.key)
      ? event.key.toLowerCase()
      : (places[event.code] ??
        (event.code || event.key).replace(/^(Key|Digit|Numpad(?=\d))/, "").toLowerCase());
    const held = [
      event.ctrlKey && "Ctrl",
      event.metaKey && "Meta",
      event.altKey && "Alt",
      event.shiftKey && "Shift",
    ];
    return [...held.filter(Boolean), key].join("+");
  }

  const isEditable = (target: Happening) =>
    target?.isContentEditable || /^(input|textarea)$/i.test(target?.tagName ?? "");

  /** Keys with which the browser leaves, reloads or closes the window, or opens another. */
  const leaving =
    /^((Ctrl|Meta)\+(Shift\+)?(r|w|t|n|f4|f5)|(Shift\+)?f5|Alt\+(arrowleft|arrowright|home)|browser\w+)$/;
  /** Keys with Ctrl that belong to the text or the zoom, not to the browser's own windows. */
  const working =
    /^(Ctrl|Meta)\+(Alt\+)?(Shift\+)?([acvxyz=\-0]|numpad\w+|insert|delete|backspace|enter|space|tab|home|end|page\w+|arrow\w+|control\w+|meta\w+|shift\w+|alt\w+)$/;
  const formatting = /^(Ctrl|Meta)\+[biu]$/;

  function isBrowserKey(keys: string, event: Happening): boolean {
    if (/^(Shift\+)?f([1-9]|12)$/.test(keys) || (!mac && /^Alt\+[def]$/.test(keys))) return true;
    // AltGr writes characters and arrives as Ctrl with Alt.
    if (!/^(Ctrl|Meta)\+/.test(keys) || event.getModifierState("AltGraph")) return false;
    return !working.test(keys) && !(formatting.test(keys) && isEditable(event.target));
  }

  let stopped: Happening;
  window.addEventListener(
    "keydown",
    (event: Happening) => {
      if (!leaving.test(combination(event))) return;
      event.preventDefault();
      stopped = event;
    },
    true,
  );
  // All other keys are the page's first.
  window.addEventListener("keydown", (event: Happening) => {
    if (event.defaultPrevented && event !== stopped) return;
    const keys = combination(event);
    if (window.menuKeys?.has(keys)) {
      event.preventDefault();
      report({ is: "key", keys });
    } else if (isBrowserKey(keys, event)) event.preventDefault();
  });

  for (const name of ["keydown", "pointerdown"]) {
    const press = (event: Happening) =>
      event.isTrusted && !event.repeat && report({ is: "press", at: Date.now() });
    window.addEventListener(name, press, true);
  }

  window.addEventListener("contextmenu", (event: Happening) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const { clientX: x, clientY: y, target } = event;
    const field = /^(input|textarea)$/i.test(target.tagName) ? target : undefined;
    const selection = field
      ? field.selectionStart !== field.selectionEnd
      : !window.getSelection().isCollapsed;
    // A picture in a text takes no typing itself, but can be cut like a word.
    const isInText = !!target.closest?.('[contenteditable="true"]');
    report({ is: "menu", x, y, editable: isEditable(target) || isInText, selection });
  });

  // The mouse's buttons for back and forward.
  window.addEventListener(
    "mouseup",
    (event: Happening) => event.button > 2 && event.preventDefault(),
    true,
  );

  // A file or link dropped beside its place would replace the page or open a window of the browser.
  for (const name of ["dragover", "drop"]) {
    window.addEventListener(name, (event: Happening) => {
      const isFile = event.dataTransfer?.types.includes("Files");
      if (event.defaultPrevented || (!isFile && isEditable(event.target))) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "none";
    });
  }

  for (const name of ["click", "auxclick"]) {
    window.addEventListener(name, (event: Happening) => {
      const link = event.composedPath().find((node: Happening) => node.href && node.tagName);
      if (event.defaultPrevented || !link || event.button > 1 || link.hasAttribute("download"))
        return;
      const elsewhere = link.target && !/^_(self|parent|top)$/i.test(link.target);
      if (!elsewhere && !event.button && !event.ctrlKey && !event.metaKey && !event.shiftKey)
        return;
      event.preventDefault();
      report({ is: "opening", address: String(link.href.baseVal ?? link.href) });
    });
  }
  window.addEventListener("tavri:open", ({ detail }: Happening) =>
    report({ is: "opening", address: String(detail) }),
  );

  for (const name of ["tavri:field", "focusin"])
    window.addEventListener(name, () => report({ is: "ready" }), { once: true });
  window.addEventListener("focus", () => report({ is: "focused" }));
  window.addEventListener("blur", () => report({ is: "blurred" }));
  if (window.document.hasFocus()) report({ is: "focused" });

  // Only the page's own ways to another document: the frames within it and the application's loads are free.
  if (isPage) {
    window.navigation.addEventListener("navigate", (event: Happening) => {
      const { destination, navigationType, downloadRequest, cancelable } = event;
      if (
        destination.sameDocument ||
        navigationType === "reload" ||
        downloadRequest ||
        !cancelable
      ) {
        return;
      }
      event.preventDefault();
      report({ is: "navigating", address: destination.url });
    });
  }
}
