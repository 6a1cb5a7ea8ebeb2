import { open, readFile, stat } from "node:fs/promises";
import { baseName } from "../../common/base-name.ts";
import { pictureTypes } from "../../common/picture-types.ts";
import { decodeTextBytes } from "../../common/text-encoding.ts";
import { currentLanguage } from "../../common/translator.ts";
import { extensionOf } from "../../shell/document-agent/agent-messages.ts";

/** What the files attached to a question add to it. */
export interface TurnAttachments {
  readonly tepVanBan: { readonly ten: string; readonly noiDung: string }[];
  readonly anhDinhKem: { readonly base64: string; readonly mime: string }[];
  /** One note for each file that cannot be used; the model passes them on to the user. */
  readonly ghiChu: string[];
}

const IMAGE_ATTACHMENT_MIME = pictureTypes("png", "jpg", "jpeg", "gif", "webp");
const TEXT_ATTACHMENT_EXTS = new Set(
  "txt md markdown csv json log xml yml yaml html htm".split(" "),
);
const MAX_ATTACHMENTS = 5;
const MAX_IMAGE_ATTACHMENT_BYTES = 5 * 1024 * 1024;
const MAX_TEXT_ATTACHMENT_BYTES = 20 * 1024 * 1024;
/** Characters kept of one file, and after how many of all files no further one is read. */
const MAX_ATTACHMENT_CHARS = 24_000;
const MAX_TURN_ATTACHMENT_CHARS = 96_000;

/** Reads the local files among the attachments. A file that cannot be used becomes a note, never a failure. */
export async function readChatAttachments(attachments: unknown): Promise<TurnAttachments> {
  const read: TurnAttachments = { tepVanBan: [], anhDinhKem: [], ghiChu: [] };
  if (!Array.isArray(attachments)) return read;
  for (const attachment of attachments.slice(0, MAX_ATTACHMENTS)) {
    const path = attachment?.type === "local_upload_entity" ? attachment.id : "";
    if (typeof path !== "string" || !path) continue;
    const problem = await take(path, read).catch(() => "không đọc được tệp");
    if (problem) read.ghiChu.push(`${baseName(path)}: ${problem}`);
  }
  return read;
}

/** Adds one file to what was read, or says why not. */
async function take(path: string, read: TurnAttachments): Promise<string | undefined> {
  const ten = baseName(path);
  const ext = extensionOf(ten).toLowerCase();
  const found = await stat(path);
  if (!found.isFile()) return "không đọc được tệp";

  const mime = Object.hasOwn(IMAGE_ATTACHMENT_MIME, ext) ? IMAGE_ATTACHMENT_MIME[ext] : undefined;
  if (mime) {
    if (found.size > MAX_IMAGE_ATTACHMENT_BYTES) {
      return "ảnh quá lớn (trần 5MB), không gửi được";
    }
    read.anhDinhKem.push({ base64: await readFile(path, "base64"), mime });
    return undefined;
  }
  if (!TEXT_ATTACHMENT_EXTS.has(ext)) {
    return "Pirro chưa đọc trực tiếp được định dạng này — hãy mở tệp trong một tab tài liệu rồi hỏi";
  }
  if (found.size > MAX_TEXT_ATTACHMENT_BYTES) return "tệp quá lớn (trần 20MB)";
  const kept = read.tepVanBan.reduce((sum, { noiDung }) => sum + noiDung.length, 0);
  if (kept >= MAX_TURN_ATTACHMENT_CHARS) return "đã đạt trần nội dung đính kèm của lượt hỏi";
  const text = await beginningOf(path);
  read.tepVanBan.push({ ten, noiDung: text.slice(0, MAX_ATTACHMENT_CHARS) });
  if (text.length <= MAX_ATTACHMENT_CHARS) return undefined;
  const limit = MAX_ATTACHMENT_CHARS.toLocaleString("vi");
  return `chỉ đọc được ${limit} ký tự đầu, phần sau không gửi được`;
}

/** A little more of a text than is kept of it, where there is more. */
async function beginningOf(path: string): Promise<string> {
  const file = await open(path);
  try {
    // No character takes more than three bytes for each unit of text.
    const { buffer, bytesRead } = await file.read({
      buffer: Buffer.alloc(3 * MAX_ATTACHMENT_CHARS + 8),
    });
    const isWhole = bytesRead < buffer.length;
    // In UTF-8 a cut letter would make the whole text look like one in another encoding.
    const lastLetter = buffer.findLastIndex(byte => (byte & 0xc0) !== 0x80);
    return decodeTextBytes(buffer.subarray(0, isWhole ? bytesRead : lastLetter), currentLanguage());
  } finally {
    await file.close();
  }
}
