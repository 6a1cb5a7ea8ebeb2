/** Draws a project, and lets the pointer select and move its nodes. It draws only when something has changed. */
import {
  Box3,
  Color,
  DirectionalLight,
  Group,
  HemisphereLight,
  type Line,
  type Material,
  Raycaster,
  Scene,
  Vector2,
  WebGLRenderer,
} from "three";
import { TransformControls } from "three/addons/controls/TransformControls.js";
import type { ThreedNode } from "../../../../main/threed/project/document.ts";
import { type Camera, pageBackground, type Transform } from "../project/document.ts";
import type { Project } from "../project/project.ts";
import { transformOf } from "../project/transforms.ts";
import { cutsOf, guidesOf, markOf } from "./guides.ts";
import { Lens } from "./lens.ts";
import { NodeObjects } from "./node-objects.ts";

export type Tool = "translate" | "rotate" | "scale";

export interface StageListener {
  /** A click on a node, or beside all of them. */
  picked(id: string | undefined, isAdding: boolean): void;
  moved(id: string, transform: Transform): void;
  unshowable(node: ThreedNode, reason: unknown): void;
}

export class Stage {
  readonly lens: Lens;
  readonly nodes: NodeObjects;
  readonly #renderer: WebGLRenderer;
  readonly #scene = new Scene();
  readonly #guides = new Group();
  readonly #lamp = new DirectionalLight(0xffffff, 1.7);
  readonly #handles: TransformControls;
  readonly #sizes: ResizeObserver;
  /**
   * Undefined until the first `show`. The camera is kept for comparison by identity, so the view
   * is reset when the document brings another camera object.
   */
  #shown: { project: Project; tool: Tool | undefined; camera: Camera } | undefined;
  /**
   * The id of the frame asked for, or 0 when none is waiting.
   */
  #frame = 0;

  constructor(canvas: HTMLCanvasElement, listener: StageListener) {
    this.#renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true });
    // Without this the renderer ignores the clipping planes set on materials.
    this.#renderer.localClippingEnabled = true;
    this.lens = new Lens(canvas);
    this.nodes = new NodeObjects({
      unshowable: listener.unshowable,
      // A model that arrives late changes the extent of its node, so the selection boxes are
      // measured again.
      changed: () => this.#showGuides(),
    });
    this.#handles = new TransformControls(this.lens.camera, canvas);
    const sky = new HemisphereLight(0xffffff, 0x606070, 1.1);
    // The lamp's target is in the scene too, because its world matrix is updated there and the
    // light's direction is taken from it.
    this.#scene.add(
      sky,
      this.#lamp,
      this.#lamp.target,
      this.nodes.root,
      this.#guides,
      this.#handles.getHelper(),
    );
    this.lens.orbit.addEventListener("change", () => this.#redraw());
    this.#followHandles(listener);
    this.#followClicks(canvas, listener);
    this.#sizes = new ResizeObserver(() => {
      // A hidden canvas has height 0, which would give a useless aspect.
      if (!canvas.clientHeight) return;
      this.#renderer.setDrawingBufferSize(
        canvas.clientWidth,
        canvas.clientHeight,
        devicePixelRatio,
      );
      this.lens.fit(canvas.clientWidth / canvas.clientHeight);
      // Resizing clears the canvas, so this draws at once instead of waiting for a frame.
      this.#draw();
    });
    this.#sizes.observe(canvas);
  }

  /** Without a tool nothing shows as selected: the project is being presented. */
  show(project: Project, tool: Tool | undefined): void {
    const { document } = project;
    const { camera, background } = document.manifest.viewport;
    // Turning the view is no edit, so other edits leave it as it is.
    if (camera !== this.#shown?.camera) this.lens.setting = camera;
    this.#shown = { project, tool, camera };
    this.#scene.background = background === pageBackground ? null : new Color(background);
    // Edited in place because the materials hold this array. `cutsOf` gives one plane or none, so
    // replacing one entry is enough.
    this.nodes.cuts.splice(0, 1, ...cutsOf(document));
    this.nodes.show(project);

    const primary = document.nodes.find(({ id }) => id === document.selection.primaryNodeId);
    // A locked or hidden node can be selected but gets no handles. The lookup needs `nodes.show`
    // to have run, or a new node would have no holder.
    const held = tool && primary?.visible && !primary.locked && this.nodes.holderOf(primary.id);
    // Setting the lens may have replaced the camera that the handles knew.
    this.#handles.camera = this.lens.camera;
    if (held) this.#handles.attach(held).setMode(tool);
    else this.#handles.detach();
    this.#showGuides();
  }

  /** Brings everything into view. */
  frameAll(): void {
    this.lens.frame(new Box3().setFromObject(this.nodes.root));
    this.#redraw();
  }

  /** The view as a PNG picture of the models alone. */
  async picture(): Promise<Uint8Array> {
    // Takes just the aids that are visible now, so handles that were hidden are not switched on
    // afterwards.
    const aids = [this.#guides, this.#handles.getHelper()].filter(({ visible }) => visible);
    for (const aid of aids) aid.visible = false;
    this.#draw();
    // Asked for straight after drawing, in the same task, because the drawing buffer is not kept
    // once the browser has shown it. The second draw brings the aids back before the screen is
    // updated.
    const taken = new Promise<Blob | null>(resolve => this.#renderer.domElement.toBlob(resolve));
    for (const aid of aids) aid.visible = true;
    this.#draw();
    return new Uint8Array(await new Response(await taken).arrayBuffer());
  }

  dispose(): void {
    cancelAnimationFrame(this.#frame);
    this.#sizes.disconnect();
    for (const part of [this.#handles, this.lens.orbit, this.#renderer]) part.dispose();
  }

  #showGuides(): void {
    if (!this.#shown) return;
    const { project, tool } = this.#shown;
    // Clearing the group only detaches the guides; their GPU resources have to be released here.
    for (const { geometry, material } of this.#guides.children as Line[])
      for (const part of [geometry, material as Material]) part.dispose();
    this.#guides.clear();
    // The boxes are measured in world space, and measuring a nested holder does not update the
    // ancestors above it.
    this.nodes.root.updateMatrixWorld();
    const selected = tool
      ? project.document.selection.nodeIds.flatMap(id => this.nodes.holderOf(id) ?? [])
      : [];
    for (const guide of [...guidesOf(project.document), ...selected.map(markOf)])
      this.#guides.add(guide);
    this.#redraw();
  }

  #followHandles({ moved }: StageListener): void {
    const handles = this.#handles;
    // Tells a real drag from a mere press on a handle, which must not report a move.
    let hasMoved = false;
    handles.addEventListener("change", () => this.#redraw());
    handles.addEventListener("objectChange", () => {
      hasMoved = true;
      this.#showGuides();
    });
    handles.addEventListener("dragging-changed", ({ value }) => {
      // Otherwise the same drag would also turn the view.
      this.lens.orbit.enabled = !value;
      if (value || !hasMoved) return;
      hasMoved = false;
      // The handles change position, rotation and scale, so the matrix must be rebuilt before it
      // is read. The `uuid` passed on is the node id.
      handles.object.updateMatrix();
      moved(handles.object.uuid, transformOf(handles.object.matrix));
    });
  }

  #followClicks(canvas: HTMLCanvasElement, { picked }: StageListener): void {
    let pressed: Vector2 | undefined;
    canvas.addEventListener("pointerdown", ({ offsetX, offsetY }) => {
      // The handles were made earlier, so their own listener has already run and `dragging` is up
      // to date. A press on them leaves nothing to click.
      pressed = this.#handles.dragging ? undefined : new Vector2(offsetX, offsetY);
    });
    canvas.addEventListener("click", ({ offsetX, offsetY, shiftKey, ctrlKey, metaKey }) => {
      // Whoever drags turns the view.
      if (!pressed || pressed.distanceTo({ x: offsetX, y: offsetY }) > 4 || !this.#shown?.tool)
        return;
      const ray = new Raycaster();
      // Points and lines have no thickness to hit, so a ray within 0.02 units counts.
      ray.params.Points.threshold = ray.params.Line.threshold = 0.02;
      // Turns pixels into the range -1 to 1 with y upwards: (400, 150) on an 800 by 600 canvas
      // becomes (0, 0.5).
      ray.setFromCamera(
        new Vector2(
          (2 * offsetX) / canvas.clientWidth - 1,
          1 - (2 * offsetY) / canvas.clientHeight,
        ),
        this.lens.camera,
      );
      // The ray knows nothing of clipping, so hits on the cut-away side are dropped. The rest are
      // ordered by distance, and `find` passes over hidden nodes to the nearest visible one.
      const hits = ray
        .intersectObject(this.nodes.root)
        .filter(({ point }) => this.nodes.cuts.every(cut => cut.distanceToPoint(point) >= 0));
      picked(
        hits.map(({ object }) => this.nodes.nodeAt(object)).find(Boolean)?.id,
        shiftKey || ctrlKey || metaKey,
      );
    });
  }

  #redraw(): void {
    // Several requests before the next frame share one drawing.
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      this.#draw();
    });
  }

  #draw(): void {
    const { camera, orbit } = this.lens;
    // From over the viewer's shoulder, so that no side that is looked at is dark.
    camera.updateMatrixWorld();
    // The offset is turned with the camera and has length 1, so its matrix must be current. A
    // directional light uses just the direction from lamp to target.
    this.#lamp.position.set(0.4, 0.6, 1).transformDirection(camera.matrixWorld).add(orbit.target);
    this.#lamp.target.position.copy(orbit.target);
    this.#renderer.render(this.#scene, camera);
  }
}
