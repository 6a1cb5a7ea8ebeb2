import type { FileEntry, Language } from "./contract.ts";
import { element } from "./dom.ts";
import { fileLines } from "./file-lines.ts";
import { text } from "./texts.ts";

export interface FileListHooks {
  /** The selection changed. */
  selected(entries: readonly FileEntry[]): void;
  /** Enter or a double click. Nothing is chosen after a name was typed that no file has. */
  opened(entry: FileEntry | undefined): void;
  /** Letters were typed with which no name begins. */
  missed(typed: string): void;
  /** Backspace. */
  left(): void;
}

const typingPause = 800;

/** The content of a folder: one line a file, for the mouse and for the keyboard alike. */
export function fileList(language: Language, multiple: boolean, hooks: FileListHooks) {
  const list = element("div", {
    className: "file-list scroll",
    role: "listbox",
    "aria-label": text(language, "files"),
    tabIndex: 0,
    "aria-multiselectable": multiple,
    "data-autofocus": "",
  });
  let entries: readonly FileEntry[] = [];
  let selected = new Set<number>();
  let cursor = -1;
  let anchor = -1;
  let typed = "";
  let typedAt = 0;

  const lines = fileLines(list, language, index => selected.has(index));

  /** Moves the cursor; `extend` selects up to it, `keep` leaves the selection as it is. */
  function go(index: number, { extend = false, keep = false } = {}): void {
    if (!entries.length) return;
    cursor = Math.max(0, Math.min(index, entries.length - 1));
    if (extend && multiple) {
      const [from, to] = [Math.min(anchor, cursor), Math.max(anchor, cursor)];
      selected = new Set(entries.keys().filter(i => i >= Math.max(0, from) && i <= to));
    } else {
      anchor = cursor;
      if (!keep) selected = new Set([cursor]);
    }
    mark();
    lines.reveal(cursor);
  }

  function mark(): void {
    lines.mark();
    if (cursor < 0) list.removeAttribute("aria-activedescendant");
    else list.setAttribute("aria-activedescendant", `file-${cursor}`);
    hooks.selected(entries.filter((_, index) => selected.has(index)));
  }

  /** Letters typed in a row lead to the first name that begins with them, and to none where there is none. */
  function seek(key: string): void {
    const now = Date.now();
    typed = now - typedAt > typingPause ? key : typed + key;
    typedAt = now;
    const wanted = plain(typed);
    const index = entries.findIndex(entry => plain(entry.name).startsWith(wanted));
    if (index >= 0) go(index);
    else {
      selected = new Set();
      cursor = -1;
      mark();
      hooks.missed(typed);
    }
  }

  const steps: Record<string, () => number> = {
    ArrowDown: () => cursor + 1,
    ArrowUp: () => cursor - 1,
    PageDown: () => cursor + lines.perPage(),
    PageUp: () => cursor - lines.perPage(),
    Home: () => 0,
    End: () => entries.length - 1,
  };

  list.addEventListener("keydown", event => {
    const held = event.ctrlKey || event.metaKey;
    const step = steps[event.key];
    // Whoever has marked all files at once has no cursor yet.
    const entry = entries[cursor] ?? entries.find((_, index) => selected.has(index));
    if (step) go(step(), { extend: event.shiftKey });
    else if (held && event.key.toLowerCase() === "a" && multiple) {
      selected = new Set(entries.keys().filter(index => !entries[index]?.folder));
      mark();
    } else if (event.key === "Enter") hooks.opened(entry);
    else if (event.key === "Backspace") hooks.left();
    else if (event.key.length === 1 && !held && !event.altKey) seek(event.key);
    else return;
    event.preventDefault();
  });

  list.addEventListener("click", event => {
    const index = lines.at(event);
    if (index < 0) return;
    if (multiple && (event.ctrlKey || event.metaKey)) {
      if (!selected.delete(index)) selected.add(index);
      go(index, { keep: true });
    } else go(index, { extend: event.shiftKey });
  });
  list.addEventListener("dblclick", event => {
    const entry = entries[lines.at(event)];
    if (entry) hooks.opened(entry);
  });

  return {
    node: list,
    /** Shows other files, with one of them marked, or the reason why there are none. */
    show(shown: readonly FileEntry[], marked: string | undefined, nothing: string): void {
      entries = shown;
      typed = "";
      selected = new Set();
      cursor = -1;
      lines.show(shown, nothing);
      const index = shown.findIndex(entry => entry.name === marked);
      if (index >= 0) go(index);
      else hooks.selected([]);
    },
  };
}

function plain(name: string): string {
  return name.normalize("NFD").replace(/\p{M}/gu, "").replace(/đ/gi, "d").toLowerCase();
}
