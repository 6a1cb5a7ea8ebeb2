import { stat } from "node:fs/promises";
import { join } from "node:path";

export const organType = "model/gltf-binary";
export const organIdForm = /^[a-z0-9-]{1,96}$/;

/** The model of an organ that lies beside the application, if one does. */
export async function shippedOrganFile(folder: string, id: string) {
  const path = join(folder, `${id}.glb`);
  const status = organIdForm.test(id) ? await stat(path).catch(() => undefined) : undefined;
  return status?.isFile() && status.size > 0
    ? { path, byteSize: status.size, contentType: organType }
    : undefined;
}
