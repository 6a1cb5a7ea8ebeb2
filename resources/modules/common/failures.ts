/** What the user reads of a failure: why, and what can be done. Each text goes on from "Not saved:" and the like. */
import type { FailureCode } from "../../../main/common/failures.ts";
import { filled, textsOf } from "./language.ts";

/**
 * Codes that Node puts on the errors of its file system calls. Together with the program's own
 * FailureCode they are the keys of `words`, so a code added here needs its pair of texts there. A
 * system code that is not listed, such as ECONNREFUSED, ends in the general sentence.
 */
type SystemCode =
  "ENOENT" | "ENOSPC" | "EDQUOT" | "EACCES" | "EPERM" | "EROFS" | "EBUSY" | "EIO" | "ENAMETOOLONG";

/**
 * Stands for ENOSPC and EDQUOT: a used-up quota leaves the user the same ways out as a full disk.
 * Vietnamese comes first and English second, as in the other pairs, and `as const` keeps this a
 * tuple of two instead of an array of any length.
 */
const diskFull = [
  "ổ đĩa đã đầy. Hãy dọn bớt tệp, hoặc lưu vào nơi khác.",
  "the disk is full. Remove some files, or save to another place.",
] as const;
/**
 * Shared by EACCES, EPERM and EROFS. Whether the rights are missing or the whole file system is
 * read-only, the advice is the same: save to another place. A change to this text therefore shows
 * for three codes.
 */
const noRights = [
  "bạn không có quyền ghi ở đây. Hãy lưu vào nơi khác.",
  "you may not write here. Save to another place.",
] as const;
/**
 * Used under two keys, WANTS_PASSWORD and `password`, which differ in spelling but mean the same
 * to the user. WANTS_XLSX keeps a text of its own, because there a password is just one of two
 * possible causes.
 */
const wantsPassword = [
  "tệp có mật khẩu. Hãy bỏ mật khẩu bằng chương trình đã đặt nó, rồi mở lại.",
  "it has a password. Remove that with the program that set it, then open the file again.",
] as const;

/**
 * The keys are the very codes that failures carry, so a code renamed in one place alone loses its
 * words and falls back to the general sentence. WORDED is left out of the type, as such a failure
 * brings its own text. Texts begin in lower case because they follow a colon. HALF_WRITTEN,
 * PAGES_WOULD_CHANGE and MODEL_PART_MISSING have a place for `{about}`, which must stand in both
 * languages: with "a.mtl" the last one reads “thiếu tệp “a.mtl” đi kèm mô hình”. Whoever throws
 * one of these three has to give `about`, or the sentence lacks its most useful part.
 */
export const words = textsOf<Exclude<FailureCode, "WORDED"> | SystemCode>({
  ENOENT: [
    "tệp hoặc thư mục này không còn ở chỗ cũ.",
    "this file or folder is no longer where it was.",
  ],
  ENOSPC: diskFull,
  EDQUOT: diskFull,
  EACCES: noRights,
  EPERM: noRights,
  EROFS: noRights,
  EBUSY: [
    "tệp đang mở trong một chương trình khác. Hãy đóng tệp ở đó rồi làm lại.",
    "the file is open in another program. Close it there, then try again.",
  ],
  EIO: [
    "ổ đĩa không trả lời. Hãy kiểm tra USB hoặc dây nối, hoặc lưu vào nơi khác.",
    "the disk does not answer. Check the stick or its cable, or save to another place.",
  ],
  ENAMETOOLONG: ["tên tệp quá dài. Hãy đặt tên ngắn hơn.", "the name is too long. Shorten it."],

  FOLDER_GONE: [
    "thư mục hoặc USB chứa tệp này không còn ở đó. Hãy chọn “Lưu vào…” để giữ bài của bạn.",
    "the folder or the stick that holds this file is gone. Choose “Save to…” to keep your work.",
  ],
  FILE_GONE: [
    "tệp này không còn ở chỗ cũ. Có thể nó đã bị đổi tên, dời đi hoặc xoá.",
    "this file is no longer where it was. It may have been renamed, moved or deleted.",
  ],
  ONLY_TO_READ: [
    "tệp này đang mở để xem. Hãy lưu thành một bản của riêng bạn.",
    "this file is open to be read. Save a copy of your own.",
  ],
  CHANGED_ON_DISK: [
    "một chương trình khác đã sửa tệp này sau khi bạn mở. Hãy chọn “Lưu vào…” để giữ bản của bạn.",
    "another program has changed this file since you opened it. Choose “Save to…” to keep yours.",
  ],
  HALF_WRITTEN: [
    "tệp mới ghi được một phần. Bản đầy đủ nằm ở {about}. Hãy lưu lại, hoặc lưu vào nơi khác.",
    "the file is only half written. The whole of it is in {about}. Save again, or to another place.",
  ],
  WOULD_BE_DAMAGED: [
    "văn bản có chỗ hỏng mà không chương trình nào mở được, nên tệp cũ được giữ nguyên. Hãy hoàn tác thay đổi gần nhất rồi lưu lại.",
    "the text has a broken place with which no program would open it, so the old file stays as it was. Undo the latest change and save again.",
  ],
  DAMAGED: [
    "tệp bị hỏng hoặc không đúng loại. Tệp vẫn được giữ nguyên.",
    "it is damaged, or of another kind. The file is left as it is.",
  ],
  NOT_TEXT: [
    "nó không phải văn bản UTF-8. Tavri không mở nó, để lần lưu sau không làm hỏng nội dung.",
    "it is not UTF-8 text. Tavri does not open it, so that the next save cannot damage it.",
  ],
  WANTS_PASSWORD: wantsPassword,
  WANTS_XLSX: [
    "nó có mật khẩu, hoặc là loại tệp Excel mà Tavri chưa đọc được. Hãy mở nó bằng Excel, bỏ mật khẩu rồi lưu thành .xlsx.",
    "it has a password, or is a kind of Excel file that Tavri does not read. Open it in Excel, remove the password, and save it as .xlsx.",
  ],
  NO_DATA: ["tệp không có dữ liệu.", "the file holds no data."],
  TOO_HEAVY: [
    "tệp quá lớn, hoặc bị hỏng. Tệp vẫn được giữ nguyên.",
    "it is too large, or damaged. The file is left as it is.",
  ],
  MAY_NOT_WRITE: [
    "bạn không còn quyền sửa tệp này trên Drive. Những gì bạn sửa và lưu, Tavri để vào thư mục tài liệu của bạn khi bạn đóng tệp.",
    "you may no longer change this file on Drive. What you change and save, Tavri puts into your documents when you close the file.",
  ],
  BAD_PLACE: [
    "tên hoặc nơi lưu này không dùng được. Hãy chọn tên hoặc nơi khác.",
    "this name or place cannot be used. Choose another.",
  ],
  DRIVE_AWAY: [
    "chưa nối được với Drive. Hãy lưu vào máy này, rồi thử lại sau.",
    "Drive is not connected. Save to this computer, and try again later.",
  ],

  CELLS_IN_USE: [
    "một công thức, biểu đồ hoặc quy tắc còn dùng các ô bị xoá.",
    "a formula, chart or rule still uses the deleted cells.",
  ],
  ACROSS_MOVED_ROWS: [
    "một vùng hoặc công thức nằm vắt qua các hàng được chuyển.",
    "a range or formula lies across the moved rows.",
  ],
  SHARED_FORMULA: [
    "các ô này mang công thức dùng chung với những ô khác.",
    "these cells carry a formula that other cells share.",
  ],
  OFF_THE_SHEET: [
    "các ô có nội dung sẽ bị đẩy ra ngoài mép trang tính.",
    "cells with content would be pushed off the edge of the sheet.",
  ],
  SHEET_CANNOT_SHIFT: [
    "trang tính có thành phần không dịch chuyển được theo hàng và cột.",
    "the sheet holds something that cannot move with its rows and columns.",
  ],
  SHEET_NOT_COPIED: [
    "trang tính có thành phần không nhân bản được.",
    "the sheet holds something that cannot be copied.",
  ],
  SHEET_IN_USE: [
    "trang tính này còn được dùng ở nơi khác, hoặc có thành phần không xoá được.",
    "the sheet is still used elsewhere, or holds something that cannot be deleted.",
  ],
  LAST_SHEET: ["phải còn ít nhất một trang tính hiện.", "one sheet has to stay in sight."],
  BAD_NAME: ["tên này không hợp lệ hoặc đã được dùng.", "this name is not valid, or is taken."],
  BAD_TABLE: [
    "bảng trùng tên hoặc chồng lên một vùng khác.",
    "a table has the name, or covers the cells, of something else.",
  ],
  TORN_TABLE: [
    "thao tác này cắt ngang một bảng. Hãy chọn hàng hoặc cột khác.",
    "this would tear a table apart. Choose other rows or columns.",
  ],
  BAD_RULE: [
    "trang tính có quy tắc không ghi lại được nguyên vẹn.",
    "the sheet has rules that could not be written back as they are.",
  ],
  BAD_FORMULA: ["công thức này không đúng.", "this formula is not right."],
  BAD_PRINT_AREA: [
    "vùng in hoặc tiêu đề in không hợp lệ. Hãy đặt lại.",
    "the print area or the print titles are not valid. Set them again.",
  ],
  BAD_NOTE: [
    "ghi chú của trang tính này không sửa được.",
    "the notes of this sheet cannot be changed.",
  ],
  BAD_SPARKLINE: [
    "biểu đồ trong ô này không ghi lại được.",
    "this chart within a cell cannot be stored.",
  ],
  BAD_DRAWING: [
    "hình hoặc biểu đồ này không sửa được theo cách đó.",
    "this drawing or chart cannot be changed in that way.",
  ],
  BAD_PIVOT: [
    "bảng tổng hợp này không sửa được theo cách đó.",
    "this pivot table cannot be changed in that way.",
  ],
  BAD_THEME: ["tệp này không đổi được chủ đề.", "the theme of this file cannot be changed."],
  NO_STYLES: [
    "tệp này thiếu phần định dạng, nên chỉ sửa được nội dung ô.",
    "this file lacks its formats, so only what the cells hold can be changed.",
  ],
  BROKEN_PART: [
    "tệp có chỗ hỏng, nên không chứa được thay đổi này. Hãy hoàn tác.",
    "the file is damaged, and cannot hold this change. Undo it.",
  ],
  LOCKED: ["phần này được khoá bằng mật khẩu.", "this is locked with a password."],
  TOO_LARGE: ["trang tính quá lớn cho thay đổi này.", "the sheet is too large for this change."],
  SAVE_BETWEEN: [
    "thay đổi này không lưu chung được với các thay đổi trước. Hãy hoàn tác, lưu rồi làm lại.",
    "this cannot be saved together with your earlier changes. Undo it, save, then do it again.",
  ],
  NOT_STORED: [
    "tệp này không chứa được thay đổi đó. Hãy hoàn tác.",
    "this file cannot hold that change. Undo it.",
  ],

  EDIT_REFUSED: [
    "thay đổi này không áp dụng được ở đây, hoặc không có gì khác trước.",
    "this change does not apply here, or makes no difference.",
  ],

  password: wantsPassword,
  CHANGED_WHILE_READ: [
    "một chương trình khác vừa sửa nó. Hãy đóng rồi mở lại.",
    "another program has changed it. Close it and open it again.",
  ],
  PDF_PROTECTED: [
    "tệp được bảo vệ nên không thay đổi hay sao trang được.",
    "the file is protected: it cannot be changed, nor its pages copied.",
  ],
  TEXT_NOT_LOCATED: [
    "nó nằm trong một hình, hoặc tệp ghi nó theo cách không sửa được.",
    "it is part of a drawing, or stored in a way that cannot be changed.",
  ],
  TEXT_NOT_MOVABLE: ["không dời riêng đoạn chữ này được.", "this text cannot be moved by itself."],
  TEXT_OVERLAPS: [
    "nó dính liền với một đoạn khác vừa sửa. Hãy sửa lại lần nữa.",
    "it is joined to another text that was changed. Change it once more.",
  ],
  NO_FONT: [
    "máy này không có phông nào viết được những ký tự đó.",
    "no font on this computer has those characters.",
  ],
  PICTURE_NOT_LOCATED: [
    "tệp ghi ảnh này theo cách không sửa được.",
    "this picture is stored in a way that cannot be changed.",
  ],
  PAGES_WOULD_CHANGE: [
    "trang {about} sẽ không giữ được đúng như đang thấy, nên tệp vẫn nguyên như cũ. Hãy hoàn tác việc sửa chữ hoặc ảnh ở trang đó.",
    "page {about} would not stay as it looks, so the file is as it was. Undo the changes to its text or pictures.",
  ],
  PAGE_FIXED: [
    "các phần khác của trang sẽ hiện sai nếu sửa chữ hoặc ảnh có sẵn. Bạn vẫn thêm được chữ, ảnh và đánh dấu.",
    "other parts of the page would come out wrong if its text or pictures changed. You can still add text, pictures and marks.",
  ],
  NOTHING_LEFT: ["xén như vậy thì không còn gì.", "that would leave nothing of the page."],

  MODEL_COMPRESSED: [
    "mô hình được nén theo cách Tavri không đọc được. Hãy xuất lại tệp mà không nén (Draco, meshopt hoặc KTX2).",
    "the model is compressed in a way that Tavri cannot read. Export it again without compression (Draco, meshopt or KTX2).",
  ],
  MODEL_DAMAGED: [
    "mô hình bị hỏng, hoặc không có gì để hiển thị. Hãy thử tải lại hoặc xuất lại tệp.",
    "the model is damaged, or has nothing to show. Download it or export it once more.",
  ],
  MODEL_VERSION: [
    "mô hình thuộc phiên bản glTF cũ mà Tavri không đọc. Hãy xuất lại nó theo glTF 2.0.",
    "the model is written in an old version of glTF that Tavri does not read. Export it again as glTF 2.0.",
  ],
  MODEL_UNSAFE: [
    "mô hình dùng tệp ở ngoài thư mục của nó. Hãy xuất nó thành một tệp GLB.",
    "the model uses files outside its folder. Export it as one GLB file.",
  ],
  MODEL_TOO_LARGE: [
    "mô hình quá lớn hoặc quá nhiều chi tiết. Hãy dùng bản gọn hơn.",
    "the model is too large, or has too much detail. Use a simpler one.",
  ],
  MODEL_PART_MISSING: [
    "thiếu tệp “{about}” đi kèm mô hình. Hãy chép nó vào đúng chỗ bên cạnh mô hình rồi thêm lại.",
    "the file “{about}” that belongs to the model is missing. Put it back beside the model, then add it again.",
  ],
  CATALOG_AWAY: [
    "thư viện chưa trả lời. Hãy kiểm tra mạng rồi thử lại sau.",
    "the library does not answer. Check the network, then try again later.",
  ],
  CATALOG_SIGNED_OUT: [
    "thư viện cần bạn đăng nhập. Hãy đăng nhập lại rồi thử lại.",
    "the library wants you to sign in. Sign in again, then try once more.",
  ],
  CATALOG_ITEM_GONE: [
    "mô hình này không còn trong thư viện. Hãy chọn mô hình khác.",
    "this model is no longer in the library. Choose another.",
  ],
  DOWNLOAD_RUNNING: [
    "mô hình này đang được tải về. Hãy đợi một lát.",
    "this model is on its way already. Wait a moment.",
  ],
  DOWNLOAD_FAILED: [
    "tải về chưa xong. Hãy kiểm tra mạng rồi thử lại.",
    "the download did not finish. Check the network, then try again.",
  ],
});

/**
 * Goes through `textsOf` with a single key so that its language is chosen in the same way as that
 * of the table. It is read once, when the module loads, and is a plain value from then on. It
 * stays outside `words` because no code leads to it: reasonOf takes it as the default for its
 * second parameter.
 */
const { other } = textsOf({
  other: [
    "có trục trặc ngoài dự kiến. Hãy thử lại.",
    "something unexpected went wrong. Try again.",
  ],
});

/** Why something failed, by its code and in the user's language. One sentence stands for all that has none. */
export function reasonOf(failure: unknown, rest = other): string {
  // Anything can be thrown, also null or a bare string. Object() turns null and undefined into an
  // empty object and wraps a primitive, so taking the fields out cannot throw. A failure without a
  // code then has `code` undefined, matches neither case below and ends in `rest`. The default for
  // `about` steps in when the field is undefined, but not when it is null.
  const { code, about = "", message } = Object(failure);
  // Comes before the table, which has no entry for this code. The message is already a sentence
  // for the user and goes out as it is, without `filled`, so braces in it are not taken for a
  // placeholder here. “tên quá ngắn.” thus becomes “Chưa lưu: tên quá ngắn.” once the caller puts
  // it into its template. An ordinary error's message must not take this way: it is written for
  // developers and would show the user something like “Parent.ascend is not a function”.
  if (code === "WORDED") return message;
  // Object.hasOwn looks at the table's own keys. With `in`, a code such as “toString” would be
  // found on the prototype, and a function would be passed on as if it were a text. The check does
  // not narrow the type of `code`, hence the cast. For ENOSPC the lookup gives the text of
  // `diskFull`, which has no placeholder, so `about` makes no difference there.
  if (Object.hasOwn(words, code)) return filled(words[code as keyof typeof words], about);
  // The sentence returned below says nothing about the cause, so the console is where the message
  // and the stack can still be found. Failures with known words return earlier and are not logged
  // here. A code that turns up in the console again and again may deserve an entry in `words`.
  console.error(failure);
  // A caller that knows more about the situation passes its own sentence as `rest`. It replaces
  // the general one just for failures without words: a known code such as TOO_HEAVY has returned
  // by now and keeps its own reason.
  return rest;
}
