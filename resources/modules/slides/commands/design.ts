/** What all slides have in common: background, theme, size, masters and fonts. */

import { EMU_PER_CM } from "../../../../main/common/units.ts";
import {
  command,
  type Entry,
  field,
  filled,
  notices,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { deckEdit } from "../deck/edit.ts";
import { enterMasterView, leaveMasterView } from "../deck/master-view.ts";
import { deck, fitWidthPx } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { type Context, coloursOf, forKind } from "./context.ts";
import { colourFields, fillKinds } from "./looks.ts";

/**
 * The order matters: a palette's colours are matched to these slots by position alone, so its
 * fifth colour becomes accent1.
 */
const SLOTS = [
  "dk1",
  "lt1",
  "dk2",
  "lt2",
  "accent1",
  "accent2",
  "accent3",
  "accent4",
  "accent5",
  "accent6",
  "hlink",
  "folHlink",
];
/**
 * Twelve colours each, parted by single spaces, in the order of SLOTS. In `sea`, #14213D becomes
 * dk1, while #1D6FB8 stands in the fifth and the eleventh place and so serves as both accent1 and
 * hlink. `board` has a light colour in dk1 and a dark one in lt1.
 */
const PALETTES = {
  sea: "#14213D #FFFFFF #1D3557 #E8F1F8 #1D6FB8 #2A9D8F #F4A261 #E76F51 #6C8EBF #8AB17D #1D6FB8 #7B5EA7",
  leaf: "#1F2A22 #FFFFFF #2D4A34 #EEF4EA #3A7D44 #8CB369 #E0A030 #BC4B51 #5B8E7D #7A6C5D #2F6F9F #7B5EA7",
  sun: "#33261D #FFFBF3 #5C3D2E #F7EBD7 #D9622B #E9A820 #9C3D54 #4F8A8B #B5835A #6B8F47 #B34700 #7A4E7E",
  board:
    "#F5F5EE #22392F #DDE5D8 #2F4B3F #3E8E7E #F2C14E #F78154 #8EC5FC #E4A5C8 #C5D86D #8EC5FC #E4A5C8",
  ink: "#111111 #FFFFFF #333333 #F2F2F2 #404040 #C0392B #7F7F7F #2C5F8A #A6A6A6 #595959 #2C5F8A #6B4C7A",
};
const themeNames = textsOf<keyof typeof PALETTES>({
  sea: ["Biển xanh", "Sea"],
  leaf: ["Lá cây", "Leaf"],
  sun: ["Nắng ấm", "Sun"],
  board: ["Bảng phấn", "Chalkboard"],
  ink: ["Mực đen", "Ink"],
});
/**
 * In EMU, 360,000 to the centimetre: `wide` is about 33.87 by 19.05 cm and `usual` is 25.4 by
 * 19.05 cm.
 */
const SIZES = { wide: { cx: 12_192_000, cy: 6_858_000 }, usual: { cx: 9_144_000, cy: 6_858_000 } };
const sizeNames = textsOf({
  wide: ["Màn ảnh rộng (16:9)", "Wide (16:9)"],
  usual: ["Tiêu chuẩn (4:3)", "Standard (4:3)"],
  own: ["Cỡ khác", "Another size"],
});

export function designMenu(c: Context): Entry[] {
  // Most entries that change slides take onSlide as their condition, under the short name `when`.
  // The entry for the master asks only for a scene, since it must also apply in the master view,
  // where it leads back out.
  const { onSlide: when, scene, masters, edit, tryEdit } = c;
  const kept = { hint: say("Để trống để giữ như cũ.", "Leave empty to keep it.") };
  return [
    command({
      label: say("Nền trang", "Background"),
      when,
      fields: () => ({
        kind: field.choice(say("Kiểu nền", "Kind"), "solid", {
          ...fillKinds,
          reset: say("Theo trang mẫu", "As the master"),
        }),
        ...colourFields(coloursOf(scene?.background, "#ffffff")),
        all: field.check(say("Áp dụng cho mọi trang", "On every slide")),
      }),
      run({ kind, all, ...colours }) {
        // Stretched and tiled pictures are two choices in the form but one kind in the request:
        // `tile` is sent as kind `image` with mode `tile`, while any other choice is sent as its
        // own kind. The first colour goes along as `color` too, and a slide index of -1 stands for
        // every slide.
        const isPicture = kind === "stretch" || kind === "tile";
        const fill = isPicture ? ({ kind: "image", mode: kind } as const) : { kind };
        return (isPicture ? tryEdit : edit)(({ slideIndex }) =>
          tavri.slides.setBackground({
            ...colours,
            ...fill,
            color: colours.from,
            fitWidthPx,
            slideIndex: all ? -1 : slideIndex,
          }),
        );
      },
    }),
    {
      label: say("Ẩn hình trang trí của mẫu", "Hide the master's shapes"),
      when,
      checked: !!scene?.bgGraphicsHidden,
      // Sends the opposite of what the check mark shows, as both are read from the same scene.
      run: () =>
        edit(({ slideIndex }) =>
          tavri.slides.setBackground({
            slideIndex,
            fitWidthPx,
            kind: "graphics",
            hidden: !scene?.bgGraphicsHidden,
          }),
        ),
    },
    command({
      label: say("Bộ màu và phông của bài", "Theme"),
      when,
      fields: () => ({
        palette: field.choice(say("Bộ màu", "Colours"), "sea", themeNames),
        majorFont: field.text(say("Phông của tiêu đề", "Font of titles"), "", kept),
        minorFont: field.text(say("Phông của nội dung", "Font of other text"), "", kept),
      }),
      async run({ palette, ...names }) {
        const fonts = { majorFont: names.majorFont.trim(), minorFont: names.minorFont.trim() };
        // Pairs by position, giving an object such as { dk1: "#14213D", lt1: "#FFFFFF", … }.
        const colors = Object.fromEntries(
          PALETTES[palette].split(" ").map((color, i) => [SLOTS[i], color]),
        );
        await deckEdit(() =>
          tavri.deck.applyTheme({ name: themeNames[palette], colors, ...fonts, fitWidthPx }),
        );
        // Comes after the awaited edit, so a theme that fails with an error leaves the default
        // font alone. So does a font left empty or blank.
        if (fonts.minorFont) deck.set({ defaultFont: fonts.minorFont });
      },
    }),
    command({
      label: say("Khổ trang", "Size of the slides"),
      when,
      async fields() {
        // If the size cannot be read, the form starts from the wide one.
        const { cx, cy } = (await tavri.deck.getSize()) ?? SIZES.wide;
        // Dividing by 3600 gives hundredths of a centimetre, which are rounded before the last
        // division: 12,192,000 becomes 3387 and then 33.87. These fields show only while `own` is
        // chosen.
        const side = (label: string, emu: number) =>
          field.number(`${label} (cm)`, Math.round(emu / 3600) / 100, {
            min: 2.54,
            max: 142,
            step: "any",
            ...forKind("own"),
          });
        // Both measures must match exactly; a 4:3 slide turned upright, for example, opens as
        // `own` with its actual width and height.
        const usual = (["wide", "usual"] as const).find(
          name => SIZES[name].cx === cx && SIZES[name].cy === cy,
        );
        return {
          kind: field.choice(say("Khổ", "Size"), usual ?? "own", sizeNames),
          width: side(say("Rộng", "Width"), cx),
          height: side(say("Cao", "Height"), cy),
        };
      },
      run({ kind, width, height }) {
        // Worked out for any choice, but looked up only under the key `own`. A named size
        // therefore goes out with its exact EMU: `wide` sends 12,192,000 and not the 12,193,200
        // that the rounded 33.87 cm would give.
        const own = { cx: Math.round(width * EMU_PER_CM), cy: Math.round(height * EMU_PER_CM) };
        return deckEdit(() => tavri.deck.setSize({ ...SIZES, own }[kind]));
      },
    }),
    {
      label: say("Sửa trang mẫu", "Edit the master"),
      when: !!scene,
      checked: !!masters,
      run: masters ? leaveMasterView : enterMasterView,
    },
    "-",
    command({
      label: say("Tải phông chữ", "Download a font"),
      async fields() {
        const families = (await tavri.fonts.catalog())
          .filter(font => !font.installed)
          .map(({ family }) => family);
        // A missing font is suggested first, else the first in the catalog that is not installed.
        // With neither, the user gets a message in place of a form.
        const [first = families[0]] = await tavri.fonts.missing();
        if (!first)
          throw worded(say("hiện không có phông nào để tải.", "no font is offered for download."));
        return {
          family: field.choice(
            say("Phông chữ", "Font"),
            first,
            families.map(value => ({ value, label: value })),
          ),
        };
      },
      async run({ family }) {
        const outcome = await tavri.fonts.download(family);
        // Throwing here keeps a font that did not arrive out of the list of added ones.
        if (!outcome.ok) throw worded(texts.fontNotDownloaded);
        offerFonts([family]);
      },
    }),
    {
      label: say("Cài phông từ máy…", "Install a font file…"),
      run: async () => offerFonts((await tavri.fonts.installLocal()).families),
    },
  ];
}

/**
 * Adds to the fonts already listed in the state, so earlier ones stay. An empty list, as when an
 * installation yields no font, changes nothing and shows no notice.
 */
function offerFonts(families: readonly string[]): void {
  if (!families.length) return;
  deck.set({ addedFonts: [...deck.now.addedFonts, ...families] });
  notices.done(
    filled(say("Đã cài phông {families}.", "Installed: {families}."), families.join(", ")),
  );
}
