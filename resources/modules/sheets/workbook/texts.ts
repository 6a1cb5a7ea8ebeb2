/*
 * Holds the reasons for which a change to the workbook is refused, as pairs of a Vietnamese and an
 * English sentence under a key, and makes an error out of one of them. A caller names the key and
 * passes the values for the places in braces, then throws the error that comes back, as
 * `listFromInput` does with `throw refusal("commaInEntry", torn)`. The values come without names,
 * so their order in the call has to fit the sentence. Tests look for pieces of the Vietnamese
 * sentences, such as "viết chưa đúng" or "Hãy lưu", so new wording can fail them.
 */
import { worded } from "../../common/index.ts";
import { filled, textsOf } from "../../common/language.ts";

/**
 * Both sentences of a pair need the same places in braces, in the same order, because one call
 * serves whichever of them is shown: `notTaken` passes the cell and then the rule's own message,
 * for {cell} and {why}. Where the user can do something about it, the way out follows the reason
 * as a second sentence, so a new reason should bring its remedy along. The two languages need not
 * say equally much: `badArguments` tells of the semicolon in Vietnamese alone. In `invalid`, {why}
 * stands at the end so that it can be empty.
 */
const reasons = textsOf({
  tooLarge: ["vùng này quá lớn. Hãy chọn ít ô hơn.", "this area is too large. Select fewer cells."],
  sheetTooLarge: ["trang tính này quá rộng cho thao tác đó.", "this sheet is too vast for that."],
  badFormula: ["công thức {formula} viết chưa đúng.", "the formula {formula} is not well formed."],
  badArguments: [
    "hàm {name} cần số đối số là {count}. Hãy ngăn các đối số bằng dấu chấm phẩy (;).",
    "{name} takes {count} arguments.",
  ],
  noFunction: ["không có hàm nào tên là {name}.", "there is no function {name}."],
  ambiguousComma: [
    "trong {formula}, dấu phẩy có thể là dấu thập phân hoặc dấu ngăn đối số. Hãy ngăn các đối số bằng dấu chấm phẩy (;), hoặc đặt số thập phân trong ngoặc: (2,5).",
    "in {formula} a comma may part decimals or arguments. Part arguments with a semicolon, or put the decimal number in brackets: (2,5).",
  ],
  tooLong: ["nội dung quá dài cho một ô.", "that is too long for a cell."],
  badRange: ["không có vùng nào là “{text}”.", "there is no range “{text}”."],
  otherSheet: ["“{text}” nằm ở trang tính khác.", "“{text}” lies in another sheet."],
  protected: [
    "trang tính đang được bảo vệ. Hãy bỏ bảo vệ trong mục Trang tính.",
    "the sheet is protected. Lift that in the Sheet menu.",
  ],
  locked: ["cấu trúc bảng tính đang bị khoá.", "the workbook's structure is locked."],
  password: [
    "phần này được khoá bằng mật khẩu, không mở được ở đây.",
    "this is locked with a password, and cannot be opened here.",
  ],
  inPivot: ["ô này thuộc một bảng tổng hợp.", "this cell belongs to a pivot table."],
  foreignPivot: [
    "bảng tổng hợp này được lưu theo cách không đọc được ở đây.",
    "this pivot table is stored in a way that cannot be read here.",
  ],
  inArray: [
    "vùng {range} do một công thức mảng điền, không sửa riêng từng phần được.",
    "an array formula fills {range}, and no part of that can be changed alone.",
  ],
  inTable: ["thao tác này làm hỏng bảng {name}.", "that would break the table {name}."],
  losesHeadings: [
    "bảng {name} sẽ mất tiêu đề. Hãy sao chép thay vì cắt.",
    "the table {name} would lose its headings. Copy instead of cutting.",
  ],
  notFiltered: [
    "bảng {name} không lọc được ở đây, chỉ sắp xếp được.",
    "the table {name} cannot be filtered here, only sorted.",
  ],
  occupied: ["vùng {range} đã có nội dung khác.", "the area {range} holds something else."],
  cellsInUse: [
    "{user} đang dùng các ô này. Hãy sửa hoặc xoá chỗ đó trước.",
    "{user} uses these cells. Change or delete that first.",
  ],
  cutChanged: [
    "các ô đã cắt không còn như lúc cắt. Hãy cắt lại.",
    "the cells are no longer as they were when you cut them. Cut them again.",
  ],
  overwritesUsed: [
    "{user} đang dùng một ô sẽ bị ghi đè. Hãy sao chép sang đó, rồi xoá nội dung ở chỗ cũ.",
    "{user} uses a cell that this would replace. Copy instead, then clear what you copied.",
  ],
  mergeLoses: [
    "gộp các ô này sẽ làm mất nội dung. Hãy chỉ để lại một ô có nội dung.",
    "merging these cells would lose content. Leave only one of them filled.",
  ],
  overlaps: [
    "vùng này chồng lên ô gộp, bộ lọc hoặc một bảng khác.",
    "this area overlaps merged cells, a filter or another table.",
  ],
  inGroup: [
    "hình này thuộc một nhóm, không sửa riêng được.",
    "this drawing belongs to a group, and cannot be changed alone.",
  ],
  noCellSelected: [
    "một hình đang được chọn. Hãy bấm vào ô cần dán rồi dán lại.",
    "a drawing is selected. Click on the cell that you mean, and paste again.",
  ],
  loading: [
    "bảng tính còn đang được đọc. Hãy thử lại sau giây lát.",
    "the workbook is still being read. Try again in a moment.",
  ],
  tooLargeToPrint: [
    "trang tính quá dài cho một tệp PDF. Hãy đặt vùng in nhỏ hơn.",
    "the sheet is too long for one PDF file. Set a smaller print area.",
  ],
  badFormat: ["“{code}” không phải là mã định dạng số.", "“{code}” is no number format."],
  nameInUse: ["{user} đang dùng tên này.", "{user} uses this name."],
  sortsMerged: [
    "vùng này có ô gộp. Hãy chọn vùng khác.",
    "this range has merged cells. Choose another.",
  ],
  sortsLookups: [
    "công thức ở ô {cell} tìm dữ liệu theo cột {column}, mà cột đó không được sắp xếp cùng. Hãy sao chép cột đó, dán giá trị vào đúng chỗ cũ, rồi sắp xếp cả cột đó.",
    "the formula in {cell} looks something up by column {column}, which is not sorted along. Copy that column, paste its values in place, and sort it too.",
  ],
  holdsArray: ["vùng này có công thức mảng.", "this range holds an array formula."],
  sortsOutside: [
    "cột {column} nằm ngoài vùng này.",
    "the column {column} lies outside this range.",
  ],
  hidden: [
    "ô {cell} đang bị ẩn. Hãy hiện lại hàng và cột của ô đó trước.",
    "{cell} is hidden. Unhide its row and its column first.",
  ],
  hiddenRows: [
    "trong vùng này có hàng hoặc cột đang bị ẩn. Hãy hiện lại hoặc bỏ bộ lọc trước.",
    "there are hidden rows or columns in this area. Unhide them, or remove the filter first.",
  ],
  covered: [
    "ô {cell} nằm khuất trong vùng gộp {range}. Hãy bỏ gộp vùng đó trước.",
    "{cell} lies unseen in the merged cells {range}. Part those first.",
  ],
  leavesSheet: [
    "công thức {formula} sẽ trỏ ra ngoài trang tính.",
    "the formula {formula} would point beyond the sheet.",
  ],
  tornDrawing: [
    "có hình hoặc biểu đồ nằm vắt qua các hàng này. Hãy dời nó đi và lưu trước.",
    "a drawing lies across these rows. Move it away and save first.",
  ],
  noFile: ["bảng tính này không gắn với tệp nào.", "this workbook has no file behind it."],
  torn: ["thao tác này cắt ngang một vùng liền khối.", "that would tear a range apart."],
  saveFirst: [
    "thay đổi này không lưu chung được với các thay đổi trước. Hãy lưu rồi làm lại.",
    "this cannot be saved together with your earlier changes. Save, then do it again.",
  ],
  beyondFile: [
    "có nội dung quá dài hoặc quá nhiều mục để lưu vào tệp.",
    "something is too long, or has too many entries, to be saved.",
  ],
  badSheetName: [
    "tên cần từ 1 đến 31 ký tự, không chứa \\ / ? * [ ] :, không có dấu ' ở đầu hay cuối và không trùng tên khác.",
    "a name has 1 to 31 characters, none of \\ / ? * [ ] :, no ' at either end, and is not taken.",
  ],
  badName: [
    "tên phải bắt đầu bằng chữ, không có dấu cách, không giống địa chỉ ô và chưa được dùng.",
    "a name begins with a letter, has no spaces, is no cell address and is not taken.",
  ],
  lastSheet: ["phải còn ít nhất một trang tính hiện.", "one sheet has to stay in sight."],
  notCopied: [
    "trang tính này có {parts}. Hãy thêm trang tính mới, rồi chọn tất cả, sao chép và dán sang đó.",
    "this sheet has {parts}. Add a new sheet, then select all, copy, and paste there.",
  ],
  foreignRules: [
    "trang tính có quy tắc không ghi lại được nguyên vẹn ở đây.",
    "the sheet has rules that could not be written back as they are.",
  ],
  invalid: [
    "giá trị này không hợp lệ cho ô {cell}. {why}",
    "{cell} does not take this value. {why}",
  ],
  noNumber: ["“{text}” không phải là số.", "“{text}” is not a number."],
  noDate: ["“{text}” không phải là ngày.", "“{text}” is not a date."],
  noCount: [
    "“{text}” không phải là số nguyên từ 1 đến {most}.",
    "“{text}” is not a whole number from 1 to {most}.",
  ],
  commaInEntry: [
    "danh sách này không ghi được dấu phẩy như trong “{text}”. Hãy gõ các lựa chọn vào các ô, rồi điền vùng đó ở đây, như =A2:A9.",
    "this list cannot hold a comma as in “{text}”. Type the entries into cells, and put that range here, like =A2:A9.",
  ],
  badAxis: [
    "giá trị nhỏ nhất của trục cần nhỏ hơn giá trị lớn nhất.",
    "the lowest value of the axis has to be below the highest.",
  ],
  noData: [
    "hãy chọn vùng dữ liệu, với hàng đầu là tiêu đề.",
    "select the data, with its headings in the first row.",
  ],
  hasSubtotals: [
    "hàng {row} là tổng của một nhóm, nên số liệu trong danh sách này sẽ bị tính hai lần. Hãy xoá các hàng tổng giữa danh sách trước.",
    "row {row} sums up a group, so the numbers of this list would count twice. Delete the totals between its rows first.",
  ],
  workedWith: [
    "công thức của mọi hàng bên dưới đều dùng hàng {row} (như hệ số, đơn giá, đáp án), nên hàng này không thể làm tiêu đề của bảng. Hãy chuyển hàng này lên trên các tiêu đề trước.",
    "the formulas of all rows below work with row {row} (as with weights, prices or answers), so it cannot be the headings of a table. Move it above the headings first.",
  ],
});

/** Why an edit is not made, in words that go on from "That did not work:". */
export function refusal(reason: keyof typeof reasons, ...values: (string | number)[]): Error {
  // The error is returned and not thrown, so a call without `throw` before it refuses nothing.
  // Trimming matters where the last value is empty: `notTaken` passes "" for a rule with neither a
  // message nor a title, and "B2 does not take this value. " then loses the space at its end. A
  // misspelt key fails the type check, but the values are just strings or numbers in whatever
  // count, so a call with one too few, or with two of them swapped, still compiles.
  return worded(filled(reasons[reason], ...values).trim());
}
