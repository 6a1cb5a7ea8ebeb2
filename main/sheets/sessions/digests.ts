import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { sheetsText } from "../messages/index.ts";

export const fileSha256 = (path: string): Promise<string> => withFileSource(path, sha256Of);

/** Nothing for a file that cannot be read. */
export const digestIfAny = (path: string) => fileSha256(path).catch(() => undefined);

/** Fails unless a file is as it was, or is gone: a save then makes it again. */
export async function requireUnchanged(path: string, digest: string | undefined): Promise<void> {
  const isUnchanged = await fileSha256(path).then(
    now => now === digest,
    error => error.code === "ENOENT",
  );
  if (!isUnchanged) throw new Error(sheetsText("errDiskChanged"));
}
