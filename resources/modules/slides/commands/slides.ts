/** The slides of the deck, and the sections in which they stand. */
import {
  type Command,
  command,
  type Entry,
  field,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { asOneStep, edit, goTo, select, tryEdit } from "../deck/edit.ts";
import { nodesIn } from "../deck/nodes.ts";
import { deck, fitWidthPx, sceneOf } from "../deck/state.ts";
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

export const layoutName = (name: string): string =>
  (Object.hasOwn(layoutNames, name) && layoutNames[name]) || name;

/** The section that comes of itself before the first one that the user makes is named in English too. */
export const sectionName = (name: string): string =>
  name === "Default Section" ? say("Phần mở đầu", name) : name;

async function layoutsOffered() {
  const { layouts = [] } = (await tavri.slides.getLayouts()) ?? {};
  // A layout that is made on demand would not exist for the others in a room.
  return layouts.filter(({ path }) => !deck.now.isShared || !path.startsWith("builtin:"));
}

async function layoutField() {
  const layouts = await layoutsOffered();
  const choices = layouts.map(({ path, name }) => ({ value: path, label: layoutName(name) }));
  return { layoutPath: field.choice(say("Bố cục", "Layout"), layouts[0]?.path ?? "", choices) };
}

const layoutOfType = async (type: string) =>
  (await layoutsOffered()).find(({ layoutType }) => layoutType === type)?.path;

/** Makes a title slide of the empty one with which a new deck begins. */
export function addTitle(): Promise<unknown> {
  return asOneStep(async () => {
    const layoutPath = await layoutOfType("title");
    await edit(async ({ slideIndex }) =>
      layoutPath ? tavri.slides.setLayout({ slideIndex, layoutPath }) : null,
    );
    // The master of a new deck has no styles: the words would stand in the corners of their boxes.
    select({ nodes: nodesIn(sceneOf(deck.now)) });
    await edit(target => tavri.text.setParagraphFormat({ ...target, align: "center" }));
    await edit(target => tavri.text.setAnchor({ ...target, anchor: "bottom" }));
    select({ nodes: deck.now.selection.nodes.slice(0, 1) });
  });
}

const after = () => ({ sourceIndex: deck.now.slideIndex, fitWidthPx });

export function newSlide({ isOpen, masters }: Context): Command {
  return {
    label: say("Trang mới", "New slide"),
    icon: "plus",
    keys: "Ctrl+M",
    when: isOpen && !masters,
    run: () =>
      edit(async () => {
        const layoutPath = deck.now.slides.length
          ? await layoutOfType("obj")
          : (await layoutsOffered())[0]?.path;
        return layoutPath
          ? tavri.slides.addWithLayout({ ...after(), layoutPath })
          : tavri.slides.duplicate({ ...after(), clearText: true });
      }),
  };
}

export async function deleteSlide(): Promise<void> {
  if (deck.now.slides.length === 1)
    throw worded(say("bài cần có ít nhất một trang.", "a presentation needs one slide."));
  await edit(({ slideIndex }) => tavri.slides.delete(slideIndex));
}

export function moveSlide(fromIndex: number, toIndex: number): Promise<boolean> {
  return tryEdit(async () => {
    const moved = await tavri.slides.move({ fromIndex, toIndex });
    return moved && { ...moved, index: toIndex };
  });
}

export function slideEntries(c: Context): Entry[] {
  const { onSlide: when, slideIndex, slides, scene } = c;
  return [
    newSlide(c),
    command({
      label: say("Trang mới theo bố cục", "New slide with a layout"),
      when,
      fields: layoutField,
      run: layout => edit(() => tavri.slides.addWithLayout({ ...after(), ...layout })),
    }),
    {
      label: say("Trang trống", "Empty slide"),
      when,
      run: () => edit(() => tavri.slides.addBlank(after())),
    },
    {
      label: say("Nhân đôi trang", "Duplicate the slide"),
      keys: "Ctrl+D",
      when,
      run: () => edit(() => tavri.slides.duplicate(after())),
    },
    {
      label: say("Xoá trang", "Delete the slide"),
      when: when && slides.length > 1,
      run: deleteSlide,
    },
    {
      label: say("Ẩn khi chiếu", "Hide in the show"),
      when,
      checked: !!scene?.hidden,
      run: () => edit(() => tavri.slides.setHidden({ slideIndex, hidden: !scene?.hidden })),
    },
    {
      label: say("Chuyển trang lên", "Move the slide up"),
      keys: "Ctrl+ArrowUp",
      when: when && slideIndex > 0,
      run: () => moveSlide(slideIndex, slideIndex - 1),
    },
    {
      label: say("Chuyển trang xuống", "Move the slide down"),
      keys: "Ctrl+ArrowDown",
      when: when && slideIndex < slides.length - 1,
      run: () => moveSlide(slideIndex, slideIndex + 1),
    },
    "-",
    command({
      label: say("Đổi bố cục", "Change the layout"),
      when,
      fields: layoutField,
      run: layout => edit(() => tavri.slides.setLayout({ slideIndex, ...layout })),
    }),
    {
      label: say("Đặt lại theo bố cục", "Reset to the layout"),
      when,
      run: () => tryEdit(() => tavri.slides.setLayout({ slideIndex })),
    },
  ];
}

export function sectionEntries({ onSlide, sections, slideIndex }: Context): Entry[] {
  const place = sections.findIndex(({ slideIndices }) => slideIndices.includes(slideIndex));
  const { id = "", name = "" } = sections[place] ?? {};
  const when = onSlide && place >= 0;
  const nameField = (value: string) => () => ({
    name: field.text(say("Tên phần", "Name of the section"), value, { required: true }),
  });
  const arrange = (ask: () => Promise<unknown>) => edit(async () => !!(await ask()));
  return [
    command({
      label: say("Bắt đầu phần mới từ trang này", "Begin a section here"),
      when: onSlide,
      fields: nameField(""),
      run: ({ name }) => arrange(() => tavri.sections.add({ atSlideIndex: slideIndex, name })),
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
      run: () => edit(() => tavri.sections.move({ id, dir: "up" })),
    },
    {
      label: say("Chuyển phần xuống", "Move the section down"),
      when: when && place < sections.length - 1,
      run: () => edit(() => tavri.sections.move({ id, dir: "down" })),
    },
    {
      label: say("Bỏ phần, giữ các trang", "Remove the section, keep its slides"),
      when,
      run: () => arrange(() => tavri.sections.remove({ id })),
    },
    {
      label: say("Bỏ mọi phần", "Remove all sections"),
      when,
      run: () => arrange(() => tavri.sections.set([])),
    },
  ];
}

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
