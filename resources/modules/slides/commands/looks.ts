/** Fills, outlines and effects of shapes, and what only pictures have. */
import type { FillRequest } from "../../../../bridge/records/slides-edits.ts";
import { EMU_PER_POINT } from "../../../../main/common/units.ts";
import type { PictureNode } from "../../../../main/deck/render/scene/index.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  filled,
  pickPictureFile,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { toOutside } from "../canvas/geometry.ts";
import { isShape, pointsOf } from "../deck/nodes.ts";
import { tavri } from "../tavri.ts";
import { type Context, coloursOf, firstAccent, forKind, hex } from "./context.ts";
import { dataOf } from "./insert-files.ts";
import { shapeNames } from "./shape-names.ts";

/**
 * The first two are made of colours and can be sent as a fill; the last two need a picture and
 * take another path in `looksEntries`. On masters the form leaves the picture kinds out.
 */
export const fillKinds = textsOf({
  solid: ["Một màu", "One colour"],
  gradient: ["Chuyển màu", "Gradient"],
  stretch: ["Ảnh, kéo cho vừa", "Picture, stretched"],
  tile: ["Ảnh, lặp lại", "Picture, repeated"],
});
/**
 * `none` is not a kind of line: it is turned into a null stroke before sending, and it hides the
 * colour and width.
 */
const dashes = textsOf({
  solid: ["Nét liền", "Solid"],
  dash: ["Nét đứt", "Dashed"],
  sysDot: ["Nét chấm", "Dotted"],
  dashDot: ["Gạch chấm", "Dash and dot"],
  none: ["Không viền", "No outline"],
});
/** The proportions that a new shape has without naming them. */
const USUAL_ADJUST: Readonly<Record<string, Record<string, number>>> = {
  roundRect: { adj: 16_667 },
  triangle: { adj: 50_000 },
  parallelogram: { adj: 25_000 },
  trapezoid: { adj: 25_000 },
  hexagon: { adj: 25_000 },
  star5: { adj: 19_098 },
  chevron: { adj: 50_000 },
  cube: { adj: 25_000 },
  can: { adj: 25_000 },
  wedgeRoundRectCallout: { adj1: -20_833, adj2: 62_500, adj3: 16_667 },
  ...Object.fromEntries(
    ["right", "left", "up", "down"].map(way => [`${way}Arrow`, { adj1: 50_000, adj2: 50_000 }]),
  ),
};
const percent = { min: 0, max: 100 };

/** The colours of a fill or a background, for a form with a field `kind`. */
export function colourFields([first, last]: readonly [string, string]) {
  // A single colour uses `from` alone, while a gradient uses all four. Their names are also those
  // of the gradient request, so `looksEntries` sends the form's values on as they are; renaming
  // one changes the request.
  return {
    from: field.colour(say("Màu", "Colour"), first, forKind("solid", "gradient")),
    to: field.colour(say("Chuyển sang", "Fading into"), last, forKind("gradient")),
    angleDeg: field.number(say("Góc (độ)", "Angle (degrees)"), 90, {
      min: 0,
      max: 359,
      ...forKind("gradient"),
    }),
    radial: field.check(say("Toả từ giữa ra", "From the middle"), false, forKind("gradient")),
  };
}

export function looksEntries(c: Context): Entry[] {
  const { nodes, masters, one, edit, tryEdit, editEach } = c;
  // The first shape selected decides whether filling is offered and what the form starts with. The
  // change itself goes to the whole selection.
  const shape = nodes.find(isShape);
  // Wider than `shape`, because pictures can have an outline too. Not every node has a `stroke`,
  // hence the test on the next line.
  const outlined = nodes.find(node => isShape(node) || node.type === "picture");
  const stroke = outlined && "stroke" in outlined ? outlined.stroke : undefined;
  // Undefined for a line, which switches off changing the shape.
  const preset = isShape(one) && !one.line ? one.presetGeometry : undefined;
  // The shape's own proportions override the usual ones. A `roundRect` that names none gets 16667,
  // and one with its own `adj` of 30000 keeps that. Without a known preset the first part spreads
  // to nothing, and with no proportions at all the command is off.
  const adjust = { ...USUAL_ADJUST[preset ?? ""], ...(isShape(one) && one.adjust) };
  const { solid, gradient } = fillKinds;
  const none = say("Không tô", "No fill");
  return [
    command({
      label: say("Tô màu", "Fill"),
      when: shape !== undefined && !shape.line,
      fields: async () => ({
        kind: field.choice<keyof typeof fillKinds | "none">(
          say("Kiểu tô", "Kind"),
          shape?.fill.kind === "gradient" ? "gradient" : "solid",
          Object.entries({ ...(masters ? { solid, gradient } : fillKinds), none }).map(
            ([value, label]) => ({ value: value as "none", label }),
          ),
        ),
        ...colourFields(coloursOf(shape?.fill, await firstAccent())),
      }),
      run({ kind, ...colours }) {
        // A picture fill is one request naming all the elements, where a colour is sent for each
        // element in turn through `editEach`.
        if (kind === "stretch" || kind === "tile") {
          return tryEdit(({ slideIndex, sourceIds, groupId }) =>
            tavri.elements.setImageFill({
              slideIndex,
              targets: sourceIds.map(sourceId => ({ sourceId, groupId })),
              mode: kind,
            }),
          );
        }
        // The colour fields become what the host expects for the kind: the word `none`, one
        // colour, or the gradient's four values together.
        const fill: FillRequest = {
          none: "none",
          solid: colours.from,
          gradient: { gradient: colours },
        }[kind];
        // Masters have their own call for the same request, and the outline below chooses in the
        // same way.
        return editEach(target =>
          (masters ? tavri.master : tavri.elements).setFill({ ...target, fill }),
        );
      },
    }),
    command({
      label: say("Đường viền", "Outline"),
      when: outlined !== undefined,
      fields() {
        const drawn = { when: ({ dash }: { dash?: unknown }) => dash !== "none" };
        // A dash style that the list does not have is shown as solid, since the choice must start
        // on one of its own entries.
        const dash =
          stroke?.dashPreset && stroke.dashPreset in dashes
            ? (stroke.dashPreset as "dash")
            : "solid";
        return {
          dash: field.choice(say("Kiểu nét", "Line"), dash, dashes),
          color: field.colour(say("Màu", "Colour"), hex(stroke?.color), drawn),
          widthPt: field.number(say("Độ dày (pt)", "Width (pt)"), stroke?.widthPt ?? 1.5, {
            min: 0.1,
            max: 100,
            step: "any",
            ...drawn,
          }),
        };
      },
      run: line =>
        editEach(target =>
          (masters ? tavri.master : tavri.elements).setStroke({
            ...target,
            stroke: line.dash === "none" ? null : line,
          }),
        ),
    }),
    effects(c),
    command({
      label: say("Đổi hình dạng", "Change the shape"),
      when: preset !== undefined,
      fields: () => ({
        prst: field.choice(
          say("Hình", "Shape"),
          preset && preset in shapeNames ? (preset as "rect") : "rect",
          shapeNames,
        ),
      }),
      run: ({ prst }) => edit(target => tavri.elements.changeShape({ ...target, prst })),
    }),
    command({
      label: say("Chỉnh tỉ lệ của hình", "Adjust the shape"),
      when: Object.keys(adjust).length > 0,
      // Makes one field for each proportion, under the proportion's own name, so that `run` can
      // send the values back by name. They are stored in thousandths of a percent: 16667 shows as
      // 16.667, which is why the field accepts any step.
      fields: () =>
        Object.fromEntries(
          Object.entries(adjust).map(([name, value], i) => [
            name,
            field.number(filled(say("Tỉ lệ {n} (%)", "Proportion {n} (%)"), i + 1), value / 1000, {
              step: "any",
            }),
          ]),
        ),
      run(values) {
        const given = Object.entries(values).map(([name, value]) => [
          name,
          Math.round(value * 1000),
        ]);
        return edit(target =>
          tavri.elements.setAdjust({ ...target, adjust: Object.fromEntries(given) }),
        );
      },
    }),
  ];
}

/** Sends only what the form changes: a deck's own shadow is finer than a tick. */
function effects({ top, scene, edit }: Context): Command {
  const node = isShape(top) || top?.type === "picture" ? top : undefined;
  // Node sizes are in pixels of the drawn slide, so they need the scene to become points. A
  // missing effect counts as 0.
  const points = (px = 0) => (scene ? pointsOf(px, scene) : 0);
  // These are both what the form starts with and what `run` compares against. They must stay the
  // same values, or an untouched field would look changed.
  const before = {
    shadow: !!node?.shadow,
    reflection: !!node?.reflection,
    glow: points(node?.glow?.blurPx),
    color: hex(node?.glow?.color, "#ffc000"),
    softEdge: points(node?.softEdgePx),
  };
  const size = { min: 0, max: 100, step: "any" } as const;
  // The host is sent whole EMU, 12700 to the point, so the shadow's blur of 6 pt becomes 76200.
  const emu = (pt: number) => Math.round(pt * EMU_PER_POINT);
  return command({
    label: say("Bóng đổ và ánh sáng", "Shadow and glow"),
    when: node !== undefined,
    fields: () => ({
      shadow: field.check(say("Bóng đổ", "Shadow"), before.shadow),
      reflection: field.check(say("Phản chiếu", "Reflection"), before.reflection),
      glow: field.number(say("Quầng sáng (pt)", "Glow (pt)"), before.glow, size),
      color: field.colour(say("Màu quầng sáng", "Colour of the glow"), before.color, {
        when: ({ glow }) => !!glow,
      }),
      softEdge: field.number(say("Mờ viền (pt)", "Soft edge (pt)"), before.softEdge, size),
    }),
    run(now) {
      // Three answers: undefined where nothing changed, null to take the effect away, and the
      // effect itself to set it. A glow raised from 0 to 5 pt sends a radius of 63500; lowered
      // back to 0 it sends null. Changing just the colour of a 5 pt glow sends both, since the two
      // names are compared together.
      const ifChanged = <T>(names: (keyof typeof before)[], isOn: unknown, effect: T) =>
        names.every(name => now[name] === before[name]) ? undefined : isOn ? effect : null;
      const effects = {
        shadow: ifChanged(["shadow"], now.shadow, {
          color: "#00000066",
          blurRad: emu(6),
          dist: emu(4),
          dirDeg: 45,
        }),
        reflection: ifChanged(["reflection"], now.reflection, {
          blurRad: emu(0.5),
          dist: 0,
          startA: 0.5,
          endPos: 0.4,
        }),
        glow: ifChanged(["glow", "color"], now.glow, { color: now.color, radius: emu(now.glow) }),
        softEdge: ifChanged(["softEdge"], now.softEdge, emu(now.softEdge)),
      };
      // With nothing changed the command ends with `true` and makes no edit.
      return (
        Object.values(effects).every(effect => effect === undefined) ||
        edit(target => tavri.elements.setEffects({ ...target, effects }))
      );
    },
  });
}

export function pictureEntries({ top, edit }: Context): Entry[] {
  const picture = top?.type === "picture" ? top : undefined;
  const when = picture !== undefined;
  // The form works in whole percents and the picture in shares, so 0.25 shows as 25. A negative
  // share becomes 0, the least the field allows.
  const side = (name: "l" | "t" | "r" | "b", label: string) =>
    field.number(
      `${label} (%)`,
      Math.max(Math.round((picture?.srcRect?.[name] ?? 0) * 100), 0),
      percent,
    );
  return [
    command({
      label: say("Cắt xén ảnh", "Crop the picture"),
      when,
      fields: () => ({
        l: side("l", say("Bên trái", "Left")),
        r: side("r", say("Bên phải", "Right")),
        t: side("t", say("Phía trên", "Top")),
        b: side("b", say("Phía dưới", "Bottom")),
      }),
      run({ l, t, r, b }) {
        // Each side may be up to 100, so the pairs need a check of their own: 60 and 40 would
        // leave a picture of no width.
        if (l + r >= 100 || t + b >= 100)
          throw worded(say("cắt như vậy thì không còn ảnh.", "nothing would be left."));
        const srcRect = { l: l / 100, t: t / 100, r: r / 100, b: b / 100 };
        return edit(target =>
          tavri.pictures.crop({
            ...target,
            srcRect,
            boxPx: croppedBox(picture as PictureNode, srcRect),
          }),
        );
      },
    }),
    command({
      label: say("Độ trong của ảnh", "Transparency of the picture"),
      when,
      // The form asks for transparency, the reverse of the stored opacity: 0.75 shows as 25, and
      // 25 is sent back as 0.75. A picture without a value counts as fully opaque.
      fields: () => ({
        clear: field.number(
          say("Độ trong (%)", "Transparency (%)"),
          Math.round(100 - 100 * (picture?.opacity ?? 1)),
          percent,
        ),
      }),
      run: ({ clear }) =>
        edit(target => tavri.pictures.setOpacity({ ...target, opacity: 1 - clear / 100 })),
    }),
    {
      label: say("Thay ảnh khác…", "Replace the picture…"),
      when,
      async run() {
        const file = await pickPictureFile();
        // The file is read before the edit begins, and when none was picked there is no edit at
        // all.
        const data = file && (await dataOf(file));
        if (data)
          await edit(target =>
            tavri.pictures.replaceBytes({ ...target, ...data, keepsProportions: true }),
          );
      },
    },
  ];
}

/** The frame in which what is left of the image keeps its size and its place. */
function croppedBox({ box, srcRect }: PictureNode, cut: NonNullable<PictureNode["srcRect"]>) {
  // A picture that has not been cropped counts as cut by 0 on each side.
  const old = srcRect ?? { l: 0, t: 0, r: 0, b: 0 };
  // Finds the size of the whole image from the part in the frame. A frame 300 wide with a quarter
  // cut off the left belongs to an image 400 wide. The old cuts must leave something, or this
  // divides by zero.
  const [wide, high] = [box.w / (1 - old.l - old.r), box.h / (1 - old.t - old.b)];
  // The new frame is the share left by the new cuts: a quarter off each side of those 400 leaves
  // 200.
  const [w, h] = [wide * (1 - cut.l - cut.r), high * (1 - cut.t - cut.b)];
  // In a flipped picture the image's right edge lies on the frame's left, so the shift has to be
  // measured from the opposite cut.
  const [left, top] = [box.flipH ? "r" : "l", box.flipV ? "b" : "t"] as const;
  // The new middle, measured from the old frame's corner before turning. In the example the left
  // cut stays at a quarter, so x is 400 × 0 + 100. `toOutside` carries that point out to the
  // slide. The middle is used because a frame turns about it, so it holds for a rotated picture
  // where a corner would not.
  const centre = toOutside(box, {
    x: wide * (cut[left] - old[left]) + w / 2,
    y: high * (cut[top] - old[top]) + h / 2,
  });
  return { x: centre.x - w / 2, y: centre.y - h / 2, w, h };
}
