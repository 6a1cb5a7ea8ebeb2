/**
 * Which page of the window has the keyboard. The user moves it with a press, the application through `giveKeyboard`;
 * a page's own script only says which of its fields has it.
 */
import { earlyDocument } from "../../../ui/early-field.ts";
import { withoutIdleEnters, withPress } from "../../../ui/early-keys.ts";
import type { KeptKeys } from "./contract.ts";
import { report } from "./questions.ts";

/** The page that was given the keyboard last, or gets it back from what stands above the pages. */
let next: Element | null = null;
/** By the clock of the computer, which all pages share. */
let given: { readonly to: Element; readonly at: number } | undefined;
/** Open dialogs and menus: they have the keyboard before every page. */
let above = 0;
/** What is typed for pages that still load, which would lose it. */
const early = new Map<Element, HTMLTextAreaElement>();
/** The same from the moment in which a page asks for a document, until that has a frame and takes the field over. */
let asked: { readonly by: Element; readonly field: HTMLTextAreaElement } | undefined;

/** Busy pages that have a field by now: what is pressed in them reaches it. */
export const takesKeys = new WeakSet<Element>();

/** Milliseconds. */
const fromMouseToKeys = 250;
const showsWithin = 3000;

export function giveKeyboard(frame: Element | null | undefined): void {
  if (!(frame instanceof HTMLIFrameElement)) return;
  next = frame;
  given = { to: frame, at: Date.now() };
  if (above) return;
  if (frame.ariaBusy) {
    const field = early.get(frame) ?? asked?.field ?? earlyDocument();
    early.set(frame, field);
    field.focus();
    if (field === asked?.field) asked = undefined;
  }
  // The document that was asked for is open already.
  else if (asked && frame !== asked.by && frame !== filling()) {
    asked.field.value = withoutIdleEnters(asked.field.value);
    keepFor(frame, asked.field);
    asked = undefined;
  }
  // Focusing the element instead would take the keyboard for a moment from a page that has it already.
  // By this window's own function: a page may have replaced its own.
  else focus.call(frame.contentWindow);
  forgetAsked();
}

function forgetAsked(): void {
  asked?.field.remove();
  asked = undefined;
}

/** Keeps what is typed for a page that has loaded, until that takes it: a key on its way to another page is lost. */
function keepFor(frame: HTMLIFrameElement, field: HTMLTextAreaElement): void {
  frame.ariaBusy = "true";
  early.set(frame, field);
  field.focus();
  report({ is: "kept-keys", frame: Number(frame.dataset.page) });
}

let handovers = 0;

/**
 * What has been typed for a page until it has taken the keyboard, or the user has turned to another one. The page takes
 * it by itself: it would lose the keys that come before it notices that it was given it.
 */
export async function takeEarlyKeys(frame: HTMLIFrameElement): Promise<KeptKeys> {
  const number = ++handovers;
  const field = early.get(frame);
  const isActive = () => field !== undefined && document.activeElement === field;
  const end = performance.now() + showsWithin;
  // A page may be ready before there is room for it in the window.
  while (frame.inert && isActive() && performance.now() < end) await aMoment();
  if (frame.inert && isActive()) giveKeyboard(filling());
  while (isComposing && isActive()) await aMoment();
  if (isActive()) {
    given = { to: frame, at: Date.now() };
    frame.contentWindow?.postMessage({ takesKeyboard: number }, "*");
  }
  while (isActive()) await aMoment();
  // The last key may be on its way here still.
  if (field) await aMoment();
  // Of keys in quick succession some may come later still, but before the third time from now on that the browser draws
  // the window: both arrive by the same way. An input method would begin its next word meanwhile.
  for (let turns = field?.value && field !== composedIn ? 3 : 0; turns; turns--) await aDrawing();
  // The user may have turned to the page once more.
  if (isActive()) return takeEarlyKeys(frame);
  // A page may ask twice, and gets it once.
  const typed = field?.value ?? "";
  if (field) field.value = "";
  frame.ariaBusy = null;
  forgetEarlyKeys(frame);
  return { number, typed };
}

// What was on its way here when a page took the keyboard comes before the keys that the page gets.
for (const name of ["keydown", "keypress"] as const)
  addEventListener(name, press => {
    const { target, type, key, charCode } = press;
    const { body, activeElement } = document;
    const field = target === body && activeElement && early.get(activeElement);
    if (!field) return;
    const { value } = field;
    const written = { Enter: `${value}\n`, Backspace: value.slice(0, -1) }[key];
    const typed =
      type === "keypress"
        ? value + String.fromCharCode(charCode)
        : (withPress(value, press) ?? written);
    if (typed === undefined) return;
    press.preventDefault();
    field.value = typed;
  });

/** An input method ends a word in the field in which it has begun it. */
let isComposing = false;
let composedIn: EventTarget | null = null;
for (const change of ["start", "end"])
  addEventListener(
    `composition${change}`,
    ({ target }) => {
      isComposing = change === "start";
      composedIn = target;
    },
    true,
  );

const after = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
const aMoment = () => after(10);
/** A window that nobody sees is not drawn. */
const aDrawing = () => Promise.race([new Promise(requestAnimationFrame), after(50)]);

export function forgetEarlyKeys(frame: Element): void {
  early.get(frame)?.remove();
  early.delete(frame);
}

/** A page says that it asks for a document, what was typed in it since, and whether none has come. */
addEventListener("message", ({ source, data }) => {
  const page = [...document.querySelectorAll("iframe")].find(one => one.contentWindow === source);
  if (!page) return;
  // At once, right after the press that asked for it: later, the next key would be on its way. The dialog in which the
  // document is chosen may be there already, and keeps the keyboard from the field below it.
  const isTypedIn = above
    ? next === page && document.querySelector(":modal")
    : document.activeElement === page;
  if (data?.asks === true && isTypedIn) asked = { by: page, field: earlyDocument() };
  if (data?.asks === false && asked?.by === page) {
    giveKeyboard(page.inert ? filling() : page);
    forgetAsked();
  }
  const before = data?.shows === true && early.get(page);
  if (before) before.value = withoutIdleEnters(before.value);
  // Of a move from one frame to another the browser says nothing here.
  const isTurnedTo = given && given.to !== page && data?.focused > given.at;
  if (isTurnedTo && !above && !page.inert) next = page;
  if (data?.tookKeyboard === true) {
    // What it would have taken the keyboard with is out of use.
    if (early.has(page) && document.activeElement === early.get(page))
      focus.call(page.contentWindow);
    // The user has turned to another page since this one was told to take it.
    else if (next !== page && !above) giveKeyboard(next);
  }
  if (typeof data?.focused === "number" && document.activeElement === page) {
    // A busy page may take in a press only when the user has turned to another one.
    if (page.inert) giveKeyboard(next === page ? filling() : next);
    // The click on a document's tab takes the keyboard too, and the window may hear of that after it has given it on.
    else if (given && given.to !== page && data.focused < given.at) giveKeyboard(given.to);
  }
  if (data?.returns === true && !above && document.activeElement === page) giveBackFrom(page);
  const field = asked?.field ?? (next && early.get(next));
  if (!field || typeof data?.typed !== "string") return;
  // It was typed before the keyboard came here.
  const caret = data.typed.length + field.selectionEnd;
  field.value = data.typed + field.value;
  field.setSelectionRange(caret, caret);
});

/** The document that gets the keyboard back is hidden until what lay above it has gone. */
let isDue = false;

/** The user has looked into a menu of one page, and goes on typing in the other. */
function giveBackFrom(page: Element): void {
  const shown = document.querySelector(".page:not(.page-filling, [inert])");
  const other = page === filling() ? shown : filling();
  if (other) giveKeyboard(other);
  else isDue = true;
}

/** To be told of each document that comes into sight. */
export function giveDueKeyboard(frame: Element): void {
  if (isDue) giveKeyboard(frame);
  isDue = false;
}

/** The page that has the keyboard, or gets it back. */
const owner = () => (above ? next : active());

/** A page that goes out of sight leaves the keyboard to the one that fills the window; else no key would reach any. */
export function takeKeyboardFrom(frame: Element): void {
  if (frame === asked?.by && document.activeElement === asked.field) return;
  if (frame === owner()) giveKeyboard(filling());
}

/** What is being typed for a page that still loads may be meant for a form that now comes before it: it goes nowhere. */
export function forgetWhatIsTyped(): void {
  const frame = owner();
  if (frame) forgetEarlyKeys(frame);
}

// Whoever closes a document that is slow to load does not wait for it.
addEventListener(
  "keydown",
  event => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
    const [frame] = [...early].find(([, field]) => field === event.target) ?? [];
    if (!(frame instanceof HTMLElement) || !(ctrlKey || metaKey) || altKey || shiftKey) return;
    if (key.toLowerCase() !== "w") return;
    event.preventDefault();
    event.stopPropagation();
    const keys = `${ctrlKey ? "Ctrl" : "Meta"}+w`;
    if (!repeat) report({ is: "closing-keys", keys, frame: Number(frame.dataset.page) });
  },
  true,
);

/**
 * Where a user who has chosen writes on before that has come: what it goes into, or the document that it is. A command
 * of a menu acts on the page that has the keyboard, and does not wait.
 */
export type TypesIn = "page" | "what opens" | "page at once";

/** For what opens above the pages. Gives the function that lets the keyboard go back to where it was. */
export function borrowKeyboard(): (typesIn?: TypesIn) => void {
  const before = active();
  if (!above++) next = before;
  return typesIn => {
    above--;
    if (above && before instanceof HTMLElement) before.focus();
    else if (typesIn === "page at once") giveKeyboard(next);
    else if (typesIn && asked && next === asked.by) asked.field.focus();
    else if (typesIn === "what opens" && next) asked = { by: next, field: earlyDocument() };
    else if (next instanceof HTMLIFrameElement && !next.ariaBusy && next !== filling())
      keepFor(next, earlyDocument());
    else giveKeyboard(next);
  };
}

const filling = () => document.querySelector(".page-filling");

/** The page that is typed for, or what has the keyboard above the pages. */
function active(): Element | null {
  const { activeElement } = document;
  if (asked && activeElement === asked.field) return asked.by;
  for (const [frame, field] of early) if (field === activeElement) return frame;
  return activeElement;
}

/** The field or button that has the keyboard above the pages. */
let field: HTMLElement | undefined;
addEventListener("focusin", ({ target }) => {
  if (target instanceof HTMLElement && !(target instanceof HTMLIFrameElement)) field = target;
});

// The browser moves the keyboard between this window and the frames in it by itself, and says only that the window has
// lost it or got it back. What follows has this order:
// 1. At once, the page that took it is noted. All that comes later goes by that.
// 2. When the browser has ended its own move, the keyboard goes to whom it belongs; earlier, it would be taken again.
// 3. When the page that was pressed would have said that one of its fields took the press, what is typed is kept for it.
addEventListener("blur", () => {
  const taker = document.activeElement;
  // Whoever presses a page while another loads goes on there, also when the browser drops the keyboard meanwhile.
  if (!above && taker instanceof HTMLIFrameElement && !taker.inert) next = taker;
  setTimeout(() => {
    // A page that was given the keyboard just before may take it only now.
    if (above && document.activeElement instanceof HTMLIFrameElement) field?.focus();
  });
  setTimeout(() => {
    const { activeElement } = document;
    // A press in a page that still loads would lose what is typed next.
    if (above || !activeElement?.ariaBusy || takesKeys.has(activeElement)) return;
    giveKeyboard(activeElement);
  }, fromMouseToKeys);
});
// A frame drops the keyboard when its page moves into a process of its own. One that is asked for has no frame yet, and
// the page that has asked is no longer meant.
addEventListener("focus", () => setTimeout(() => above || asked || giveKeyboard(next)));
