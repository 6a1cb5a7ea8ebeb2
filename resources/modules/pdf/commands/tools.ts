/** The commands that put a tool into the user's hand. */
import type { PdfPoint, StaticFormFill } from "../../../../bridge/records/pdf.ts";
import type { IconName } from "../../../../ui/index.ts";
import { type Command, command, field, startCommand } from "../../common/index.ts";
import { canEdit, type MarkupTool, put, set, state, type Tool, takeTool } from "../editor.ts";
import { newId, type Picture } from "../edits/items.ts";
import { markSelection, noteAt } from "../edits/marks.ts";
import { boxAround, type Drawn, drawnFill, drawnWords, pickPicture } from "../edits/pictures.ts";
import { signIn } from "../edits/signatures.ts";
import type { View } from "../reader/page.ts";
import { texts } from "../texts.ts";

export function toolCommands() {
  const when = canEdit();
  // "place" is excluded because it needs a callback for the click, which `takeTool` gets
  // separately.
  const tool = (name: Exclude<Tool, "place">, icon?: IconName): Command => ({
    label: texts[name],
    icon,
    when,
    checked: state.tool === name,
    // Choosing the tool in hand again lays it down and goes back to selecting. The state is read
    // at the click, while `checked` is from when the table was built.
    run: () => takeTool(state.tool === name ? "select" : name),
  });
  const markup = (name: MarkupTool, icon: IconName): Command => ({
    ...tool(name, icon),
    // Text that is already selected is marked at once, and the tool is left alone. With nothing to
    // mark, the command behaves like the plain tool.
    run: async () => (await markSelection(name)) || tool(name).run({}),
  });
  const mark = (kind: "check" | "cross"): Command => ({
    label: texts[kind],
    when,
    run: () => placeFill(kind, ""),
  });
  // `select` overrides the shared condition, so Escape can leave a tool even when editing is not
  // possible.
  return {
    select: { ...tool("select", "cursor"), keys: "Escape", when: true },
    text: tool("text", "textBox"),
    picture: tool("picture", "image"),
    highlight: markup("highlight", "highlighter"),
    underline: markup("underline", "underline"),
    strikeout: markup("strikeout", "strike"),
    ink: tool("ink", "pencil"),
    shapes: (["rect", "ellipse", "line", "arrow"] as const).map(name => tool(name)),
    note: { label: texts.note, icon: "chat", when, run: () => takeTool("place", askForNote) },
    sign: { label: texts.signature, icon: "signature", when, run: () => signIn() },
    addPicture: { label: texts.addPicture, when, run: addPicture },
    pen: command({
      label: texts.pen,
      when,
      fields: () => ({
        colour: field.colour(texts.colour, state.pen.colour),
        width: field.number(texts.penWidth, state.pen.width, { min: 0.5, max: 20, step: "any" }),
      }),
      // The form holds both colour and width, so the pen is replaced as a whole.
      run: pen => set({ pen }),
    }),
    stamp: command({
      label: texts.stamp,
      when,
      fields: () => ({
        text: field.text(texts.contents, texts.stampText, { required: true }),
        colour: field.colour(texts.colour, "#d0142c"),
        opacity: field.number(texts.opacity, 85, { min: 5, max: 100 }),
      }),
      // The form has percent and the picture a share: 85 becomes 0.85.
      run: ({ text, colour, opacity }) =>
        place(drawnWords(text, 20, colour, true), { as: "stamp", opacity: opacity / 100 }),
    }),
    fills: [
      command({
        label: texts.fillText,
        when,
        fields: () => ({ text: field.text(texts.contents, "", { required: true }) }),
        run: ({ text }) => placeFill("text", text),
      }),
      mark("check"),
      mark("cross"),
    ],
  } satisfies Record<string, Command | Command[]>;
}

/**
 * Runs after the click on the page, so the place is known before the form opens. The note is made
 * when the form is confirmed; until then nothing is added.
 */
function askForNote(at: PdfPoint, pageIndex: number): Promise<void> {
  return startCommand(
    command({
      label: texts.note,
      fields: () => ({ contents: field.lines(texts.contents, "", { required: true }) }),
      run: async ({ contents }) => put(await noteAt(at, pageIndex, contents)),
    }),
  );
}

/**
 * Without a picked picture the tool in hand stays as it was. The share of 0.5 lets a picture take
 * up less of the page than the usual 0.9.
 */
async function addPicture(): Promise<void> {
  const picture = await pickPicture();
  if (picture) place(picture, { as: "content" }, 0.5);
}

/**
 * Stores what was drawn beside the image, which lets a text be reworded later. Ticks and crosses
 * come with an empty text, and spreading that adds no `text` key.
 */
function placeFill(kind: StaticFormFill["kind"], text: string): void {
  place(drawnFill(kind, text), {
    as: "content",
    fill: { id: newId(), kind, ...(text && { text }) },
  });
}

/** Puts a picture where the user clicks next, no larger than a share of the page. */
function place(drawn: Drawn, more: Pick<Picture, "as" | "opacity" | "fill">, share = 0.9): void {
  takeTool("place", (at: PdfPoint, pageIndex: number, view: View) => {
    // Dividing by the scale turns the shown size into page units. A view of 600 by 800 at scale 2
    // with a share of 0.5 gives a limit of 150 for both sides.
    const side = (share * Math.min(view.width, view.height)) / view.scale;
    const rect = boxAround(at, drawn, view, [side, side]);
    // Takes over the view's rotation, so the picture stands upright on a page that is shown
    // turned.
    const selected: Picture = {
      is: "picture",
      id: newId(),
      pageIndex,
      rect,
      image: drawn.image,
      turn: view.rotation,
      ...more,
    };
    // The item is added before it is selected, so the selection refers to something the edits
    // already hold.
    put(selected);
    set({ selected });
  });
}
