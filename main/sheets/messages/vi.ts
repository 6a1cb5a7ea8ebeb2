import type { en } from "./en.ts";

export const vi: typeof en = {
  filterSpreadsheets: "Bảng tính",
  filterXlsx: "Bảng tính Excel",
  filterXlsm: "Bảng tính Excel có macro",
  errNotLoggedIn: 'Chưa đăng nhập Dunmo: bấm "Đăng nhập Dunmo" bên dưới, đăng nhập rồi thử lại',
  errNoApiKey: "Chưa cấu hình khoá API cho {provider}",
  errNoModel: "Chưa cấu hình tên mô hình",
  errImgAbsPath: "Đường dẫn ảnh phải là đường dẫn tuyệt đối.",
  errImgNotFound: "Không tìm thấy tệp ảnh: {path}",
  errImgTooLarge20: "Ảnh vượt quá 20MB nên không chèn được.",
  errImgBadType: "Tệp này không phải ảnh PNG/JPEG/GIF.",
  errDiskChanged: "Bảng tính đã bị thay đổi trên đĩa sau khi mở — dùng Lưu thành thay vậy.",
  autosaveFoundBody:
    "Phiên làm việc trước còn thay đổi chưa lưu. Khôi phục bản tự lưu chứ? Lưu lại sau khi khôi phục sẽ ghi đè lên tệp gốc.",
  menuFile: "Tệp",
  menuOpenWorkbook: "Mở bảng tính…",
  menuSaveAs: "Lưu thành…",
  menuExportPdf: "Xuất PDF…",
  menuClose: "Đóng",
  menuQuit: "Thoát",
  menuEdit: "Sửa",
  menuUndo: "Hoàn tác",
  menuRedo: "Làm lại",
  closeUnsavedMsg: "{count} thay đổi chưa lưu",
  closeUnsavedDetail: "Đóng mà không lưu thì các thay đổi của bạn sẽ mất.",
  csvSaveAsNotice:
    "Tệp CSV không giữ được định dạng — lưu thành .xlsx thì giữ được mọi thay đổi của bạn.",
  menuExportCsv: "Xuất CSV…",
  filterCsv: "CSV (ngăn cách bằng dấu phẩy)",
  csvFormulaLossMsg: "Trang tính này có công thức mà CSV không giữ được.",
  csvFormulaLossDetail:
    "CSV chỉ giữ giá trị thuần — công thức bị thay bằng kết quả hiện tại, và định dạng thì mất.",
  csvKeepXlsxBtn: "Lưu thành .xlsx",
  csvContinueBtn: "Vẫn lưu CSV",
  csvActiveSheetOnlyNotice:
    'Tệp CSV chỉ chứa được một trang tính — chỉ trang đang mở "{name}" được xuất ra.',
  csvKeepFormatMsg: "Vẫn lưu ở định dạng CSV chứ?",
  csvKeepFormatDetail:
    "CSV chỉ giữ giá trị thuần của đúng một trang tính — công thức, định dạng và các trang tính khác đều không được ghi vào tệp .csv.",
};
