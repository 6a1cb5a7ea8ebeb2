import type { Texts } from "../texts.ts";

/** Settings and updates. */
export const settings = {
  changePassword: ["Đổi mật khẩu", "Change password"],
  // The messages about a missing key name the button by its Vietnamese text.
  renewKey: ["Cấp lại khoá", "Renew key"],
  settingsHint: [
    "Cấu hình Pirro được lưu trên máy, không ghi vào mã nguồn hoặc dữ liệu chat.",
    "Pirro settings are stored on this computer, not in source code or chat data.",
  ],
  settings: ["Cài đặt", "Settings"],
  account: ["Tài khoản", "Account"],
  models: ["Model", "Models"],
  language: ["Ngôn ngữ", "Language"],
  themeTitle: ["Giao diện", "Appearance"],
  themeLight: ["Sáng", "Light"],
  themeDark: ["Tối", "Dark"],
  themeSystem: ["Theo hệ thống", "Match system"],
  avatarTitle: ["Ảnh đại diện", "Profile photo"],
  avatarChange: ["Đổi ảnh", "Change photo"],
  avatarHint: [
    "Ảnh gắn với tài khoản đang đăng nhập trên máy này.",
    "This photo belongs to the signed-in account on this device.",
  ],
  updateTitle: ["Cập nhật", "Updates"],
  updateCheck: ["Kiểm tra cập nhật", "Check for updates"],
  updateChecking: ["Đang kiểm…", "Checking…"],
  updateCurrent: ["Bạn đang dùng bản {v}.", "You're on version {v}."],
  updateNoServer: [
    "Chưa có máy chủ tự cập nhật. Cài bản mới bằng bộ cài NSIS khi trường phát hành.",
    "No update server is configured. Install a new NSIS build when your school publishes one.",
  ],
  updateNewest: ["Đang dùng bản mới nhất ({v}).", "You're on the latest build ({v})."],
  updateAvailable: [
    "Có bản {n}. App đang tải nền; thoát rồi mở lại là bản mới.",
    "Version {n} is downloading in the background. Quit, then open again for the new version.",
  ],
  updateDownloading: ["Đang tải {n}%", "Downloading {n}%"],
  updateWillInstallOnRestart: [
    "Bản {n} đã tải — thoát rồi mở lại là bản mới",
    "Version {n} is downloaded — quit, then open again for the new version",
  ],
  emailTitle: ["Email khôi phục", "Recovery email"],
  emailNone: [
    "Chưa gắn email — sẽ không lấy lại được mật khẩu",
    "No email yet — password recovery will not work",
  ],
  emailAdd: ["Gắn email", "Add email"],
  emailSending: ["Đang gửi…", "Sending…"],
  emailCode: ["Mã trong email", "Code from the email"],
  emailConfirm: ["Xác nhận", "Confirm"],
  emailDone: ["Đã gắn email cho tài khoản.", "Email linked to this account."],
  passwordCurrent: ["Mật khẩu hiện tại", "Current password"],
  passwordChanged: ["Đã đổi mật khẩu.", "Password changed."],
} satisfies Texts;
