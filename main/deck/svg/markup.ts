import { escapeXmlAttribute } from "../../common/xml/tags.ts";

/** Lists are written with spaces between; what is undefined is left out. */
export type Attributes = Readonly<Record<string, string | number | readonly number[] | undefined>>;

/** Three decimals at most; a number that is none counts as 0. */
export const num = (value: number): number =>
  Number.isFinite(value) ? Math.round(value * 1000) / 1000 : 0;

/** One element. Its attributes are escaped here; its content must be markup already. */
export function tag(name: string, attributes: Attributes = {}, content = ""): string {
  let start = `<${name}`;
  for (const key in attributes) {
    const value = attributes[key];
    if (value === undefined) continue;
    const text =
      typeof value === "string" ? escapeXmlAttribute(value) : [value].flat().map(num).join(" ");
    start += ` ${key}="${text}"`;
  }
  return content ? `${start}>${content}</${name}>` : `${start}/>`;
}

/** The content in a group, when there is anything to say about it. */
export function grouped(attributes: Attributes, content: string): string {
  return content && Object.values(attributes).some(value => value !== undefined)
    ? tag("g", attributes, content)
    : content;
}

export const translate = (x: number, y: number): string =>
  x || y ? `translate(${num(x)} ${num(y)})` : "";
export const rotate = (degrees: number, x = 0, y = 0): string =>
  degrees ? `rotate(${num(degrees)} ${num(x)} ${num(y)})` : "";

/** The value of a transform attribute; the last step acts first. */
export const transforms = (...steps: string[]): string | undefined =>
  steps.filter(Boolean).join(" ") || undefined;

export interface Size {
  w: number;
  h: number;
}

/** Mirrors about the middle of a box. */
export function mirror({ w, h }: Size, across: boolean, down: boolean): string {
  if (!across && !down) return "";
  return `matrix(${across ? -1 : 1} 0 0 ${down ? -1 : 1} ${across ? num(w) : 0} ${down ? num(h) : 0})`;
}

export function rectAttributes({ x, y, w, h }: Size & { x?: number; y?: number }): Attributes {
  return { x: x || undefined, y: y || undefined, width: Math.max(w, 0), height: Math.max(h, 0) };
}
