import { mkdir, readdir } from "node:fs/promises";
import { join, parse, resolve } from "node:path";
import type { DocumentKind, TemplateEntry } from "../../../bridge/records/documents.ts";
import { platform } from "../../../platform/current.ts";
import { extensionOf, fileTypeOf } from "../../common/file-types.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";

/** The templates of a kind: those that come with the application, then the user's own. */
export async function listTemplates(kind: DocumentKind): Promise<TemplateEntry[]> {
  if (!fileTypeOf(kind)) return [];
  const own = await userTemplatesDir(kind);
  return [
    ...(await listTemplateFiles(bundledTemplatesDir(kind), kind, true)),
    ...(await listTemplateFiles(own, kind, false)),
  ];
}

/** The listed template behind a path that a page has sent; undefined for any other path. */
export async function findTemplate(
  kind: DocumentKind,
  path: string,
): Promise<TemplateEntry | undefined> {
  const key = (some: string) => resolve(some).toLowerCase();
  return (await listTemplates(kind)).find(template => key(template.path) === key(path));
}

/** The user's folder for templates of a kind, made when missing. */
export async function userTemplatesDir(kind: DocumentKind): Promise<string> {
  const folder = join(await resolveDefaultSaveDir(), "Mẫu", kind);
  await mkdir(folder, { recursive: true }).catch(() => {});
  return folder;
}

/** The empty document of a kind that every new blank file is a copy of. */
export function blankTemplate(kind: DocumentKind): string {
  return join(bundledTemplatesDir(kind), `Trắng.${fileTypeOf(kind)?.blank}`);
}

function bundledTemplatesDir(kind: DocumentKind): string {
  return join(platform.app.folder("resources"), "templates", kind);
}

async function listTemplateFiles(
  folder: string,
  kind: DocumentKind,
  builtin: boolean,
): Promise<TemplateEntry[]> {
  const names = await readdir(folder).catch(() => []);
  const order = new Intl.Collator("vi");
  return names
    .filter(name => fileTypeOf(kind)?.templates.includes(extensionOf(name)))
    .sort(order.compare)
    .map(name => ({ path: join(folder, name), name: parse(name).name, kind, builtin }));
}
