import { Group, Mesh } from "three";
import { say, worded } from "../../common/index.ts";
import type { Stage } from "./stage.ts";

/** What can be seen on a stage, as the bytes of each format of export. */
export const exporters = {
  async glb({ nodes }: Stage): Promise<Uint8Array> {
    const { GLTFExporter } = await import("three/addons/exporters/GLTFExporter.js");
    return new Uint8Array(
      (await new GLTFExporter().parseAsync(nodes.root, { binary: true })) as ArrayBuffer,
    );
  },
  async stl({ nodes }: Stage): Promise<Uint8Array> {
    const { STLExporter } = await import("three/addons/exporters/STLExporter.js");
    // This exporter would write hidden nodes too.
    const seen = new Group();
    nodes.root.traverseVisible(part => {
      if (part instanceof Mesh)
        seen.add(Object.assign(new Mesh(part.geometry), { matrixWorld: part.matrixWorld }));
    });
    if (!seen.children.length) {
      throw worded(say("Không có bề mặt nào đang hiện.", "No surface is showing."));
    }
    return new Uint8Array(new STLExporter().parse(seen, { binary: true }).buffer);
  },
  png: (stage: Stage) => stage.picture(),
};
