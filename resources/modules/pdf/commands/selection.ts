/*
 * Turns the selected item into commands: notes, pictures and texts add their own ahead of the
 * command for deleting. The item is read from the shared editor state when the list is built, so
 * the handlers work on that snapshot and the list must be built again after a change. Altered
 * copies go back through `put`, while typing, caret and selection are set directly in the state.
 * The command for text style also works without a selection and then sets the style for new texts.
 */
import { type Command, command, field } from "../../common/index.ts";
import { canEdit, put, set, state } from "../editor.ts";
import {
  colourFrom,
  hexOf,
  type Item,
  isNote,
  mapped,
  type Note,
  type Picture,
  type SavedMark,
  type TextStyle,
} from "../edits/items.ts";
import { repliesTo, replyTo } from "../edits/marks.ts";
import { boxAround, centreOf, drawnFill, pickPicture, sidesOf } from "../edits/pictures.ts";
import { checked } from "../edits/text.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

const familyNames: Record<string, string> = {
  arial: "Arial",
  times: "Times New Roman",
  courier: "Courier New",
};
const noteField = (contents = "") => ({
  contents: field.lines(texts.contents, contents, { required: true }),
});

/** What can be done with the selected thing. */
export function selectionCommands(): Command[] {
  // When editing is not possible the item counts as absent, which leaves just a disabled delete
  // command and, with it, no handler that could change anything.
  const item = canEdit() ? state.selected : undefined;
  // Marks the item and its replies as deleted instead of taking them out, and hands them over in
  // one call so that they go together.
  const remove = async (gone: Item) =>
    put(...[gone, ...(await repliesTo(gone))].map(one => ({ ...one, isDeleted: true })));
  return [
    ...(isNote(item) ? noteCommands(item) : []),
    ...(item?.is === "picture" ? pictureCommands(item) : []),
    ...(item?.is === "text"
      ? [
          {
            label: texts.editText,
            run() {
              const { length } = item.text;
              // Opens the text with the caret behind its last letter. The selection is cleared in
              // the same step, so the text is not selected and typed in at once.
              set({ typing: item, caret: [length, length], selected: undefined });
            },
          },
          textStyleCommand(),
        ]
      : []),
    {
      label: texts.delete,
      icon: "trash",
      // With the tool for texts in hand they are for letters, also when the text has just been ended.
      keys: state.tool === "text" ? [] : ["Delete", "Backspace"],
      when: !!item,
      run: () => item && remove(item),
    },
  ];
}

function noteCommands(note: Note | SavedMark): Command[] {
  return [
    command({
      label: texts.editNote,
      fields: () => noteField(note.contents),
      run: ({ contents }) => put({ ...note, contents }),
    }),
    command({
      label: texts.reply,
      fields: noteField,
      run: async ({ contents }) => put(await replyTo(note, contents)),
    }),
  ];
}

function pictureCommands(picture: Picture): Command[] {
  const { rect, turn, fill } = picture;
  const [cx, cy] = centreOf(rect);
  // Stamps and filled-in marks are excluded: replacing the image or changing the layer is for
  // ordinary pictures.
  const isPlain = picture.as === "content" && !fill;
  const replace = async () => {
    const next = await pickPicture();
    if (!next) return;
    // The picture is enlarged so far that the old box, not its own size, sets the limit in
    // `boxAround`. 300 by 200 becomes 3,000,000 by 2,000,000, with the same proportions.
    const large = { width: next.width * 1e4, height: next.height * 1e4 };
    put({
      ...picture,
      image: next.image,
      rect: boxAround([cx, cy], large, { rotation: turn }, sidesOf(rect)),
    });
  };
  const reword = (text: string) => {
    const next = drawnFill("text", text);
    const [x0, y0, x1, y1] = rect;
    const ratio = next.width / next.height;
    // Keeps the letter height and lets the length follow the new text, from the corner x0, y0. A
    // box 20 high with a ratio of 4 becomes 80 wide; when the picture lies on its side, the width
    // is kept and the height becomes 80.
    const longer: Picture["rect"] =
      turn % 180 ? [x0, y0, x1, y0 + (x1 - x0) * ratio] : [x0, y0, x0 + (y1 - y0) * ratio, y1];
    // The fill's text has to change with the image, since the form reads it from there the next
    // time.
    put({ ...picture, image: next.image, rect: longer, fill: fill && { ...fill, text } });
  };
  return [
    command({
      label: texts.editText,
      when: fill?.kind === "text",
      fields: () => ({ text: field.text(texts.contents, fill?.text, { required: true }) }),
      run: ({ text }) => reword(text),
    }),
    {
      label: texts.turnPicture,
      icon: "rotate",
      when: !fill,
      // A quarter turn about the centre. With the centre at 100, 100, the point 130, 110 goes to
      // 110, 70. `turn` is lowered by 90 along with the box and is not brought back into a fixed
      // range.
      run: () =>
        put({ ...mapped(picture, ([x, y]) => [cx + y - cy, cy - x + cx]), turn: turn - 90 }),
    },
    { label: texts.replacePicture, when: isPlain, run: replace },
    {
      label: texts.belowText,
      when: isPlain && picture.layer !== "belowText",
      run: () => put({ ...picture, layer: "belowText" }),
    },
    {
      label: texts.onTop,
      when: isPlain && picture.layer !== "top",
      run: () => put({ ...picture, layer: "top" }),
    },
  ];
}

/** Of the selected text, else of those that are added from now on. */
export function textStyleCommand(): Command {
  const item = state.selected?.is === "text" ? state.selected : undefined;
  const now = item ?? state.textStyle;
  // Rounded to tenths for the form. When the user leaves it alone, `run` keeps the exact size:
  // 11.04 is shown as 11 and stays 11.04.
  const shownSize = Math.round(now.size * 10) / 10;
  return command({
    label: texts.textStyle,
    when: canEdit(),
    async fields() {
      // The fonts are asked for when the form opens; a family without an entry in `familyNames` is
      // shown by its own value.
      const families = (await tavri.text.fonts()).map(value => ({
        value,
        label: familyNames[value] ?? value,
      }));
      return {
        font: field.choice(
          texts.font,
          now.font,
          item?.old ? [{ value: "", label: texts.ownFont }, ...families] : families,
        ),
        size: field.number(texts.fontSize, shownSize, { min: 1, max: 400, step: "any" }),
        colour: field.colour(texts.colour, hexOf(now.color, 255)),
        bold: field.check(texts.bold, now.bold),
        italic: field.check(texts.italic, now.italic),
      };
    },
    async run({ colour, size, ...face }) {
      const style: TextStyle = {
        ...face,
        size: size === shownSize ? now.size : size,
        color: colourFrom(colour, 255),
      };
      // Waits for the checked item before storing it, so the unchecked one is not put.
      if (item) put(await checked({ ...item, ...style }));
      // A text with `old` set keeps its style to itself; in the other cases the style also becomes
      // the one for new texts.
      if (!item?.old) set({ textStyle: style });
    },
  });
}
