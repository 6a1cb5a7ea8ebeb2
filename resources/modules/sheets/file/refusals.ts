/** Why a file does not take an edit. The host says it in English, and for any kind of reader. */
import { textsOf } from "../../common/language.ts";

const texts = textsOf({
  deleted: [
    "một công thức, biểu đồ hoặc quy tắc còn dùng các ô bị xoá.",
    "a formula, chart or rule still uses the deleted cells.",
  ],
  moved: [
    "một vùng hoặc công thức nằm vắt qua các hàng được chuyển.",
    "a range or formula lies across the moved rows.",
  ],
  copied: [
    "trang tính có thành phần không nhân bản được.",
    "the sheet holds something that cannot be copied.",
  ],
  removed: [
    "trang tính này còn được dùng ở nơi khác, hoặc có thành phần không xoá được.",
    "the sheet is still used elsewhere, or holds something that cannot be deleted.",
  ],
  shared: [
    "các ô này mang công thức dùng chung với những ô khác.",
    "these cells carry a formula that other cells share.",
  ],
  edge: [
    "các ô có nội dung sẽ bị đẩy ra ngoài mép trang tính.",
    "cells with content would be pushed off the edge of the sheet.",
  ],
  fixed: [
    "trang tính có thành phần không dịch chuyển được theo hàng và cột.",
    "the sheet holds something that cannot move with its rows and columns.",
  ],
  table: [
    "bảng trùng tên hoặc chồng lên một vùng khác.",
    "a table has the name, or covers the cells, of something else.",
  ],
  name: ["tên này không hợp lệ hoặc đã được dùng.", "this name is not valid, or is taken."],
  large: ["trang tính quá lớn cho thay đổi này.", "the sheet is too large for this change."],
  password: ["phần này được khoá bằng mật khẩu.", "this is locked with a password."],
  rules: [
    "trang tính có quy tắc không ghi lại được nguyên vẹn.",
    "the sheet has rules that could not be written back as they are.",
  ],
  drawing: [
    "hình hoặc biểu đồ này không sửa được theo cách đó.",
    "this drawing or chart cannot be changed in that way.",
  ],
  pivot: [
    "bảng tổng hợp này không sửa được theo cách đó.",
    "this pivot table cannot be changed in that way.",
  ],
  theme: ["tệp này không đổi được chủ đề.", "the theme of this file cannot be changed."],
  changedOnDisk: [
    "Bảng tính đã bị thay đổi trên đĩa sau khi mở. Hãy chọn “Lưu vào…” để giữ bản của bạn.",
    "The workbook changed on disk after it was opened. Choose “Save to…” to keep yours.",
  ],
});

const signs: readonly (readonly [RegExp, keyof typeof texts])[] = [
  [/^The workbook changed on disk after|bị thay đổi trên đĩa sau khi mở/, "changedOnDisk"],
  [/references the deleted range/, "deleted"],
  [/overlaps the moved rows/, "moved"],
  [/remove a shared formula anchor/, "shared"],
  [/off the edge of the sheet/, "edge"],
  [/rows\/columns cannot shift here/, "fixed"],
  [/^Table (?:name )?"|over table "/, "table"],
  [/^The name "|not a valid defined name|^Sheet name "|with the same name/, "name"],
  [/too large to (?:load|rewrite|save)/, "large"],
  [/— duplicating it/, "copied"],
  [
    /^This graphic frame|— (?:moving|resizing) it|^(?:This c|The c|C)hart (?:has|carries|series|axis|value)/,
    "drawing",
  ],
  [/— deleting it/, "removed"],
  [/protected with a password|password- or permission/, "password"],
  [
    /\(x14\)|(?:rules?|icon \w+|color scale) .*cannot be saved|^Unsupported .*(?:rule|validation)/,
    "rules",
  ],
  [/^(?:Another p|The p|P)ivot /, "pivot"],
  [/^The (?:workbook has no theme|theme has no)/, "theme"],
];

/** In the user's language, and by the names of this page's commands; what is not known stays as it is. */
export function inPlainWords(message: string): string {
  const reason = signs.find(([sign]) => sign.test(message))?.[1];
  return reason ? texts[reason] : message;
}
