/**
 * Files that a user attaches to a question. The main chat and the documents' assistants take the same ones, so
 * that either can be asked about them.
 */
import { readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { z } from "zod";
import type {
  AttachmentMeta,
  AttachmentPick,
  AttachmentPrefix,
} from "../../bridge/records/documents.ts";
import { platform } from "../../platform/current.ts";
import { answer } from "../common/channels.ts";
import { privateTemporaryFolder } from "../common/private-folder.ts";
import { showOpenDialogRemembered } from "../common/remembered-dialogs.ts";
import { attachmentText } from "./attachment-messages.ts";
import { largestFile, readAttachmentSlice } from "./attachment-text.ts";
import { imageMimeByExt } from "./extract/index.ts";

const largestImage = 5 * 1024 ** 2;
const pastedKeptMs = 7 * 24 * 60 * 60 * 1000;

const textFiles =
  "txt md markdown csv tsv json yaml yml xml html htm log js ts tsx jsx py java c h cpp go rs rb sh sql css";
const officeFiles = "doc docx pdf pptx ppt xlsx xlsm xls";
/**
 * Lower case without dots, the form that extensionOf returns. The file dialog's filter uses the
 * same list.
 */
const accepted = [...textFiles.split(" "), ...officeFiles.split(" "), ...imageMimeByExt.keys()];

const anyPaths = z.array(z.string());
/**
 * At most 50 paths of 1 to 1024 characters; parse throws on a list that breaks this.
 */
const fewPaths = z.array(z.string().min(1).max(1024)).max(50);

/** The channels by which pages attach files. */
export function registerAttachmentChannels(): void {
  for (const prefix of ["files:", "sheets:files-", "slides:files-"] as const) answerUnder(prefix);
}

/**
 * Registers the same five channels under one prefix. The prefixes differ only in the schema that
 * the paths have to meet.
 */
function answerUnder(prefix: AttachmentPrefix): void {
  const paths = prefix === "sheets:files-" ? fewPaths : anyPaths;
  answer(`${prefix}add`, (_, dropped) => examineAll(paths.parse(dropped)));
  answer(`${prefix}pick`, async sender => {
    const { canceled, filePaths } = await showOpenDialogRemembered(
      platform.pages.windowOf(sender),
      {
        title: attachmentText("dlgAddAttachment"),
        multiple: true,
        filters: [
          { name: attachmentText("filterSupported"), extensions: accepted },
          { name: attachmentText("filterAll"), extensions: ["*"] },
        ],
      },
    );
    // Null tells the page that nothing was picked, as distinct from a pick whose files were all
    // rejected.
    return canceled || !filePaths.length ? null : examineAll(filePaths);
  });
  answer(`${prefix}add-pasted-image`, async (_, bytes, ext) => {
    const path = await savePastedImage(bytes, ext);
    return path ? examineAll([path]) : { accepted: [], rejected: [attachmentText("errNotImage")] };
  });
  answer(`${prefix}read`, (_, path, offset, length) => {
    // A single path is checked as a list of one, so the same schema serves here. A value that is
    // not a string throws before extensionOf sees it.
    paths.parse([path]);
    const ext = extensionOf(path);
    if (accepted.includes(ext)) return readAttachmentSlice(path, offset, length);
    return { ok: false, error: attachmentText("errUnsupportedExt", { ext }) } as const;
  });
  answer(`${prefix}read-image`, async (_, path) => {
    paths.parse([path]);
    const problem = (text: string) => ({ ok: false, error: `${basename(path)}: ${text}` }) as const;
    const mime = imageMimeByExt.get(extensionOf(path));
    if (!mime) return problem(attachmentText("errNotImage"));
    try {
      // The size is looked up again because the file may have grown since it was attached, and
      // before reading, so that an oversized picture is not loaded into memory.
      if ((await stat(path)).size > largestImage)
        return problem(attachmentText("errImageTooLarge"));
      return { ok: true, base64: await readFile(path, "base64"), mime } as const;
    } catch {
      return problem(attachmentText("errUnreadable"));
    }
  });
}

/**
 * Takes the paths one after another, so both lists keep their order. A file that fails adds a line
 * to the rejected ones and does not stop the rest.
 */
async function examineAll(paths: readonly string[]): Promise<AttachmentPick> {
  const pick: AttachmentPick = { accepted: [], rejected: [] };
  for (const path of paths) {
    const found = await examine(path);
    if (typeof found === "string") pick.rejected.push(`${basename(path)}: ${found}`);
    else pick.accepted.push(found);
  }
  return pick;
}

/** What the chat keeps of a file, or why it cannot be attached. */
async function examine(path: string): Promise<AttachmentMeta | string> {
  const ext = extensionOf(path);
  if (!accepted.includes(ext)) return attachmentText("errUnsupportedExt", { ext });
  try {
    const file = await stat(path);
    // A folder named "a.txt" passes the check of the extension and is turned away here.
    if (!file.isFile()) return attachmentText("errNotFile");
    if (file.size > largestFile) return attachmentText("errTooLarge", { mb: 50 });
    // A picture of 6 MB passes the general limit and fails this one; a picture above 50 MB has
    // already been given the general message.
    if (imageMimeByExt.has(ext) && file.size > largestImage)
      return attachmentText("errImageTooLarge");
    return { path, name: basename(path), ext, sizeBytes: file.size };
  } catch {
    return attachmentText("errUnreadable");
  }
}

/**
 * Part of the file names: it tells apart pictures pasted within the same second, the smallest unit
 * of time in a name.
 */
let pastedCount = 0;
/**
 * Set before the sweep starts, so there is one attempt per run of the program, even when pastes
 * overlap or the sweep fails.
 */
let swept = false;

/** Keeps a pasted picture as a file of the temporary folder; undefined when it is none. */
async function savePastedImage(bytes: Uint8Array, ext: string): Promise<string | undefined> {
  // The values come from a page, so their types are checked at run time. "PNG" is looked up as
  // "png", and this checked value becomes the file's extension.
  const type = String(ext).toLowerCase();
  if (!imageMimeByExt.has(type) || !(bytes instanceof Uint8Array) || !bytes.length)
    return undefined;
  const folder = await pastedFolder();
  // Hyphens, colons and everything from the dot on are removed: the time 07:08:09.123Z becomes
  // 070809.
  const [day, time] = new Date()
    .toISOString()
    .replaceAll(/[-:]|\..*/g, "")
    .split("T");
  const path = join(folder, `pasted-${day}-${time}-${++pastedCount}.${type}`);
  // The flag "wx" makes the write fail rather than replace an existing file, and the mode lets
  // only the owner read and write it.
  await writeFile(path, bytes, { flag: "wx", mode: 0o600 });
  return path;
}

async function pastedFolder(): Promise<string> {
  const folder = await privateTemporaryFolder("dunmo-pasted");
  if (!swept) {
    swept = true;
    // Old pictures that cannot be cleared must not keep a new one from being saved.
    await sweep(folder).catch(() => {});
  }
  return folder;
}

/**
 * Removes what was last modified more than seven days ago. A file that disappears between the
 * listing and the stat is skipped.
 */
async function sweep(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    const file = await stat(path).catch(() => undefined);
    if (file && Date.now() - file.mtimeMs > pastedKeptMs) await rm(path, { force: true });
  }
}

/** In lower case, without the dot; the whole name when it has none. */
function extensionOf(path: string): string {
  const name = basename(path);
  // Without a dot lastIndexOf gives -1, so the slice starts at 0: "README" gives "readme", and
  // ".env" gives "env".
  return name.slice(name.lastIndexOf(".") + 1).toLowerCase();
}
