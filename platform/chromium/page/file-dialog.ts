import type { FileFilter } from "../../index.ts";
import type { FileChoice, FileEntry, Listing } from "./contract.ts";
import { element, icon } from "./dom.ts";
import { fileList } from "./file-list.ts";
import { askUser } from "./message-box.ts";
import { showModal } from "./modal.ts";
import { ask } from "./questions.ts";
import { type TextKey, text } from "./texts.ts";

/** Lets the user choose files or a folder, or a place to save under. Gives no paths when cancelled. */
export function chooseFiles(choice: FileChoice): Promise<string[]> {
  return showModal<string[]>([], (finish, dialog) => {
    const say = (key: TextKey, name?: string) => text(choice.language, key, name);
    const saves = choice.action === "save";
    const filters: readonly FileFilter[] = choice.filters.length
      ? choice.filters
      : [{ name: say("allFiles"), extensions: ["*"] }];
    const offered = filters.flatMap(({ extensions }) => extensions).filter(one => one !== "*");
    const order = new Intl.Collator(choice.language, { numeric: true, sensitivity: "base" });
    const inOrder = (a: FileEntry, b: FileEntry) =>
      Number(b.folder) - Number(a.folder) || order.compare(a.name, b.name);
    let listing: Listing | undefined;
    let selected: readonly FileEntry[] = [];
    let accepting = false;
    let given = "";
    /** Whoever has chosen types on in what comes, also while the file was still looked for. */
    const choose = (paths: string[]) => {
      const more = name.value.startsWith(given) ? name.value.slice(given.length) : "";
      finish(paths, choice.opens ? "what opens" : "page");
      if (document.activeElement instanceof HTMLTextAreaElement)
        document.activeElement.value += more;
    };

    /* ------------------------------------------------------------------------- what is shown */

    const title =
      choice.title ?? say(saves ? "saveFile" : choice.folders ? "openFolder" : "openFile");
    dialog.classList.add("file-dialog");
    dialog.setAttribute("aria-label", title);

    const trail = element("nav", { className: "file-trail" });
    const problem = element("p", { className: "field-error file-problem", role: "alert" });
    const name = element("input", {
      className: "input",
      value: saves ? choice.name : "",
      spellcheck: false,
      autocomplete: "off",
      "data-autofocus": saves ? "" : undefined,
      oninput: refresh,
    });
    const filter = element(
      "select",
      { className: "select", "aria-label": say("fileType"), onchange: () => changeType() },
      ...filters.map(({ name: label }, index) =>
        element("option", { value: String(index) }, label),
      ),
    );
    const confirm = element(
      "button",
      { type: "submit", className: "button button-primary" },
      choice.buttonLabel ?? say(saves ? "save" : choice.folders ? "choose" : "open"),
    );
    const list = fileList(choice.language, choice.multiple && !saves, {
      selected(entries) {
        selected = entries;
        const file = entries.length === 1 && !entries[0]?.folder && entries[0];
        if (file || !saves) name.value = file ? file.name : "";
        refresh();
      },
      opened(entry) {
        if (entry?.folder) void enter(entry.path);
        else if (entry || name.value) form.requestSubmit();
      },
      missed(typed) {
        name.value = typed;
        refresh();
      },
      left: leave,
    });
    if (saves) list.node.removeAttribute("data-autofocus");

    const places = element(
      "nav",
      { className: "file-places", "aria-label": say("places") },
      ...choice.places.map(place =>
        element(
          "button",
          {
            type: "button",
            className: "menu-item",
            title: place.path,
            "data-path": place.path,
            onclick: () => enter(place.path),
          },
          icon(placeIcons[place.icon]),
          place.name,
        ),
      ),
    );

    /* ------------------------------------------------------------------------ going about folders */

    async function enter(path: string, marked?: string): Promise<void> {
      try {
        const found = await ask("list", path);
        listing = { ...found, entries: found.entries.toSorted(inOrder) };
        problem.textContent = "";
        show(marked);
      } catch (error) {
        problem.textContent = (error as Error).message;
      }
    }

    function leave(): void {
      const [parent, self] = listing?.trail.slice(-2) ?? [];
      if (parent && self) void enter(parent.path, self.name);
    }

    function chosenType(): readonly string[] {
      return filters[Number(filter.value)]?.extensions ?? [];
    }

    /** A name that ends as another of the types does follows the choice. */
    function changeType(): void {
      const typed = name.value.trim();
      if (saves && matches(typed, offered) && !matches(typed, chosenType()))
        name.value = withExtension(typed.slice(0, baseLength(typed)), chosenType());
      show();
    }

    function show(marked?: string): void {
      if (!listing) return;
      const { path, entries } = listing;
      const fits = (entry: FileEntry) =>
        entry.folder || (!choice.folders && matches(entry.name, chosenType()));
      const shown = entries.filter(fits);
      list.show(shown, marked, say(entries.length ? "noMatch" : "emptyFolder"));
      trail.replaceChildren(
        ...listing.trail.map((step, index, { length }) =>
          element(
            "button",
            {
              type: "button",
              className: "button button-quiet button-small",
              "aria-current": index === length - 1 ? "location" : undefined,
              onclick: () => enter(step.path),
            },
            step.name,
          ),
        ),
      );
      trail.scrollLeft = trail.scrollWidth;
      for (const place of places.children) {
        place.toggleAttribute("aria-current", place.getAttribute("data-path") === path);
      }
      refresh();
    }

    function refresh(): void {
      const ready =
        name.value.trim() !== "" ||
        (!saves && (choice.folders || selected.some(entry => !entry.folder)));
      // A folder that is marked can always be entered.
      confirm.disabled = !ready && selected.length !== 1;
    }

    async function makeFolder(): Promise<void> {
      const wanted = await askFolderName(choice);
      if (!wanted || !listing) return;
      try {
        await enter(await ask("makeFolder", listing.path, wanted));
      } catch (error) {
        problem.textContent = (error as Error).message;
      }
    }

    /* ------------------------------------------------------------------------------------ choosing */

    async function accept(): Promise<void> {
      // A slow folder may still be on its way when the name has long been typed.
      await begun;
      if (!listing) return;
      if (saves) return save(listing.path);
      const typed = name.value.trim();
      if (typed && typed !== selected[0]?.name) return openTyped(listing.path, typed);
      const files = selected.filter(entry => entry.folder === choice.folders);
      const [first] = selected;
      if (files.length) choose(files.map(entry => entry.path));
      else if (choice.folders) choose([listing.path]);
      else if (first) await enter(first.path);
    }

    /** Also a whole path: a share of the network stands in no list. */
    async function openTyped(folder: string, typed: string): Promise<void> {
      const { path, is } = await ask("find", folder, typed);
      const fits = filters.some(({ extensions }) => matches(path, extensions));
      if (is === "folder" && !choice.folders) await enter(path);
      else if (is === (choice.folders ? "folder" : "file") && fits) choose([path]);
      else problem.textContent = say(is === "file" && !fits ? "otherType" : "noFile", typed);
    }

    async function save(folder: string): Promise<void> {
      const [only] = selected;
      if (only?.folder && document.activeElement === list.node) return enter(only.path);
      const typed = name.value.trim();
      const wanted = matches(typed, offered) ? typed : withExtension(typed, chosenType());
      const { path, is, problem: refusal } = await ask("find", folder, wanted);
      if (refusal) throw new Error(refusal);
      if (is === "folder") {
        name.value = "";
        return enter(path);
      }
      if (is === "file") {
        const pressed = await askUser({
          kind: "warning",
          message: say("replaceTitle", wanted),
          detail: say("replaceDetail"),
          buttons: [say("replace"), say("cancel")],
          defaultIndex: 1,
          cancelIndex: 1,
        });
        if (pressed === 1) return name.focus();
      }
      choose([path]);
    }

    const begun = enter(choice.folder, saves ? undefined : choice.name).then(() => {
      // Who types already goes on.
      if (saves && name.value === choice.name) name.setSelectionRange(0, baseLength(name.value));
    });

    const form = element(
      "form",
      {
        className: "file-form",
        onsubmit: (event: Event) => {
          event.preventDefault();
          // A second press comes too early: the first may have raised a question.
          if (accepting) return;
          accepting = true;
          given = name.value;
          name.setSelectionRange(given.length, given.length);
          accept()
            .catch(error => {
              problem.textContent = error.message;
            })
            .finally(() => {
              accepting = false;
            });
        },
      },
      element(
        "header",
        { className: "dialog-head" },
        element("h2", { className: "dialog-title" }, title),
        Boolean(choice.message) && element("p", { className: "dialog-lead" }, choice.message),
      ),
      element(
        "div",
        { className: "file-middle" },
        places,
        element(
          "div",
          { className: "file-main" },
          element(
            "div",
            { className: "file-bar" },
            iconButton("arrowUp", say("up"), leave),
            trail,
            (saves || choice.createFolder) && iconButton("plus", say("newFolder"), makeFolder),
          ),
          list.node,
          problem,
        ),
      ),
      element(
        "footer",
        { className: "dialog-actions file-foot" },
        element(
          "label",
          { className: "file-name-field" },
          element(
            "span",
            { className: "field-label" },
            say(choice.folders ? "folderName" : "fileName"),
          ),
          name,
        ),
        !choice.folders && filters.length > 1 && filter,
        element(
          "button",
          { type: "button", className: "button", onclick: () => finish([]) },
          say("cancel"),
        ),
        confirm,
      ),
    );
    return [form];
  });
}

const placeIcons = {
  home: "user",
  folder: "folder",
  file: "file",
  download: "download",
  drive: "grid",
} as const;

function iconButton(name: Parameters<typeof icon>[0], label: string, onclick: () => void) {
  return element(
    "button",
    { type: "button", className: "icon-button", title: label, "aria-label": label, onclick },
    icon(name),
  );
}

function askFolderName({ language }: FileChoice): Promise<string> {
  return showModal("", (finish, dialog) => {
    const label = text(language, "folderName");
    dialog.setAttribute("aria-label", text(language, "newFolder"));
    const name = element("input", {
      className: "input",
      "aria-label": label,
      "data-autofocus": "",
    });
    const form = element(
      "form",
      {
        onsubmit: (event: Event) => {
          event.preventDefault();
          finish(name.value.trim());
        },
      },
      element(
        "header",
        { className: "dialog-head" },
        element("h2", { className: "dialog-title" }, text(language, "newFolder")),
      ),
      element("div", { className: "dialog-body" }, name),
      element(
        "footer",
        { className: "dialog-actions" },
        element(
          "button",
          { type: "button", className: "button", onclick: () => finish("") },
          text(language, "cancel"),
        ),
        element("button", { className: "button button-primary" }, text(language, "create")),
      ),
    );
    return [form];
  });
}

function matches(name: string, extensions: readonly string[]): boolean {
  const lower = name.toLowerCase();
  return extensions.some(one => one === "*" || lower.endsWith(`.${one.toLowerCase()}`));
}

/** A name typed without one of the filter's endings gets the first of them. */
function withExtension(name: string, extensions: readonly string[]): string {
  const [first] = extensions;
  return !first || matches(name, extensions) ? name : `${name}.${first}`;
}

function baseLength(name: string): number {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? dot : name.length;
}
