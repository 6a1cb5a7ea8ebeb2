/*
 * Keeps the texts of the window's message boxes by language and looks up one at each call, so a
 * change of language shows in the next box.
 */
import { currentLanguage, makeTranslator } from "../common/translator.ts";

/**
 * The keys that `shellText` accepts are derived from this table, so renaming one here breaks its
 * callers at the type check.
 */
const translate = makeTranslator({
  vi: {
    crashedAgain: "Giao diện Tavri lại gặp sự cố.",
    documentsStay: "Các tài liệu đang mở vẫn còn nguyên.",
    reload: "Tải lại",
    badPicture: "Không dùng được ảnh này.",
    badPictureWhy: "Tệp có thể đã hỏng, hoặc không phải ảnh PNG, JPG hay WebP. Hãy chọn ảnh khác.",
    understood: "Đã hiểu",
  },
  en: {
    crashedAgain: "Tavri’s window has failed again.",
    documentsStay: "The open documents are unharmed.",
    reload: "Reload",
    badPicture: "This picture cannot be used.",
    badPictureWhy:
      "The file may be damaged, or be no PNG, JPG or WebP picture. Please choose another one.",
    understood: "OK",
  },
  zh: {},
});

/** What the window's own boxes say, in the language of the interface. */
export const shellText = (key: Parameters<typeof translate>[1]): string =>
  translate(currentLanguage(), key);
