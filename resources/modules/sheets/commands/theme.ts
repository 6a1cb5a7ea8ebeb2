/*
 * Offers a form that changes the workbook's accent colours, its font or both, and leaves alone
 * whichever is kept as it is. It is available only where the file has theme colours, since a new
 * palette is built upon them.
 */
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { fontChoices } from "./format.ts";

const texts = textsOf({
  theme: ["Chủ đề", "Theme"],
  colours: ["Bộ màu", "Colours"],
  font: ["Phông chữ", "Font"],
  same: ["Giữ nguyên", "As it is"],
});
const paletteNames = textsOf({
  sea: ["Biển", "Sea"],
  forest: ["Rừng", "Forest"],
  sunset: ["Hoàng hôn", "Sunset"],
});

/** The six accents of each. */
const palettes = {
  sea: "#0F6FC6 #009DD9 #0BB5BD #10A37F #7CAA42 #5B6B9A",
  forest: "#3F7D3A #8AB833 #C0A22B #029676 #4A9BA6 #8C6D46",
  sunset: "#C8452D #E98A2B #D9B02A #A23E6E #6B4C9A #7A6A5F",
};

export function themeCommand(session: Session): Command {
  const same = { value: "", label: texts.same };
  return command({
    label: texts.theme,
    when: !!session.book.file.themeColors,
    fields: () => ({
      palette: field.choice<keyof typeof palettes | "">(texts.colours, "", {
        "": texts.same,
        ...paletteNames,
      }),
      font: field.choice(texts.font, "", [same, ...fontChoices]),
    }),
    run: ({ palette, font }) =>
      session.change(book => {
        if (!palette && !font) return book;
        // Replaces the six entries from index 4 to 9 and keeps the ones before and after.
        // toSpliced makes a new array, so the file's own list stays as it was.
        const values = (accents: string) =>
          (book.file.themeColors ?? []).toSpliced(4, 6, ...accents.split(" "));
        const theme = {
          ...book.theme,
          ...(palette && {
            colors: { name: paletteNames[palette], values: values(palettes[palette]) },
          }),
          ...(font && { fonts: { name: font, major: font, minor: font } }),
        };
        return { ...book, theme };
      }),
  });
}
