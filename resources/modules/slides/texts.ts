import { textsOf } from "../common/language.ts";

/** What the editor says. The words of commands stand in their tables. */
export const texts = textsOf({
  untitled: ["Trình chiếu mới", "New presentation"],
  notRead: ["Không mở được tệp này: {reason}", "This file cannot be opened: {reason}"],
  noDeck: [
    "tệp không còn ở chỗ cũ, hoặc là tệp .ppt kiểu cũ hay có mật khẩu.",
    "it is no longer where it was, or is an old .ppt file or one with a password.",
  ],
  noSlides: [
    "Tệp này chưa có trang nào. Thêm trang bằng Trang › Trang mới.",
    "This presentation has no slides. Add one with Slide › New slide.",
  ],
  refused: [
    "thay đổi này không áp dụng được ở đây, hoặc không có gì khác trước.",
    "this change does not apply here, or makes no difference.",
  ],
  slideGone: ["trang này không còn trong bài nữa.", "this slide is no longer in the presentation."],
  textRefused: [
    "phần chữ này không sửa được ở đây; chữ vừa gõ chưa được ghi lại.",
    "this text cannot be edited here; what was typed is not kept.",
  ],
  unsupportedPicture: [
    "trang chiếu không nhận ảnh dạng .{ext}. Hãy dùng PNG hoặc JPEG.",
    "slides take no .{ext} pictures. Use PNG or JPEG.",
  ],
  damagedPicture: ["tệp ảnh bị hỏng.", "the picture's file is damaged."],
  noMedia: [
    "“{name}” không phải là ảnh, video hay âm thanh.",
    "“{name}” is no picture, video or sound.",
  ],
  noUndoInRoom: [
    "Khi đang cùng soạn, chỉ hoàn tác được chữ đang gõ.",
    "While others edit too, only the text being typed can be undone.",
  ],
  missingFonts: [
    "Máy này thiếu phông {families}. Có thể tải trong Thiết kế › Tải phông chữ.",
    "This computer lacks {families}. Get it under Design › Download a font.",
  ],
  fontNotDownloaded: [
    "không tải được phông này. Hãy kiểm tra mạng rồi thử lại.",
    "this font could not be downloaded. Check the network, then try again.",
  ],
  slides: ["Các trang", "Slides"],
  slideNumber: ["Trang {n}", "Slide {n}"],
  hidden: ["ẩn khi chiếu", "hidden in the show"],
  slide: ["Trang đang soạn", "The slide"],
  text: ["Chữ trên trang", "Text on the slide"],
  commandsHere: ["Các lệnh ở đây", "Commands here"],
  addHeading: ["Bắt đầu với trang tiêu đề", "Begin with a title slide"],
  orAsk: ["hoặc nhờ Pirro soạn bài giúp", "or ask Pirro to draft the slides"],
  diagramFixed: [
    "Chữ trong sơ đồ này không sửa được ở đây. Có thể chèn sơ đồ mới bằng Chèn › Sơ đồ.",
    "The words of this diagram cannot be edited here. Insert › Diagram makes a new one.",
  ],
  addTitle: ["Nhấp để thêm tiêu đề", "Click to add a title"],
  addText: ["Nhấp để thêm chữ", "Click to add text"],
  notes: ["Ghi chú cho người trình bày", "Speaker notes"],
  comments: ["Nhận xét", "Comments"],
  deleteComment: ["Xoá nhận xét", "Delete the comment"],
  masterView: [
    "Đang sửa trang mẫu: thay đổi ở đây hiện trên mọi trang dùng mẫu này.",
    "Editing the master: changes show on every slide that uses it.",
  ],
  closeMaster: ["Đóng trang mẫu", "Close the master"],
});
