/*
 * Pairs each wording of the Markdown page, Vietnamese first and English second, and hands the
 * pairs to textsOf; the page's other code reads the result by key. Some wordings carry slots in
 * braces, which the caller fills with values such as a reason, a count or a path.
 */
import { textsOf } from "../common/language.ts";

/**
 * A new entry needs both languages, in this order. Where a wording has two slots, both languages
 * must name them in the same order: the workspace hands over the values for picturesLeftOut
 * without names, the count first and then the path.
 */
export const texts = textsOf({
  untitled: ["Ghi chú mới", "New note"],
  editor: ["Nội dung Markdown", "Markdown text"],
  placeholder: [
    "Viết ở đây. Dán ảnh vào là có ngay trong bài.",
    "Write here. Paste a picture and it is part of the text.",
  ],
  preview: ["Bản xem", "Preview"],
  edit: ["Soạn", "Write"],
  read: ["Xem", "Read"],
  view: ["Cách xem", "View"],
  addPicture: ["Chèn ảnh", "Add a picture"],
  exportWord: ["Tệp Word…", "Word file…"],
  exportPdf: ["Tệp PDF…", "PDF file…"],
  openInDocs: ["Mở dưới dạng văn bản Word", "Open as a Word document"],
  savedForPicture: [
    "Đã lưu tài liệu để giữ ảnh bên cạnh.",
    "The document was saved, to keep the picture beside it.",
  ],
  picturesStayHere: [
    "Ảnh chỉ nằm trên máy này: Drive nhận phần chữ, máy khác sẽ không thấy ảnh. Muốn gửi kèm ảnh, hãy xuất tệp Word hoặc PDF.",
    "Pictures stay on this computer: Drive gets the text, and other computers will not show them. To pass them on, export a Word or PDF file.",
  ],
  picturesLeftOut: [
    "Đã xuất, nhưng thiếu {count} ảnh không đọc được: {path}",
    "Exported, but without {count} of its pictures, which could not be read: {path}",
  ],
  pictureFailed: ["Không thêm được ảnh: {reason}", "The picture was not added: {reason}"],
  noPicture: ["Không thấy ảnh trên máy này", "Picture not found on this computer"],
  showPicture: ["Xem ảnh", "Show the picture"],
  fetchingPicture: ["Đang tải ảnh từ web…", "Getting the picture from the web…"],
  pictureNotFetched: [
    "Không tải được ảnh này từ web.",
    "This picture could not be got from the web.",
  ],
  previewFailed: ["Không dựng được bản xem.", "The preview could not be made."],
  notRead: ["Không đọc được tệp này: {reason}", "This file cannot be read: {reason}"],
  agentReads: ["Đọc ghi chú", "Reading the note"],
  agentEdits: ["Sửa ghi chú", "Editing the note"],
  agentWrites: ["Viết vào ghi chú", "Writing in the note"],
  footnotes: ["Chú thích", "Footnotes"],
});
