/*
 * Puts pictures, screenshots and shapes on the sheet. Pictures and screenshots both end in
 * addPicture, which is given a promise of the image, while a shape goes straight to addVisual with
 * its look and size. Errors the user can act on are worded here: an unreadable picture, and a
 * screen that may not be captured.
 */
import { base64Of } from "../../../../main/common/base64.ts";
import type { ImageAddition } from "../../../../main/workbook/records/index.ts";
import {
  type Command,
  command,
  field,
  filled,
  pickPictureFile,
  startCommand,
  textsOf,
  worded,
} from "../../common/index.ts";
import { pictureOfFile } from "../../common/office-picture.ts";
import { addPicture, addVisual } from "../drawings/edits.ts";
import { type Session, tellFailure } from "../session.ts";
import { tavri } from "../tavri.ts";
import { accentsOf, mixed } from "../workbook/styles.ts";

const texts = textsOf({
  picture: ["Ảnh…", "Picture…"],
  badPicture: [
    "“{name}” không phải ảnh, hoặc đã bị hỏng.",
    "“{name}” is no picture, or is damaged.",
  ],
  capture: ["Ảnh chụp màn hình", "Screenshot"],
  source: ["Màn hình hoặc cửa sổ", "Screen or window"],
  denied: ["ứng dụng chưa được phép chụp màn hình.", "the application may not capture the screen."],
  shape: ["Hình vẽ", "Shape"],
  kind: ["Hình", "Shape"],
  text: ["Chữ trong hình", "Text"],
  colour: ["Màu", "Colour"],
});
const shapes = textsOf({
  textBox: ["Hộp chữ", "Text box"],
  rect: ["Chữ nhật", "Rectangle"],
  roundRect: ["Chữ nhật bo góc", "Rounded rectangle"],
  ellipse: ["Bầu dục", "Oval"],
  triangle: ["Tam giác", "Triangle"],
  rightArrow: ["Mũi tên", "Arrow"],
  star5: ["Ngôi sao", "Star"],
  wedgeRoundRectCallout: ["Lời thoại", "Callout"],
});

export function drawingCommands(session: Session): Command[] {
  const pickPicture = async () => {
    const file = await pickPictureFile();
    // The promise is handed over without waiting, so reading the file and any failure in it are
    // left to addPicture. If no file was picked, nothing is added.
    if (file) await addPicture(session, pictureIn(file));
  };
  return [
    { label: texts.picture, run: pickPicture },
    { label: `${texts.capture}…`, run: () => chooseScreen(session) },
    command({
      label: texts.shape,
      fields: () => ({
        kind: field.choice(texts.kind, "textBox", shapes),
        text: field.lines(texts.text),
        fillColor: field.colour(
          texts.colour,
          mixed(accentsOf(session.book)[0] ?? "", "#ffffff", 0.8),
        ),
      }),
      run({ kind, text, fillColor }) {
        // A text box is not a shape type of its own: it is passed on as a rectangle, and isTextBox
        // is what tells the two apart. The look is given twice, on the visual itself and in the
        // record of what was added, and both must match.
        const isTextBox = kind === "textBox";
        const look = {
          shapeType: isTextBox ? "rect" : kind,
          fillColor,
          text: text.slice(0, 1000),
        } as const;
        return addVisual(session, {
          ...{ kind: "shape", ...look, added: { shape: { ...look, isTextBox } } },
          size: { width: 180, height: 80 },
        });
      },
    }),
  ];
}

/** In a format that every program shows. */
async function pictureIn(file: File): Promise<ImageAddition> {
  // The bytes are waited for before the catch is attached, so the message about a damaged picture
  // covers the work of pictureOfFile and not a failure to read the file.
  const reading = pictureOfFile(new Uint8Array(await file.arrayBuffer()), file.type);
  const { bytes, format } = await reading.catch(() => {
    throw worded(filled(texts.badPicture, file.name));
  });
  // The format is the one pictureOfFile returned with the bytes, which need not be the type the
  // file came with.
  return { mediaType: `image/${format}`, base64: base64Of(bytes) };
}

/** Asks only where there is a choice: the system may offer a single source, and let the user pick behind it. */
async function chooseScreen(session: Session): Promise<void> {
  const { sources } = await tavri.images.screens();
  // No source at all is reported as a missing permission, a single one is captured at once, and
  // from two on a form opens with the first one chosen.
  const [first, second] = sources;
  if (!first) throw worded(texts.denied);
  if (!second) return captureScreen(session, first.id);
  const choices = sources.map(({ id, name }) => ({ value: id, label: name }));
  // The form's run ends before the capture does, so a failure can no longer be shown by the form
  // and goes through tellFailure instead.
  await startCommand(
    command({
      label: texts.capture,
      fields: () => ({ id: field.choice(texts.source, first.id, choices) }),
      // Not waited for: the form has to be out of the picture.
      run: ({ id }) => tellFailure(captureScreen(session, id)),
    }),
  );
}

async function captureScreen(session: Session, id: string): Promise<void> {
  const picture = await tavri.images.capture({ id });
  // A capture may come back with nothing, and then the sheet stays as it is. The finished picture
  // is wrapped because addPicture expects a promise.
  if (picture) await addPicture(session, Promise.resolve(picture));
}
