/** Items of lists whose labels stand as text before their words: so Word copies all, and our pages those that HTML lacks. */
import { BULLETS, TOLD } from "../../../../main/common/lists/html.ts";
import {
  isNumerals,
  type Numerals,
  readLabel,
  usualBullet,
} from "../../../../main/common/lists/labels.ts";
import { clamp, integerOf, lookup } from "../../../../main/common/values.ts";
import type { List } from "./content.ts";

/** A list that is being read. */
export interface OpenList {
  list: List;
  /** In its document, where its items have labels: empty where these do not tell it. */
  readonly name?: string | undefined;
  /** Of its next item. */
  next: number;
}

interface Membership {
  /** Of the list in its document, where that is told. */
  readonly name?: string;
  readonly level: number;
  /** With which it is counted; absent for a sign. */
  readonly numerals?: Numerals | undefined;
}

const DEEPEST = 8;
/** Such as "=>". */
const LONGEST_SIGN = 3;

/**
 * Takes the labels away from such items, and tells their lists. One that no list can count stays before its words: for
 * that paragraph there is null.
 */
export function takeLabels(page: Document): Map<Element, OpenList | null> {
  const items = new Map<Element, OpenList | null>();
  const styles = [...page.querySelectorAll("style")].map(({ textContent }) => textContent).join();
  for (const element of page.querySelectorAll<HTMLElement>(
    `span:is([${TOLD}], [data-style*=mso-list])`,
  )) {
    const item = element.closest<HTMLElement>("p, div, li, td, h1, h2, h3, h4, h5, h6");
    const label = element.textContent.trim();
    if (!item || item === element || item.tagName === "TD" || !label) continue;
    const membership = element.hasAttribute(TOLD)
      ? ownMembership(element)
      : wordMembership(element, item, label, styles);
    if (!membership) continue;
    const { name = "", level, numerals } = membership;
    const read = numerals ? readLabel(label, numerals) : readSign(label);
    // Papers count their headings by other means than lists.
    if (!read || /^H\d$/.test(item.tagName)) {
      element.textContent = `${label} `;
      items.set(item, null);
      continue;
    }
    const { number, sign } = read;
    const list: List = {
      isOrdered: numerals !== undefined,
      level: clamp(level, 0, DEEPEST),
      letters: numerals === "digits" ? undefined : numerals,
      sign: sign === "%." || sign === usualBullet(level) ? undefined : sign,
    };
    items.set(item, { list, name, next: number });
    element.remove();
    // Word has a blank where an item has no words. It keeps the item of a text, but a cell has its number alone.
    if (item.closest("td, th")) item.querySelector("o\\:p")?.remove();
  }
  return items;
}

/** Some programs draw a circle as a letter. */
const readSign = (label: string) =>
  label.length <= LONGEST_SIGN
    ? { number: 1, sign: label === "o" ? BULLETS.circle : label }
    : undefined;

function ownMembership(element: Element): Membership {
  const [level, numerals = ""] = (element.getAttribute(TOLD) ?? "").split(" ");
  return { level: integerOf(level) ?? 0, numerals: isNumerals(numerals) ? numerals : undefined };
}

const wordNumerals: Readonly<Record<string, Numerals>> = {
  ...{ "alpha-upper": "upperLetter", "alpha-lower": "lowerLetter" },
  ...{ "roman-upper": "upperRoman", "roman-lower": "lowerRoman" },
};

/** The paragraph names its list, of which the style sheet tells how it counts. */
function wordMembership(
  { dataset }: HTMLElement,
  item: HTMLElement,
  label: string,
  styles: string,
): Membership | undefined {
  const [, list, level, name] =
    /mso-list:\s*(l\d+)\s+level(\d)\s+(lfo\d+)/.exec(item.dataset.style ?? "") ?? [];
  if (!/mso-list:\s*Ignore/i.test(dataset.style ?? "") || !name) return undefined;
  const [, counting = ""] =
    new RegExp(
      `@list ${list}:level${level}\\s*\\{[^}]*?mso-level-number-format:\\s*([\\w-]+)`,
    ).exec(styles) ?? [];
  const isSign = /^(?:o|[^\p{L}\d]+)$/u.test(label);
  const numerals = lookup(wordNumerals, counting) ?? (isSign ? undefined : "digits");
  return { name, level: Number(level) - 1, numerals };
}
