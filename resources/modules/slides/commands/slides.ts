/** The slides of the deck, and the sections in which they stand. */
import { clamp } from "../../../../main/common/values.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { addSlide, after, layoutOfType, layoutsOffered } from "../deck/add-slide.ts";
import { asOneStep, deckEdit, edit, goTo, select, tryEdit } from "../deck/edit.ts";
import { goToStrip } from "../deck/keyboard.ts";
import { nodesIn } from "../deck/nodes.ts";
import { chosenAgain, type DeckState, deck, nothing, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import type { Context } from "./context.ts";

/** The usual layouts, whose names files hold in English. */
const layoutNames: Readonly<Record<string, string>> = textsOf({
  "Title Slide": ["Trang tiêu đề", "Title Slide"],
  "Title and Content": ["Tiêu đề và nội dung", "Title and Content"],
  "Section Header": ["Mở đầu một phần", "Section Header"],
  "Two Content": ["Hai cột nội dung", "Two Content"],
  Comparison: ["So sánh", "Comparison"],
  "Title Only": ["Chỉ có tiêu đề", "Title Only"],
  slideMaster1: ["Trang mẫu chính", "Master"],
  Blank: ["Trang trắng", "Blank"],
  "Content with Caption": ["Nội dung và chú thích", "Content with Caption"],
  "Picture with Caption": ["Ảnh và chú thích", "Picture with Caption"],
});

/**
 * `Object.hasOwn` keeps a layout called `constructor` or `toString` from matching a member that
 * every object inherits. A name outside the table is shown as it stands.
 */
export const layoutName = (name: string): string =>
  (Object.hasOwn(layoutNames, name) && layoutNames[name]) || name;

/** The section that comes of itself before the first one that the user makes is named in English too. */
export const sectionName = (name: string): string =>
  name === "Default Section" ? say("Phần mở đầu", name) : name;

/**
 * The answer is an object with `layoutPath` alone, so that the commands can spread it straight
 * into their calls. The first layout is chosen beforehand, or an empty path when there is none.
 */
async function layoutField() {
  // Those of the slide's own design first: another design may have the same names.
  const own = await layoutsOffered(deck.now.slideIndex);
  // Without an index the call may give the slide's own layouts again, so those are dropped here.
  // They are compared by path, since names can repeat between designs.
  const others = (await layoutsOffered()).filter(({ path }) => !own.some(one => one.path === path));
  const layouts = [...own, ...others];
  const choices = layouts.map(({ path, name }) => ({ value: path, label: layoutName(name) }));
  return { layoutPath: field.choice(say("Bố cục", "Layout"), layouts[0]?.path ?? "", choices) };
}

/** Makes a title slide of the empty one with which a new deck begins. Gives the state in which its title is chosen. */
export async function addTitle(): Promise<DeckState> {
  // The layout has to come first, because the boxes that are formatted afterwards are those of the
  // slide that it gives. The two formats and the selection then follow in turn.
  await asOneStep(async () => {
    const layoutPath = await layoutOfType("title", deck.now.slideIndex);
    // Where the deck has no title layout, the edit gives null and leaves the layout alone.
    const made = await edit(async ({ slideIndex }) =>
      layoutPath ? tavri.slides.setLayout({ slideIndex, layoutPath }) : null,
    );
    // `chosenAgain` may have nothing to give, and the state from the edit then serves in its
    // place.
    const chosen = chosenAgain(made) ?? made;
    // The master of a new deck has no styles: the words would stand in the corners of their boxes.
    const all = { ...chosen, selection: { nodes: nodesIn(sceneOf(chosen)) } };
    // Both formats get `all`, a copy of the state with every node of the slide selected, so they
    // reach all the boxes whatever the user has chosen.
    await edit(target => tavri.text.setParagraphFormat({ ...target, align: "center" }), all);
    await edit(target => tavri.text.setAnchor({ ...target, anchor: "bottom" }), all);
    // The nodes are taken afresh from `deck.now`, since the edits above have changed the slide
    // since `chosen` was made. Of a slide without nodes `slice` gives an empty selection and does
    // not fail.
    select({ nodes: nodesIn(sceneOf(deck.now)).slice(0, 1) });
  });
  return deck.now;
}

/**
 * In the functions here that take a context, its own `edit` hides the imported one of the same
 * name. `addTitle`, `deleteSlide` and `moveSlide` have no context and use the imports.
 */
export function newSlide({ isOpen, masters, edit }: Context): Command {
  return {
    label: say("Trang mới", "New slide"),
    icon: "plus",
    keys: "Ctrl+M",
    when: isOpen && !masters,
    run() {
      goToStrip();
      return edit(addSlide);
    },
  };
}

/**
 * The slide to delete is that of `given`, which need not be the current one. `after` is awaited
 * inside the edit, so the edit has begun while that work is still under way, and if it fails the
 * slide is not deleted. The parameter hides the imported `after` in this function.
 */
export async function deleteSlide(given: DeckState, after?: Promise<void>): Promise<void> {
  // The menu entry has the same condition, but other callers can come here without it, so the last
  // slide is guarded here too, before an edit begins.
  if (deck.now.slides.length === 1)
    throw worded(say("bài cần có ít nhất một trang.", "a presentation needs one slide."));
  await edit(async ({ slideIndex }) => {
    await after;
    return tavri.slides.delete(slideIndex);
  }, given);
}

/** Moves a slide of the deck as it is shown by some places, as far as it goes. */
export function moveSlide(fromIndex: number, by: number): Promise<unknown> {
  // A copy of the state that points at the slide to move, with nothing selected, so that a slide
  // other than the current one can be moved.
  const given = { ...deck.now, slideIndex: fromIndex, selection: nothing };
  return tryEdit(async ({ slideIndex }) => {
    // Of five slides, the one at index 3 moved by 4 would land at 7 and is held at 4, the last
    // place. The one at index 0 moved by -1 stays at 0; `moved` is then false and no call is made.
    const toIndex = clamp(slideIndex + by, 0, deck.now.slides.length - 1);
    const moved =
      toIndex !== slideIndex && (await tavri.slides.move({ fromIndex: slideIndex, toIndex }));
    // The new index travels with the result, so that `tryEdit` learns where the slide went. A
    // result that is false or empty is passed on without it.
    return moved && { ...moved, index: toIndex };
  }, given);
}

/**
 * What is offered and what is ticked depends on the context at the time of building, while most
 * actions take the slide from the target that their edit hands them.
 */
export function slideEntries(c: Context): Entry[] {
  const { onSlide: when, slideIndex, slides, scene, edit, tryEdit } = c;
  return [
    newSlide(c),
    command({
      label: say("Trang mới theo bố cục", "New slide with a layout"),
      when,
      fields: layoutField,
      // `layout` is the form's answer, its path alone, and the position comes from
      // `after(target)`. The blank slide and the duplicate below get their position from the same
      // helper.
      run: layout => edit(target => tavri.slides.addWithLayout({ ...after(target), ...layout })),
    }),
    {
      label: say("Trang trống", "Empty slide"),
      when,
      run: () => edit(target => tavri.slides.addBlank(after(target))),
    },
    {
      label: say("Nhân đôi trang", "Duplicate the slide"),
      keys: "Ctrl+D",
      when,
      run: () => edit(target => tavri.slides.duplicate(after(target))),
    },
    {
      label: say("Xoá trang", "Delete the slide"),
      when: when && slides.length > 1,
      // The context itself serves as the state, so the slide deleted is the one for which the menu
      // was built.
      run: () => deleteSlide(c),
    },
    {
      label: say("Ẩn khi chiếu", "Hide in the show"),
      when,
      checked: !!scene?.hidden,
      // Writes the opposite of the tick shown, taken from the same scene, so that the entry does
      // what its mark promises. Without a scene the tick is off and the value written is true.
      run: () =>
        edit(({ slideIndex }) => tavri.slides.setHidden({ slideIndex, hidden: !scene?.hidden })),
    },
    {
      label: say("Chuyển trang lên", "Move the slide up"),
      keys: "Ctrl+ArrowUp",
      when: when && slideIndex > 0,
      // `moveSlide` would stop at the ends by itself. The conditions on this entry and the next
      // serve to show that there is no further to go.
      run: () => moveSlide(slideIndex, -1),
    },
    {
      label: say("Chuyển trang xuống", "Move the slide down"),
      keys: "Ctrl+ArrowDown",
      when: when && slideIndex < slides.length - 1,
      run: () => moveSlide(slideIndex, 1),
    },
    "-",
    command({
      label: say("Đổi bố cục", "Change the layout"),
      when,
      fields: layoutField,
      run: layout => edit(({ slideIndex }) => tavri.slides.setLayout({ slideIndex, ...layout })),
    }),
    {
      label: say("Đặt lại theo bố cục", "Reset to the layout"),
      when,
      // The same call as for changing the layout, but without a `layoutPath`: that is how a reset
      // is asked for.
      run: () => tryEdit(({ slideIndex }) => tavri.slides.setLayout({ slideIndex })),
    },
  ];
}

/**
 * A slide that stands in no section gives a place of -1. The lookup then finds nothing, `id` and
 * `name` become empty, and `when` turns off everything but the first entry, which needs only a
 * slide.
 */
export function sectionEntries({ onSlide, sections, slideIndex, edit }: Context): Entry[] {
  const place = sections.findIndex(({ slideIndices }) => slideIndices.includes(slideIndex));
  const { id = "", name = "" } = sections[place] ?? {};
  const when = onSlide && place >= 0;
  const nameField = (value: string) => () => ({
    name: field.text(say("Tên phần", "Name of the section"), value, { required: true }),
  });
  // `deckEdit` is told just whether something came back, as true or false. The two moves skip this
  // step and hand over their result as it is.
  const arrange = (ask: () => Promise<unknown>) => deckEdit(async () => !!(await ask()));
  return [
    command({
      label: say("Bắt đầu phần mới từ trang này", "Begin a section here"),
      when: onSlide,
      fields: nameField(""),
      // A new section begins at a slide, so this needs the target of `edit`. The other entries
      // name a section by its `id`, or mean all of them, and do without a slide.
      run: ({ name }) =>
        edit(
          async ({ slideIndex }) =>
            !!(await tavri.sections.add({ atSlideIndex: slideIndex, name })),
        ),
    }),
    command({
      label: say("Đổi tên phần", "Rename the section"),
      when,
      fields: nameField(sectionName(name)),
      run: ({ name }) => arrange(() => tavri.sections.rename({ id, name })),
    }),
    {
      label: say("Chuyển phần lên", "Move the section up"),
      when: when && place > 0,
      run: () => deckEdit(() => tavri.sections.move({ id, dir: "up" })),
    },
    {
      label: say("Chuyển phần xuống", "Move the section down"),
      when: when && place < sections.length - 1,
      run: () => deckEdit(() => tavri.sections.move({ id, dir: "down" })),
    },
    {
      label: say("Bỏ phần, giữ các trang", "Remove the section, keep its slides"),
      when,
      run: () => arrange(() => tavri.sections.remove({ id })),
    },
    {
      label: say("Bỏ mọi phần", "Remove all sections"),
      when,
      // An empty list stands for no sections at all, whichever one holds the current slide.
      run: () => arrange(() => tavri.sections.set([])),
    },
  ];
}

/**
 * While the masters are open the keys walk through them, otherwise through the slides. Targets are
 * not limited here: with five slides, `goTo` gets -1 for PageUp on the first and 5 for PageDown on
 * the last.
 */
export function slideKeys({ masters, masterIndex, slideIndex, slides }: Context): Command[] {
  const now = masters ? masterIndex : slideIndex;
  const places = {
    PageUp: now - 1,
    ArrowUp: now - 1,
    PageDown: now + 1,
    ArrowDown: now + 1,
    Home: 0,
    End: (masters ?? slides).length - 1,
  };
  return Object.entries(places).map(([keys, index]) => ({
    label: keys,
    keys,
    run: () => goTo(index),
  }));
}
