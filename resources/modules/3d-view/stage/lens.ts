/*
 * Holds the current camera together with the orbit controls, and converts both to and from the
 * camera setting of a document. Assigning `setting` replaces the camera object, so code that keeps
 * a reference to it must take the new one afterwards. Both `setting` and `frame` finish in `fit`,
 * which applies the last known aspect and updates the projection and the controls.
 */
import {
  type Box3,
  MathUtils,
  OrthographicCamera,
  PerspectiveCamera,
  Sphere,
  Vector3,
} from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import type { Camera } from "../project/document.ts";
import { plain } from "../project/transforms.ts";

/** What an orthographic camera sees above its middle, at zoom 1. */
const halfHeight = 3;

/** The camera, and the hand that turns, zooms and moves it. */
export class Lens {
  camera: PerspectiveCamera | OrthographicCamera = new PerspectiveCamera();
  readonly orbit: OrbitControls;
  #aspect = 1;

  constructor(canvas: HTMLCanvasElement) {
    this.orbit = new OrbitControls(this.camera, canvas);
    this.orbit.listenToKeyEvents(canvas);
  }

  get setting(): Camera {
    const { camera } = this;
    const common = {
      position: plain(camera.position),
      target: plain(this.orbit.target),
      near: camera.near,
      far: camera.far,
    };
    return camera instanceof PerspectiveCamera
      ? { ...common, projection: "perspective", fov: camera.fov }
      : { ...common, projection: "orthographic", zoom: camera.zoom };
  }

  set setting(setting: Camera) {
    const { near, far } = setting;
    // The aspect of 1 and the zero left and right edges are placeholders that `fit` fills in
    // below.
    this.camera =
      setting.projection === "perspective"
        ? new PerspectiveCamera(setting.fov, 1, near, far)
        : Object.assign(new OrthographicCamera(0, 0, halfHeight, -halfHeight, near, far), {
            zoom: setting.zoom,
          });
    this.camera.position.copy(setting.position);
    this.orbit.object = this.camera;
    this.orbit.target.copy(setting.target);
    this.fit(this.#aspect);
  }

  fit(aspect: number): void {
    this.#aspect = aspect;
    const half = halfHeight * aspect;
    Object.assign(
      this.camera,
      this.camera instanceof PerspectiveCamera ? { aspect } : { left: -half, right: half },
    );
    this.camera.updateProjectionMatrix();
    this.orbit.update();
  }

  /** Looks at a box from the same side as now, so that all of it shows. */
  frame(box: Box3): void {
    // An empty box has no sphere to aim at, so the view stays.
    if (box.isEmpty()) return;
    const { camera, orbit } = this;
    const { center, radius } = box.getBoundingSphere(new Sphere());
    // The radius plus a tenth, enlarged for a narrow canvas: radius 1 at aspect 0.5 gives 2.2. At
    // a 45° opening the camera then stands 2.2 / sin 22.5°, about 5.75, away.
    const reach = (1.1 * radius) / Math.min(1, this.#aspect);
    const opening = MathUtils.degToRad(camera instanceof PerspectiveCamera ? camera.fov : 45);
    const away = new Vector3()
      .subVectors(camera.position, orbit.target)
      .setLength(reach / Math.sin(opening / 2));
    camera.position.addVectors(center, away);
    // The far plane grows when needed but is not pulled in.
    camera.far = Math.max(camera.far, 10 * away.length());
    // Distance does not change the size in an orthographic view, so the zoom does it: a reach of
    // 1.5 gives zoom 2.
    if (camera instanceof OrthographicCamera) camera.zoom = halfHeight / reach;
    orbit.target.copy(center);
    this.fit(this.#aspect);
  }
}
