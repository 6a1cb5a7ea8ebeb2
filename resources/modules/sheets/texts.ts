import { textsOf } from "../common/index.ts";

/** What the page says outside its commands. */
export const texts = textsOf({
  untitled: ["Bảng tính mới", "New workbook"],
  opening: ["Đang mở bảng tính…", "Opening the workbook…"],
  notOpened: ["Không mở được bảng tính: {reason}", "The workbook cannot be opened: {reason}"],
  noWorkbook: ["Chưa có bảng tính nào được mở.", "No workbook is open."],
  open: ["Mở bảng tính…", "Open a workbook…"],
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
