import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import type { IconName } from "./icons.ts";

const gap = 6;
const edge = 8;

/** Below the button and inside the window; above it where there is more room. */
function placeAtButton(menu: HTMLElement, button: HTMLElement): void {
  const { left, top, bottom } = button.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = menu;
  const fitsBelow = bottom + gap + height + edge <= innerHeight;
  const y = fitsBelow || top < innerHeight - bottom ? bottom + gap : top - gap - height;
  menu.style.left = `${Math.max(edge, Math.min(left, innerWidth - width - edge))}px`;
  menu.style.top = `${Math.max(edge, Math.min(y, innerHeight - height - edge))}px`;
}

export interface Point {
  x: number;
  y: number;
}

/** With a corner at the point: the upper left one, unless the menu would leave the window. */
function placeAtPoint(menu: HTMLElement, { x, y }: Point): void {
  const { offsetWidth: width, offsetHeight: height } = menu;
  menu.style.left = `${Math.max(edge, x + width + edge > innerWidth ? x - width : x)}px`;
  menu.style.top = `${Math.max(edge, y + height + edge > innerHeight ? y - height : y)}px`;
}

function itemsOf(menu: HTMLElement): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')];
}

/** Where the focus goes for a key, or for the word that it ends; undefined when the key is not the menu's. */
function nextItem(menu: HTMLElement, key: string, word: string): HTMLElement | undefined {
  const items = itemsOf(menu);
  const now = items.indexOf(document.activeElement as HTMLElement);
  if (key === "ArrowDown") return items[(now + 1) % items.length];
  if (key === "ArrowUp") return items.at(now <= 0 ? -1 : now - 1);
  if (key === "Home") return items[0];
  if (key === "End") return items.at(-1);
  if (!word) return undefined;
  const find = (start: string, from: number) =>
    [...items.slice(from), ...items.slice(0, from)].find(item =>
      item.textContent?.toLowerCase().startsWith(start),
    );
  return (word.length > 1 && find(word, now)) || find(key.toLowerCase(), now + 1);
}

/** Letters that follow each other this closely, in milliseconds, are one word. */
const pause = 1000;

/** What is typed in a menu, with this key. A space belongs to a word, but begins none. */
function wordWith(typed: { word: string; at: number }, { key, timeStamp }: KeyboardEvent): string {
  const before = timeStamp - typed.at < pause ? typed.word : "";
  return key.length > 1 ? "" : (before + key.toLowerCase()).trimStart();
}

interface MenuProps {
  label: string;
  /** The button that opened it, or where the user asked for it. */
  at: RefObject<HTMLButtonElement | null> | Point;
  onClose: () => void;
  children: ReactNode;
}

/** An open menu of `MenuItem`s. It takes the focus, and gives it back when it closes. */
export function Menu({ label, at, onClose, children }: MenuProps) {
  const ref = useRef<HTMLDivElement>(null);
  const button = "current" in at ? at : undefined;
  const typed = useRef({ word: "", at: 0 });
  /** By a choice, or a press elsewhere. */
  const isAnswered = useRef(false);
  const isClosing = useRef(false);

  useLayoutEffect(() => {
    const menu = ref.current;
    if (!menu) return;
    isClosing.current = false;
    // By mouse it opens without having taken the keyboard from a page that is typed in.
    const isTypedIn = document.hasFocus();
    const before = isTypedIn ? document.activeElement : button?.current;
    menu.showPopover?.();
    if (!("current" in at)) placeAtPoint(menu, at);
    else if (at.current) placeAtButton(menu, at.current);
    const chosen = menu.querySelector<HTMLElement>('[aria-checked="true"]:enabled');
    (chosen ?? itemsOf(menu)[0] ?? menu).focus();
    return () => {
      isClosing.current = true;
      const { activeElement } = document;
      // The user is elsewhere in the page already.
      if (activeElement !== document.body && !menu.contains(activeElement)) return;
      if (isTypedIn || isAnswered.current) (before as HTMLElement)?.focus({ preventScroll: true });
      else window.blur();
    };
  }, [at, button]);

  useEffect(() => {
    const pressed = (event: PointerEvent) => {
      const target = event.target as Node;
      if (ref.current?.contains(target) || button?.current?.contains(target)) return;
      isAnswered.current = true;
      onClose();
    };
    const ended = new AbortController();
    const { signal } = ended;
    document.addEventListener("pointerdown", pressed, { capture: true, signal });
    window.addEventListener("resize", onClose, { signal });
    // The user has turned to another page, or to another program.
    window.addEventListener("blur", onClose, { signal });
    return () => ended.abort();
  }, [button, onClose]);

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === "Escape" || event.key === "Tab") {
      event.preventDefault();
      event.stopPropagation();
      onClose();
      return;
    }
    const word = wordWith(typed.current, event);
    if (word) typed.current = { word, at: event.timeStamp };
    const next = nextItem(event.currentTarget, event.key, word);
    if (next || word) event.preventDefault();
    next?.focus();
  };

  return (
    <div
      ref={ref}
      role="menu"
      tabIndex={-1}
      aria-label={label}
      className="menu"
      popover="manual"
      onKeyDown={onKeyDown}
      // Without the keyboard Escape would not close it. Where that has left the page, the window tells.
      onBlur={({ currentTarget, relatedTarget }) => {
        const isElsewhere = relatedTarget && !currentTarget.contains(relatedTarget);
        if (isElsewhere && !isClosing.current) onClose();
      }}
      onClick={event => {
        if (!(event.target as Element).closest('[role^="menuitem"]')) return;
        isAnswered.current = true;
        onClose();
      }}
    >
      {children}
    </div>
  );
}

/** Does what was chosen in a menu once that has closed and given the keyboard back, and before the next key comes. */
export function afterMenu(begin: () => unknown): void {
  queueMicrotask(() => {
    flushSync(() => {});
    begin();
  });
}

export interface MenuButtonProps extends Omit<ComponentProps<"button">, "children"> {
  /** Names the button and its menu. */
  label: string;
  /** What the button shows. */
  face: ReactNode;
  onOpenChange?: (open: boolean) => void;
  children: ReactNode;
}

/** A button that opens a menu of `MenuItem`s below it. */
export function MenuButton({ label, face, onOpenChange, children, ...rest }: MenuButtonProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const change = (value: boolean) => {
    setOpen(value);
    onOpenChange?.(value);
  };
  return (
    <>
      <button
        type="button"
        className="icon-button"
        title={label}
        {...rest}
        ref={button}
        aria-haspopup="menu"
        aria-expanded={open}
        // Whoever opens it by mouse and turns away goes on typing where she was.
        onMouseDown={event => event.preventDefault()}
        onClick={() => change(!open)}
      >
        {/* Not as an attribute: what a face says in words belongs to the name too. */}
        <span className="spoken">{label}</span>
        {face}
      </button>
      {open && (
        <Menu label={label} at={button} onClose={() => change(false)}>
          {children}
        </Menu>
      )}
    </>
  );
}

export interface MenuItemProps extends ComponentProps<"button"> {
  icon?: IconName;
  /** Small text at the end of the line. */
  note?: ReactNode;
  /** Set for items of which one holds. */
  chosen?: boolean;
}

export function MenuItem({ icon, note, chosen, className, children, ...rest }: MenuItemProps) {
  const role =
    chosen === undefined ? { role: "menuitem" } : { role: "menuitemradio", "aria-checked": chosen };
  return (
    <button
      type="button"
      tabIndex={-1}
      {...rest}
      {...role}
      className={classNames("menu-item", className)}
    >
      {icon && <Icon name={icon} size={18} />}
      {children}
      {note && <span className="menu-item-note">{note}</span>}
      {chosen && (
        <span className="menu-item-note">
          <Icon name="check" size={16} />
        </span>
      )}
    </button>
  );
}
