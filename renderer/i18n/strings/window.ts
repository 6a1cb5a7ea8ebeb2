import type { Texts } from "../texts.ts";

/** Title bar, window and banners. */
export const windowTexts = {
  tagline: ["Phát triển bởi Korvo", "Built by Korvo"],
  saved: ["Đã lưu", "Saved"],
  notSavedYet: ["Chưa lưu được, sẽ thử lại", "Not saved yet, trying again"],
  dateIsHalf: [
    "Ngày giờ mới điền một phần: hãy điền hết, hoặc xoá hết các ô.",
    "The date is filled in half: complete it, or clear all of it.",
  ],
  offline: ["Ngoại tuyến", "Offline"],
  windowControls: ["Điều khiển cửa sổ", "Window controls"],
  applicationMenu: ["Trình đơn (F10)", "Menu (F10)"],
  minimize: ["Thu nhỏ", "Minimize"],
  maximize: ["Phóng to", "Maximize"],
  close: ["Đóng", "Close"],
  emailWarnBanner: [
    "Tài khoản chưa gắn email — Drive vẫn mở được. Gắn email trong Cài đặt để khôi phục mật khẩu khi quên.",
    "This account has no email yet — Drive still works. Add one in Settings so you can recover a forgotten password.",
  ],
  modeOrgUnavailable: [
    "Tài khoản này chưa thuộc trường nào nên đã mở ở chế độ Cá nhân. Nhờ quản trị viên của trường thêm bạn vào, rồi đăng nhập lại.",
    "This account is not part of a school yet, so it opened in Personal mode. Ask your school admin to add you, then sign in again.",
  ],
  dismiss: ["Bỏ qua", "Dismiss"],
} satisfies Texts;
