import { type IconName, icons } from "../../../ui/icons.ts";

type Child = Node | string | false | undefined;

/** A new element with properties (attributes, where the name has a hyphen or is "role") and children. */
export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Record<string, unknown> = {},
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  for (const [name, value] of Object.entries(properties)) {
    if (value === undefined) continue;
    if (name.includes("-") || name === "role") made.setAttribute(name, String(value));
    else (made as unknown as Record<string, unknown>)[name] = value;
  }
  made.append(...children.filter(child => child !== false && child !== undefined));
  return made;
}

/** One of the interface's line pictures. */
export function icon(name: IconName, size = 18): SVGElement {
  const space = "http://www.w3.org/2000/svg";
  const picture = document.createElementNS(space, "svg");
  const attributes = {
    "aria-hidden": "true",
    width: size,
    height: size,
    viewBox: "0 0 20 20",
    fill: "none",
    stroke: "currentColor",
    "stroke-width": 1.5,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  };
  for (const [key, value] of Object.entries(attributes)) picture.setAttribute(key, String(value));
  const path = document.createElementNS(space, "path");
  path.setAttribute("d", icons[name]);
  picture.append(path);
  return picture;
}
