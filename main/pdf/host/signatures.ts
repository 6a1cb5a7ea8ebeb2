/** The user's recent signatures, newest first, shared by all PDFs. */
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { SavedSignature } from "../../../bridge/records/pdf.ts";
import { platform } from "../../../platform/current.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { setAsideIfDamaged } from "../../common/json-file.ts";
import { recordsOf, tryParseJson } from "../../common/loose-values.ts";
import { inTurn } from "../../common/turns.ts";

const mostKept = 10;

const sized = z.object({ width: z.number().positive(), height: z.number().positive() });
const signatureData = z.discriminatedUnion("kind", [
  sized.extend({ kind: z.literal("image"), image: z.string().min(1) }),
  sized.extend({ kind: z.literal("strokes"), paths: z.array(z.array(z.number()).min(4)).min(1) }),
]);
const savedSignature = z.object({
  id: z.string().min(1),
  createdAt: z.number().catch(0),
  data: signatureData,
});

export function listSignatures(): Promise<SavedSignature[]> {
  return withSignatureStore(list => list);
}

/** An equal one moves to the front. What is no signature changes nothing. */
export function addSignature(given: unknown): Promise<SavedSignature[]> {
  const { data } = signatureData.safeParse(given);
  return withSignatureStore(list => {
    if (!data) return list;
    const others = list.filter(saved => !isDeepStrictEqual(saved.data, data));
    return [{ id: randomUUID(), createdAt: Date.now(), data }, ...others].slice(0, mostKept);
  });
}

export function removeSignature(id: unknown): Promise<SavedSignature[]> {
  return withSignatureStore(list =>
    list.some(saved => saved.id === id) ? list.filter(saved => saved.id !== id) : list,
  );
}

/** Changes the list after all earlier changes; the file is written when another list comes back. */
function withSignatureStore(change: (list: SavedSignature[]) => SavedSignature[]) {
  const path = join(platform.app.folder("userData"), "pdf-signatures.json");
  // The write takes the path's own turn.
  return inTurn(`signatures in ${path}`, async () => {
    const list = await readSignatures(path);
    const changed = change(list);
    if (changed === list) return list;
    await setAsideIfDamaged(path);
    await writeFileAtomic(path, JSON.stringify(changed), { whenRefused: "fail", durable: true });
    return changed;
  });
}

/** A file that is locked for a moment is not an empty list: the next write would lose them all. */
async function readSignatures(path: string): Promise<SavedSignature[]> {
  const text = await readFile(path, "utf8").catch(error => {
    if (error.code !== "ENOENT") throw error;
    return "";
  });
  return recordsOf(tryParseJson(text))
    .flatMap(entry => savedSignature.safeParse(entry).data ?? [])
    .filter(({ id }, index, all) => all.findIndex(other => other.id === id) === index);
}
