import { css, type Declarations } from "./css.ts";

export function make(
  tag: string,
  className: string,
  style: Declarations | string = "",
  ...children: (Node | string)[]
): HTMLElement {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (style) element.style.cssText = typeof style === "string" ? style : css(style);
  element.append(...children);
  return element;
}

export interface Box {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}

/** Gives places on the screen as places in an element, whatever the zoom. It holds until something scrolls. */
export function ruler(origin: HTMLElement): (what: Element | Box) => Box {
  const { top: y, left: x, width } = origin.getBoundingClientRect();
  const scale = width / Number.parseFloat(getComputedStyle(origin).width) || 1;
  return what => {
    const { top, bottom, left, right } =
      what instanceof Element ? what.getBoundingClientRect() : what;
    return {
      top: (top - y) / scale,
      bottom: (bottom - y) / scale,
      left: (left - x) / scale,
      right: (right - x) / scale,
    };
  };
}

/** A length of an element's computed style, in pixels. */
export function lengthOf(element: Element | null | undefined, property: string): number {
  return (element && Number.parseFloat(getComputedStyle(element).getPropertyValue(property))) || 0;
}

/** The elements of a node's children, without what the editor has put between them. */
export function childElements(parent: Element): HTMLElement[] {
  return [...parent.children].filter(
    child => !child.classList.contains("ProseMirror-widget"),
  ) as HTMLElement[];
}

/** A copy of a table with its columns, and only some of its rows. */
export function copyWithRows(table: Element, rows: readonly Element[]): HTMLElement {
  const copy = table.cloneNode() as HTMLElement;
  copy.append(
    table.firstElementChild?.cloneNode(true) ?? "",
    make("tbody", "", "", ...rows.map(row => row.cloneNode(true))),
  );
  return copy;
}
