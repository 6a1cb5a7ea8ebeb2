import { currentLanguage, makeTranslator } from "../common/translator.ts";

const tables = {
  en: {
    dlgAddAttachment: "Add Attachments",
    filterSupported: "Supported Files",
    filterAll: "All Files",
    errUnsupportedExt: ".{ext} files are not supported",
    errNotFile: "not a file",
    errTooLarge: "exceeds the {mb}MB limit",
    errImageTooLarge: "image exceeds the 5MB limit",
    errUnreadable: "cannot be read",
    errFileTooLarge: "File exceeds the size limit",
    errParseFailed: "Failed to parse file",
    errImageNoText: "Image attachments have no text; the image is sent along with the user message",
    errNotImage: "not a supported image type",
  },
  vi: {
    dlgAddAttachment: "Thêm tệp đính kèm",
    filterSupported: "Các tệp đọc được",
    filterAll: "Mọi tệp",
    errUnsupportedExt: "không hỗ trợ tệp .{ext}",
    errNotFile: "không phải là một tệp",
    errTooLarge: "vượt quá giới hạn {mb}MB",
    errImageTooLarge: "ảnh vượt quá giới hạn 5MB",
    errUnreadable: "không đọc được",
    errFileTooLarge: "Tệp vượt quá giới hạn dung lượng",
    errParseFailed: "Không phân tích được tệp",
    errImageNoText: "Ảnh đính kèm không có chữ; ảnh được gửi kèm theo tin nhắn của người dùng",
    errNotImage: "không phải kiểu ảnh được hỗ trợ",
  },
  zh: {},
};

const translate = makeTranslator(tables);

/** A text about attached files in the language of the main process. */
export function attachmentText(
  key: keyof typeof tables.en,
  values?: Record<string, unknown>,
): string {
  return translate(currentLanguage(), key, values);
}
