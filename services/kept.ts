import { readJsonOrNull, setAsideIfDamaged, writeJsonAtomic } from "../main/common/json-file.ts";

/** All that a small service knows, in one file between runs. `first` makes it when there is none. */
export async function keptIn<T>(
  path: string,
  first: () => T,
): Promise<{ data: T; save(): Promise<void> }> {
  await setAsideIfDamaged(path);
  const data = ((await readJsonOrNull(path)) as T | null) ?? first();
  return { data, save: () => writeJsonAtomic(path, data) };
}
