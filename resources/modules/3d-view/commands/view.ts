/** How a project is looked at. */
import { command, type Entry, field, say } from "../../common/index.ts";
import { pageBackground } from "../project/document.ts";
import type { Project } from "../project/project.ts";
import type { Stage } from "../stage/stage.ts";

/**
 * The keys are the adapter names that "adapter:set-active" receives; only the labels are
 * translated.
 */
const subjects = {
  math: say("Toán", "Mathematics"),
  algebra: say("Đại số", "Algebra"),
  geometry: say("Hình học", "Geometry"),
  anatomy: say("Giải phẫu", "Anatomy"),
  molecule: say("Phân tử", "Molecules"),
  physics: say("Vật lý", "Physics"),
};

/**
 * Each command reads the state from the document as it was when the list was built. The stage may
 * be missing, and then the stored camera is used.
 */
export function viewCommands(project: Project, stage: Stage | undefined): Entry[] {
  const { activeAdapter, viewport } = project.document.manifest;
  // A project that has no section yet starts with it switched off, on the x axis at 0.
  const { camera, background, clipping = { enabled: false, axis: "x", offset: 0 } } = viewport;
  // Makes a switch for one of the two guides. The other settings of the guide are copied, so only
  // its visibility changes.
  const guide = (label: string, key: "grid" | "axes") => ({
    label,
    checked: viewport[key].visible,
    run: () =>
      project.edit("viewport:update", {
        [key]: { ...viewport[key], visible: !viewport[key].visible },
      }),
  });
  return [
    guide(say("Lưới", "Grid"), "grid"),
    guide(say("Trục toạ độ", "Axes"), "axes"),
    {
      label: say("Phép chiếu song song", "Parallel projection"),
      checked: camera.projection === "orthographic",
      run() {
        // Where the stage's camera stands now comes before what the document holds, so changing
        // the projection does not throw the view back.
        const { position, target, near, far } = stage?.lens.setting ?? camera;
        // The two projections share no measure of size, so each starts with its own: zoom 1 or a
        // field of view of 45 degrees.
        const lens =
          camera.projection === "perspective"
            ? ({ projection: "orthographic", zoom: 1 } as const)
            : ({ projection: "perspective", fov: 45 } as const);
        // A perspective camera needs a near plane above 0, so a 0 is replaced by 0.01.
        project.edit("camera:update", { ...lens, position, target, near: near || 0.01, far });
      },
    },
    command({
      label: say("Mặt cắt", "Section"),
      fields: () => ({
        enabled: field.check(say("Cắt mô hình", "Cut the models open"), clipping.enabled),
        axis: field.choice(say("Trục", "Axis"), clipping.axis, { x: "X", y: "Y", z: "Z" }),
        offset: field.number(say("Vị trí (−3 đến 3)", "Place (−3 to 3)"), clipping.offset, {
          min: -3,
          max: 3,
          step: "any",
        }),
      }),
      run: chosen => project.edit("viewport:update", { clipping: chosen }),
    }),
    command({
      label: say("Màu nền", "Background"),
      // The background is either a colour or the special value pageBackground. A colour field
      // cannot show the latter, so it starts at white and can be used only once the box is ticked.
      fields: () => ({
        isOwn: field.check(
          say("Dùng màu riêng", "A colour of its own"),
          background !== pageBackground,
        ),
        colour: field.colour(
          say("Màu", "Colour"),
          background === pageBackground ? "#ffffff" : background,
          { when: ({ isOwn }) => isOwn === true },
        ),
      }),
      // Unticking the box drops the colour and goes back to the background of the page.
      run: ({ isOwn, colour }) =>
        project.edit("viewport:update", { background: isOwn ? colour : pageBackground }),
    }),
    command({
      label: say("Môn học", "Subject"),
      fields: () => ({
        subject: field.choice(
          say("Môn của vật thể mới", "Subject of new nodes"),
          activeAdapter,
          subjects,
        ),
      }),
      // Applies to nodes added later, which take the active adapter when their commands are built.
      run: ({ subject }) => project.edit("adapter:set-active", subject),
    }),
  ];
}
