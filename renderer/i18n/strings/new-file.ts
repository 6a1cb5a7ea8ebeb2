import type { Texts } from "../texts.ts";

/** The new menu with its new-file and upload dialogs. */
export const newFile = {
  tmTaoMoi: ["Tạo mới", "Create new"],
  tmMoTuMay: ["Mở từ máy…", "Open from this computer…"],
  tmTaiTepLen: ["Tải tệp lên", "Upload files"],
  tmTaoFileMoi: ["Tạo file mới", "New file"],
  tmTenTep: ["Tên tệp", "File name"],
  tmTenTepGoiY: ["Tên tệp không dấu", "File name without diacritics"],
  tmChonDinhDang: ["Chọn định dạng", "Choose a format"],
  tmHuy: ["Huỷ", "Cancel"],
  tmTao: ["Tạo", "Create"],
  tmDangTao: ["Đang tạo…", "Creating…"],
  tmWord: ["Tệp Word", "Word file"],
  tmExcel: ["Tệp Excel", "Excel file"],
  tmPowerPoint: ["Tệp PowerPoint", "PowerPoint file"],
  tmPdf: ["Tệp PDF", "PDF file"],
  tmMarkdown: ["Tệp Markdown", "Markdown file"],
  tmKeoTep: ["Kéo tệp vào đây hoặc bấm để chọn", "Drag files here or click to browse"],
  tmDangTaiLen: ["Đang tải lên…", "Uploading…"],
  tmHoTro: [
    "Hỗ trợ: docx, xlsx, pptx, pdf, md, txt, png, jpg",
    "Supported: docx, xlsx, pptx, pdf, md, txt, png, jpg",
  ],
  tmChonTep: ["Chọn tệp", "Browse files"],
  tmTaiLenOk: ["Đã tải {n} tệp lên KORVO Drive", "Uploaded {n} files to KORVO Drive"],
  tmTaiLenLoi: ["{n} tệp tải lên thất bại", "{n} files failed to upload"],
} satisfies Texts;
