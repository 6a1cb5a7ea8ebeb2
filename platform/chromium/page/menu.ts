/*
 * Builds a menu with all its submenus at once, shows the top one, and settles the promise through
 * `finish`. `build` makes the elements and numbers the lines, `show` places a menu, and `fold`
 * removes the deeper ones. They share `open`, the menus now on view with the outermost first, so
 * that a menu's level is its index there. Submenus hang beside their parent in `layer`, not inside
 * it.
 */
import type { DrawnMenu, MenuLine } from "./contract.ts";
import { element } from "./dom.ts";
import { frames } from "./frames.ts";
import { borrowKeyboard } from "./keyboard.ts";

const edge = 4;

/** Shows a menu above the pages until a line is chosen or the user turns away. Numbers go through all lines. */
export function chooseFromMenu({ at, lines }: DrawnMenu): Promise<number | undefined> {
  return new Promise(resolve => {
    const giveBack = borrowKeyboard();
    const open: HTMLElement[] = [];
    // Takes every press outside the menu, also above the pages' frames.
    const shade = element("div", { className: "menu-shade" });
    // What is above the page leaves everything below it without life.
    const layer = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.body;
    // Raised before a submenu is built, so a line comes before its own sublines: A, a separator, B
    // with B1 and B2, then C get 0, 1, 2, 3, 4 for A, B, B1, B2, C. Separators take no number,
    // disabled lines do.
    let last = -1;

    function finish(chosen?: number): void {
      shade.remove();
      for (const menu of open) menu.remove();
      giveBack(chosen === undefined ? undefined : "page at once");
      resolve(chosen);
    }

    function build(menuLines: readonly MenuLine[], level: number): HTMLElement {
      const menu = element(
        "div",
        { className: "menu", role: "menu", popover: "manual", tabIndex: -1 },
        ...menuLines.map(line => {
          if (line.separator) return element("hr", { className: "menu-separator" });
          const number = ++last;
          const inner = line.lines && build(line.lines, level + 1);
          const button = element(
            "button",
            {
              type: "button",
              className: "menu-item",
              role: line.checked === undefined ? "menuitem" : "menuitemcheckbox",
              "aria-checked": line.checked,
              "aria-haspopup": inner ? "menu" : undefined,
              disabled: line.disabled === true,
              title: line.tooltip ?? "",
              onclick: () => (inner ? unfold() : finish(number)),
              onpointerenter: () => {
                // Closes what a neighbouring line had unfolded, before this line's own submenu
                // takes that level.
                fold(level + 1);
                if (inner) unfold();
              },
            },
            element(
              "span",
              {},
              line.label,
              Boolean(line.secondLine) &&
                element("small", { className: "menu-second" }, line.secondLine),
            ),
            element(
              "span",
              { className: "menu-item-note" },
              line.checked ? "✓" : inner ? "›" : (line.keys ?? ""),
            ),
          );
          const unfold = () => {
            if (!inner || inner.isConnected) return;
            const { right, left, top } = button.getBoundingClientRect();
            show(inner, right, top - edge, left);
          };
          inner?.addEventListener("keydown", event => {
            if (event.key !== "ArrowLeft") return;
            fold(level + 1);
            // The focused line has just been removed with its menu; without this the next arrow
            // key would reach no menu.
            button.focus();
          });
          return button;
        }),
      );
      menu.addEventListener("keydown", move);
      return menu;
    }

    function show(menu: HTMLElement, x: number, y: number, otherSide = x): void {
      layer.append(menu);
      menu.showPopover();
      open.push(menu);
      // Measured only now, because a popover that is not shown has no size.
      const { offsetWidth: width, offsetHeight: height } = menu;
      // With a window 1000 wide, a submenu 150 wide and a line from 700 to 900, 900 + 150 + 4 is
      // too much, so it goes to 700 - 150 = 550.
      const left = x + width + edge <= innerWidth ? x : Math.max(edge, otherSide - width);
      menu.style.left = `${left}px`;
      // The top edge wins: a menu taller than the window starts at 4 and runs out below.
      menu.style.top = `${Math.max(edge, Math.min(y, innerHeight - height - edge))}px`;
      itemsIn(menu)[0]?.focus();
    }

    function fold(level: number): void {
      for (const menu of open.splice(level)) menu.remove();
    }

    function move(event: KeyboardEvent): void {
      const menu = event.currentTarget as HTMLElement;
      const items = itemsIn(menu);
      const now = items.indexOf(document.activeElement as HTMLElement);
      const { key } = event;
      // With no line focused `now` is -1, so down goes to the first line and up to the last; both
      // wrap around at the ends.
      if (key === "ArrowDown") items[(now + 1) % items.length]?.focus();
      else if (key === "ArrowUp") items.at(now <= 0 ? -1 : now - 1)?.focus();
      else if (key === "Home") items[0]?.focus();
      else if (key === "End") items.at(-1)?.focus();
      else if (key === "ArrowRight") {
        if (items[now]?.hasAttribute("aria-haspopup")) items[now]?.click();
      } else if (key === "Escape" || key === "Tab") finish();
      else return;
      event.preventDefault();
      event.stopPropagation();
    }

    shade.addEventListener("pointerdown", () => finish());
    shade.addEventListener("contextmenu", event => event.preventDefault());
    layer.append(shade);
    const origin = frames.originOf(at.frame);
    show(build(lines, 0), origin.x + at.x, origin.y + at.y);
  });
}

function itemsIn(menu: HTMLElement): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>(".menu-item:not(:disabled)")];
}
