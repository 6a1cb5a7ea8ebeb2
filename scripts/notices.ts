import { globSync, readdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";

/** What Vite notes of the packages in a bundle. */
export const bundleNotices = "licenses.json";

interface Notice {
  readonly name: string;
  readonly version?: string;
  readonly identifier?: string;
  readonly text?: string;
}

/**
 * The licences of everything by others in a laid out application: of the packages in its bundles, of those beside
 * them, and of what came as files.
 */
export function noticesOf(top: string, packages: readonly string[]): string {
  const notices: Notice[] = [
    { name: "Node.js", text: readFileSync(join(top, "resources/notices/node.txt"), "utf8") },
    ...globSync("resources/fonts/*-LICENSE.txt", { cwd: top }).map(file => ({
      name: `The font ${basename(file, "-LICENSE.txt")}`,
      text: readFileSync(join(top, file), "utf8"),
    })),
    // A bundle's note leaves out what only its styles bring.
    ...[...packages, ...globSync("node_modules/@fontsource/*", { cwd: top })].map(path =>
      noticeOf(join(top, path)),
    ),
    ...globSync(`dist/**/${bundleNotices}`, { cwd: top }).flatMap<Notice>(file =>
      JSON.parse(readFileSync(join(top, file), "utf8")),
    ),
  ];
  const byTitle = new Map(notices.map(notice => [titleOf(notice), notice.text?.trim() ?? ""]));
  const line = "=".repeat(78);
  return Array.from(byTitle, ([title, text]) => `${line}\n${title}\n${line}\n\n${text}\n`)
    .sort()
    .join("\n");
}

function titleOf({ name, version, identifier }: Notice): string {
  return [name, version, identifier && `(${identifier})`].filter(Boolean).join(" ");
}

function noticeOf(folder: string): Notice {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const texts = readdirSync(folder)
    .filter(file => /^(licen[cs]e|copying|notice)/i.test(file))
    .map(file => readFileSync(join(folder, file), "utf8"));
  return { name, version, identifier: license, text: texts.join("\n\n") };
}
