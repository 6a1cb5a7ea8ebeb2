/**
 * The browser spends time on every block of the text at every key, wherever it stands. So in a long document those
 * far from the window and the caret are not displayed, and the others are held at the places that they had.
 */
import { type Box, ruler } from "../showing/dom.ts";

/** A document of fewer pixels stays whole. */
const LONG = 20_000;
/** So many pixels around what is seen stay displayed. */
const AROUND = 1500;

interface Placed {
  readonly element: HTMLElement;
  readonly box: Box;
  /** Without it, text would flow otherwise or a key find no place to go to. */
  readonly stays: boolean;
  isResting?: boolean;
}

/** A section, or the holder of the sheets, which have places of their own. */
interface Group {
  readonly section?: Placed;
  readonly members: readonly Placed[];
}

export class Resting {
  readonly #paper: HTMLElement;
  #groups: readonly Group[] = [];
  #boxes = new Map<Element | null | undefined, Box>();
  /** What was displayed last, to tell when there is nothing to do. */
  #shown = "";

  constructor(paper: HTMLElement) {
    this.#paper = paper;
  }

  /** Notes where everything stands. All has to be displayed. */
  measure(sheets: Element, text: Element): void {
    const measure = ruler(this.#paper);
    const placed = (element: Element, stays = false): Placed => ({
      element: element as HTMLElement,
      box: measure(element),
      stays,
    });
    const isLong = this.#paper.offsetHeight > LONG;
    const sections = isLong ? [...text.querySelectorAll<HTMLElement>(":scope > section")] : [];
    const ends = [sections[0]?.firstElementChild, sections.at(-1)?.lastElementChild];
    this.#groups = sections
      .filter(({ style }) => !style.columnCount)
      .map<Group>(section => ({
        section: placed(section),
        members: Array.from(section.children, block =>
          placed(block, ends.includes(block) || block.querySelector(".beside") !== null),
        ),
      }))
      .concat(isLong ? { members: Array.from(sheets.children, sheet => placed(sheet)) } : []);
    this.#boxes = new Map(
      this.#groups.flatMap(({ members }) => members.map(({ element, box }) => [element, box])),
    );
  }

  /** Whether a block of a long document is as high as when it was measured. */
  hasItsHeight(block: Element): boolean {
    const [then, now] = [this.#boxes.get(block), ruler(this.#paper)(block)];
    return then !== undefined && Math.abs(then.bottom - then.top - now.bottom + now.top) < 0.5;
  }

  /** Displays what lies around the window and around some blocks, and lets the rest go. */
  showAround(blocks: readonly (Element | null | undefined)[]): void {
    if (this.#groups.length === 0) return;
    const seen = ruler(this.#paper)({ top: 0, bottom: innerHeight, left: 0, right: 0 });
    const stretches = [seen, ...blocks.flatMap(block => this.#boxes.get(block) ?? [])].map(
      ({ top, bottom }) => ({
        from: (Math.floor(top / AROUND) - 1) * AROUND,
        to: (Math.ceil(bottom / AROUND) + 1) * AROUND,
      }),
    );
    const shown = JSON.stringify(stretches);
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#display(({ top, bottom }) => stretches.some(({ from, to }) => bottom > from && top < to));
  }

  showAll(): void {
    this.#shown = "";
    this.#display(() => true);
  }

  /** Displays all, and lets nothing rest until it is measured anew. */
  release(): void {
    this.showAll();
    this.#groups = [];
  }

  #display(isNear: (box: Box) => boolean): void {
    for (const { section, members } of this.#groups) {
      let [reached, skips, rests] = [section?.box.top ?? 0, false, false];
      for (const member of members) {
        const { element, box, stays, isResting = false } = member;
        member.isResting = !stays && !isNear(box);
        if (member.isResting !== isResting)
          element.toggleAttribute("data-resting", member.isResting);
        if (!member.isResting) {
          if (section) element.style.marginTop = skips ? `${box.top - reached}px` : "";
          reached = box.bottom;
        }
        skips = member.isResting;
        rests ||= skips;
      }
      if (section)
        section.element.style.minHeight = rests ? `${section.box.bottom - section.box.top}px` : "";
    }
  }
}
