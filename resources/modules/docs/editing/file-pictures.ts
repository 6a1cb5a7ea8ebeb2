import type { ArchiveEntry } from "../../../../main/common/archive/archive.ts";
import { base64Of, bytesOf } from "../../../../main/common/base64.ts";
import { relPartPath } from "../../../../main/docx/package/relationships.ts";
import { pictureOfFile } from "../../common/office-picture.ts";
import type { Source } from "../model/source.ts";

/** Where the file has the picture that a relationship leads to. */
export function pictureEntry({ context }: Source, id: string): ArchiveEntry | undefined {
  const isPicture = context.rels.get(id)?.type.endsWith("/image");
  return context.zip.entry((isPicture && relPartPath(context.rels, id)) || "");
}

/** A picture of the file as a data URL, in a format that every document takes; nothing for one that cannot be read. */
export async function pictureUrl(source: Source, id: string): Promise<string | undefined> {
  const { context } = source;
  const entry = pictureEntry(source, id);
  if (!entry) return undefined;
  const format = /\.(png|jpe?g|gif|emf|wmf)$/i.exec(entry.name)?.[1]?.toLowerCase();
  const picture = format
    ? { bytes: await entry.read(), format: format.replace("jpg", "jpeg") }
    : await redrawnPicture(await context.pictures.loadImageByRel(context.rels, id));
  return picture && `data:image/${picture.format};base64,${base64Of(picture.bytes)}`;
}

async function redrawnPicture(url: string | undefined) {
  const [, type = "", base64] = /^data:([^;]*);base64,(.+)$/s.exec(url ?? "") ?? [];
  return base64 ? pictureOfFile(bytesOf(base64), type).catch(() => undefined) : undefined;
}
