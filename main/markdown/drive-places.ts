import { cp } from "node:fs/promises";
import { dirname, join } from "node:path";

/** Leaves the pictures of a staged document beside its local copy. */
export async function bringPicturesAlong(staged: string, copy: string): Promise<void> {
  const picturesOf = (document: string) => join(dirname(document), "assets");
  await cp(picturesOf(staged), picturesOf(copy), { recursive: true }).catch(error => {
    if (error.code !== "ENOENT") throw error;
  });
}
