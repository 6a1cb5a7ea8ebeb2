import { textsOf } from "../common/index.ts";

/** What the page says outside its commands. */
export const texts = textsOf({
  untitled: ["Bảng tính mới", "New workbook"],
  opening: ["Đang mở bảng tính…", "Opening the workbook…"],
  loading: ["Đang tải dữ liệu…", "Loading the cells…"],
  notOpened: ["Không mở được bảng tính: {reason}", "The workbook cannot be opened: {reason}"],
  noWorkbook: ["Chưa có bảng tính nào được mở.", "No workbook is open."],
  firstSheet: ["Trang1", "Sheet1"],
  withoutFile: [
    "Bảng tính này không gắn với tệp nào: công thức không được tính, và chỉ lưu được thành CSV.",
    "This workbook has no file behind it: formulas are not worked out, and it is saved only as CSV.",
  ],
  lostFormats: [
    "Tệp .xls này mở được với dữ liệu và công thức; phông chữ, màu và đường viền không giữ được. Tệp gốc vẫn nguyên như cũ.",
    "This .xls file is open with its data and formulas, but without its fonts, colours and borders. The file itself is as it was.",
  ],
  noRecovery: [
    "Thay đổi vừa rồi không ghi được vào bản dự phòng. Hãy lưu ngay; nếu không lưu được, hãy hoàn tác.",
    "Your last change did not go into the recovery copy. Save now; if that fails, undo it.",
  ],
  notSavable: [
    "Hãy hoàn tác một thay đổi gần đây, vì nó không lưu được vào tệp này: {reason}",
    "Please undo a recent change, as this file cannot be saved with it: {reason}",
  ],
  unknown: [
    "{cell} giữ kết quả cũ, vì có công thức không tính được ở đây.",
    "{cell} keeps its old result, as a formula cannot be worked out here.",
  ],
  circle: [
    "{cell} giữ kết quả cũ, vì có công thức tham chiếu vòng tới chính nó.",
    "{cell} keeps its old result, as a formula leads back to itself.",
  ],
  marked: [
    "Những ô như vậy được gạch dưới bằng chấm đỏ.",
    "Such cells are underlined with red dots.",
  ],
  open: ["Mở bảng tính…", "Open a workbook…"],
  goOn: ["Vẫn làm", "Go on"],
  cellContent: ["Nội dung ô", "Cell content"],
  address: ["Địa chỉ ô", "Cell address"],
  formulaBar: ["Thanh công thức", "Formula bar"],
  sheets: ["Các trang tính", "Sheets"],
  choose: ["Chọn từ danh sách", "Choose from the list"],
  filterBy: ["Lọc theo {column}", "Filter by {column}"],
  agentReads: ["Đọc bảng tính", "Reading the workbook"],
  agentWrites: ["Ghi vào bảng tính", "Writing into the workbook"],
  agentFormats: ["Định dạng ô", "Formatting cells"],
});
