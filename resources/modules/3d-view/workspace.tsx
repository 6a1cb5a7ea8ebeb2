/*
 * Draws the page of a 3D project and turns what the user does into edits of it. The project and
 * its saving come from useProject, Canvas makes the Stage that shows it, and the menus, toolbar
 * and shortcuts are command lists built anew with each draw. A click or drag on the stage, a pick
 * in the node list or a command changes the project; its onChange redraws the page, and an effect
 * after the draw hands the project back to the stage. The stage is undefined until Canvas has
 * mounted, so whatever uses it must allow for that.
 */
import { useEffect, useRef, useState } from "react";
import { Button, Empty } from "../../../ui/index.ts";
import {
  type Command,
  commonTexts,
  DocumentFrame,
  failed,
  filled,
  NotOpened,
  notices,
  say,
  startCommand,
  usualCommands,
} from "../common/index.ts";
import { propertyCommands, solidCommands, structureCommands } from "./commands/nodes.ts";
import { noteCommands } from "./commands/notes.ts";
import { viewCommands } from "./commands/view.ts";
import { NodeList } from "./node-list.tsx";
import { PresentedNotes } from "./presented-notes.tsx";
import type { Transform } from "./project/document.ts";
import type { Project } from "./project/project.ts";
import { type Arrival, addModel, fromComputer } from "./sources/add-model.ts";
import { CatalogDialog } from "./sources/catalog-dialog.tsx";
import { OrgansDialog } from "./sources/organs-dialog.tsx";
import { exporters } from "./stage/exports.ts";
import { Stage, type Tool } from "./stage/stage.ts";
import { accepted, tavri } from "./tavri.ts";
import { untitled, useProject } from "./use-project.ts";

/**
 * `as const` keeps each name a literal type, so that the toolbar can hand it to setTool, which
 * takes a Tool and not just any string.
 */
const tools = [
  { name: "translate", icon: "move", label: say("Di chuyển", "Move") },
  { name: "rotate", icon: "rotate", label: say("Xoay", "Turn") },
  { name: "scale", icon: "resize", label: say("Co giãn", "Scale") },
] as const;

const picturesMissing = say(
  "Đã thêm mô hình, nhưng thiếu ảnh bề mặt: {files}. Hãy để các ảnh ấy cạnh tệp mô hình rồi thêm lại.",
  "The model was added without pictures of its surfaces: {files}. Put them beside its file and add it again.",
);

/** A 3D project: its scene, its nodes, and everything that can be done with them. */
export function Workspace() {
  // State and not a ref: when Canvas reports its stage the page draws again, and the effect below
  // gives that stage the project.
  const [stage, setStage] = useState<Stage>();
  // The camera is passed as a function because it is read at the moment of saving, not at the
  // draw. Without a stage it gives undefined, and useProject saves the camera already in the
  // document.
  const { project, path, title, suggestedName, isLoading, unreadable, saving, open } = useProject(
    () => stage?.lens.setting,
  );
  const [tool, setTool] = useState<Tool>("translate");
  const [source, setSource] = useState<"catalog" | "organs">();
  const [isPresenting, setPresenting] = useState(false);
  const { document } = project;
  // Runs after every draw, without a dependency list: an edit changes the project in place, so the
  // object stays the same and a dependency on it would miss the change. While presenting, the
  // stage gets no tool.
  useEffect(() => stage?.show(project, isPresenting ? undefined : tool));

  // The host and the page must agree on presenting, so both are told here; F5 and the leave
  // command go through this function.
  const present = (on: boolean) => {
    tavri.project.setPresenting(on);
    setPresenting(on);
  };
  const showAdded = () => {
    // The stage gets the project at once instead of at the next draw, so that it knows of the new
    // node before the timer below frames the scene.
    stage?.show(project, tool);
    // A model's body joins the scene a moment later.
    setTimeout(() => stage?.frameAll());
  };
  const add = async (arrival: Arrival | undefined) => {
    if (!arrival) return;
    // If the model cannot be added, the rejection goes on to the caller, and neither the framing
    // nor the notice about pictures happens.
    await addModel(project, arrival).then(showAdded);
    const { missingPictures = [] } = arrival;
    // With a.png and b.png missing, {files} becomes "a.png, b.png". The model itself is already in
    // the project by then.
    if (missingPictures.length > 0)
      notices.problem(filled(picturesMissing, missingPictures.join(", ")));
  };
  const exportAs = (format: keyof typeof exporters): Command => ({
    label: `${commonTexts.export} ${format.toUpperCase()}…`,
    when: document.nodes.length > 0,
    async run() {
      if (!stage) return;
      const bytes = await notices.during(commonTexts.exporting, () => exporters[format](stage));
      // A refusal is thrown by accepted. A reply that is ok but carries no path ends without a
      // notice.
      const written = accepted(await tavri.project.export({ format, bytes, suggestedName }));
      if ("path" in written) notices.done(filled(commonTexts.exported, written.path));
    },
  });

  const opening = { label: say("Mở dự án…", "Open a project…"), keys: "Ctrl+O", run: open };
  const closing = {
    label: say("Đóng dự án", "Close the project"),
    run: () => tavri.project.close(),
  };
  // Used twice: in the Add menu and as the buttons shown while the project has no nodes.
  const sources: Command[] = [
    {
      label: say("Mô hình từ máy…", "Model from this computer…"),
      // The chain includes add, so the notice stays until the model is in the project and not just
      // until its file has been read.
      run: () =>
        notices.during(say("Đang đọc mô hình…", "Reading the model…"), () =>
          fromComputer().then(add),
        ),
    },
    { label: say("Thư viện mô hình…", "Catalogue of models…"), run: () => setSource("catalog") },
    { label: say("Cơ quan của người…", "Human organs…"), run: () => setSource("organs") },
  ];
  // canUndo and canRedo are read at each draw; the redraw by onChange is what keeps these entries
  // up to date.
  const history: Command[] = [
    {
      ...usualCommands.undo,
      when: project.canUndo,
      run: () => project.undo(),
    },
    {
      ...usualCommands.redo,
      when: project.canRedo,
      run: () => project.redo(),
    },
  ];
  const showAll: Command = {
    label: say("Xem toàn cảnh", "Show everything"),
    icon: "frame",
    keys: "Home",
    run: () => stage?.frameAll(),
  };
  const views: Command[] = [
    showAll,
    { label: say("Trình chiếu", "Present"), icon: "play", keys: "F5", run: () => present(true) },
  ];
  const menus = [
    {
      label: say("Tệp", "File"),
      entries: [opening, closing, "-", exportAs("glb"), exportAs("stl"), exportAs("png")],
    },
    { label: say("Sửa", "Edit"), entries: [...history, "-", ...structureCommands(project)] },
    { label: say("Thêm", "Add"), entries: [...sources, "-", ...solidCommands(project, showAdded)] },
    { label: say("Vật thể", "Node"), entries: propertyCommands(project) },
    { label: say("Đo", "Measure"), entries: noteCommands(project) },
    { label: say("Hiển thị", "View"), entries: [...views, "-", ...viewCommands(project, stage)] },
  ] as const;
  // Taking `name` out leaves only the icon and label for the button. With the tool at "rotate",
  // the second entry alone is checked.
  const toolChoice = tools.map(({ name, ...face }) => ({
    ...face,
    checked: name === tool,
    run: () => setTool(name),
  }));
  // Escape has two meanings: it ends a presentation, and otherwise it empties the selection, since
  // pick without an id and without adding keeps nothing.
  const leave = {
    label: say("Thoát (Esc)", "Leave (Esc)"),
    keys: "Escape",
    run: () => (isPresenting ? present(false) : pick(project, undefined, false)),
  };

  // This return must stay below all the hooks above, because React needs the same hooks in the
  // same order at every draw.
  if (unreadable)
    return (
      <NotOpened
        icon="warning"
        action={<span className="scene-sources">{[opening, closing].map(buttonFor)}</span>}
      >
        {unreadable}
      </NotOpened>
    );
  // While loading, the project is a blank one that the file's project will replace, so an edit
  // made then would be lost. Menus and toolbar are therefore empty; the shortcuts for leaving and
  // showing everything remain.
  const isIdle = isLoading || isPresenting;
  const Source = source && { catalog: CatalogDialog, organs: OrgansDialog }[source];
  return (
    <DocumentFrame
      {...{ path, untitled, saving }}
      state={isLoading ? "loading" : project.isDirty ? "dirty" : "clean"}
      extension="tv3d"
      suggestTitle={() => title}
      menus={isIdle ? [] : menus}
      toolbar={isIdle ? [] : [...history, "-", ...toolChoice, "-", ...views]}
      shortcuts={[leave, showAll]}
      focus={() => globalThis.document.querySelector("canvas")?.focus()}
    >
      <div className="studio" data-presenting={isPresenting || undefined}>
        {document.nodes.length > 0 && !isPresenting && (
          <NodeList document={document} onPick={(id, isAdding) => pick(project, id, isAdding)} />
        )}
        <div className="scene">
          <Canvas project={project} onStage={setStage} />
          {isPresenting && <span className="scene-leave">{buttonFor(leave)}</span>}
          {isPresenting && <PresentedNotes document={document} />}
          {!isIdle && document.nodes.length === 0 && (
            <Empty
              title={say("Thêm một mô hình cho bài học", "Add a model for the lesson")}
              action={<span className="scene-sources">{sources.map(buttonFor)}</span>}
            >
              {say(
                "Kéo để xoay, cuộn để phóng to, kéo chuột phải để dời.",
                "Drag to turn, scroll to zoom, drag with the right button to move.",
              )}
            </Empty>
          )}
        </div>
      </div>
      {Source && <Source add={add} onClose={() => setSource(undefined)} />}
    </DocumentFrame>
  );
}

/**
 * The label is also the React key, so commands shown side by side need different labels.
 */
function buttonFor(command: Command) {
  return (
    <Button key={command.label} onClick={() => startCommand(command)}>
      {command.label}
    </Button>
  );
}

/**
 * Adding toggles: with a and b selected, picking b leaves a, and picking c gives a, b and c.
 * Without adding, c alone is selected. No id clears the selection, or leaves it as it is when
 * adding.
 */
function pick(project: Project, id: string | undefined, isAdding: boolean): void {
  const kept = new Set(isAdding ? project.document.selection.nodeIds : []);
  if (id && !kept.delete(id)) kept.add(id);
  project.edit("selection:set", [...kept]);
}

/** A node that cannot stay where it was dragged, such as one that is scaled to nothing, goes back. */
function move(project: Project, id: string, transform: Transform): void {
  try {
    project.edit("node:update-transform", [id], transform);
  } catch (error) {
    notices.problem(failed(commonTexts.notDone, error));
    // The stage still shows the node where it was dragged. Calling onChange by hand forces a draw,
    // whose effect shows the project again with the transform it still holds.
    project.onChange();
  }
}

/** Where there is no WebGL the stage fails, and the frame says so. */
function Canvas({
  project,
  onStage,
}: {
  project: Project;
  onStage(stage: Stage | undefined): void;
}) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // The stage outlives many draws and keeps its first callbacks. They read the project through
  // this ref, so that after another project is opened they edit that one and not the former.
  const latest = useRef(project);
  latest.current = project;
  useEffect(() => {
    if (!canvas.current) return;
    const stage = new Stage(canvas.current, {
      picked: (id, isAdding) => pick(latest.current, id, isAdding),
      moved: (id, transform) => move(latest.current, id, transform),
      unshowable: ({ name }, reason) =>
        notices.problem(
          `${name}: ${failed(say("không hiển thị được, nhưng vẫn được giữ trong dự án. {reason}", "cannot be shown, but stays in the project. {reason}"), reason)}`,
        ),
    });
    onStage(stage);
    // The page lets go of the stage before it is disposed of, so that the state does not keep a
    // stage that is already gone.
    return () => {
      onStage(undefined);
      stage.dispose();
    };
  }, [onStage]);
  // The tabIndex lets the canvas take the focus, which the frame's focus callback relies on.
  return <canvas ref={canvas} tabIndex={0} aria-label={say("Không gian 3D", "3D scene")} />;
}
