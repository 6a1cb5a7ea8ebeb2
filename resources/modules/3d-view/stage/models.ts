import { Failure } from "../../../../main/common/failures.ts";
import type { ThreedProjectAsset } from "../../../../main/threed/project/document.ts";
import { type LoadedModel, loadModel } from "./load-model.ts";

type Files = ReadonlyMap<string, Uint8Array>;

/** By the bytes of their own file: a model is read once, and forgotten with its project. */
const loaded = new WeakMap<Uint8Array, Promise<LoadedModel>>();

/** The model of an asset among the files of a project. */
export async function modelOf(
  { format, projectPath }: ThreedProjectAsset,
  files: Files,
): Promise<LoadedModel> {
  const entry = files.get(projectPath);
  if (!entry) throw new Failure("MODEL_DAMAGED", "Model file is unavailable.");
  const folder = projectPath.replace(/[^/]*$/, "");
  const beside = (path: string) => files.get(folder + path) ?? files.get(folder + unescaped(path));
  const model = loaded.get(entry) ?? loadModel(format, entry, beside);
  loaded.set(entry, model);
  return model;
}

function unescaped(path: string): string {
  return path
    .replace(/(%[0-9a-f]{2})+/gi, signs => new URLSearchParams(`_=${signs}`).get("_") ?? signs)
    .replace(/^\.\//, "");
}
