import type { Texts } from "../texts.ts";

/** Sidebar, apps tray and app windows. */
export const apps = {
  railTep: ["Tệp đang mở", "Open files"],
  newChat: ["Cuộc trò chuyện mới", "New chat"],
  sidebarLabel: ["Không gian làm việc", "Workspace"],
  apps: ["Ứng dụng", "Apps"],
  manageApps: ["Bật tắt ứng dụng", "Show or hide apps"],
  trayHint: [
    "Chọn app hiện trên khay. Tài liệu cá nhân nằm trong Telvo; tài liệu tổ chức nằm trong KORVO Drive.",
    "Choose which apps appear in the tray. Personal files live in Telvo; organisation files live in KORVO Drive.",
  ],
  comingSoon: ["Sắp ra mắt", "Coming soon"],
  telvoMissing: [
    "Chưa cài Telvo. Tải tại www.korvo.example/telvo",
    "Telvo is not installed. Download from www.korvo.example/telvo",
  ],
  openTelvo: ["Mở Telvo", "Open Telvo"],
  telvoMissingTitle: ["Chưa cài Telvo", "Telvo is not installed"],
  download: ["Tải Telvo", "Download Telvo"],
  openInBrowser: ["Mở trong trình duyệt", "Open in browser"],
  loading: ["Đang tải…", "Loading…"],
  loadFailed: [
    "Không mở được trang trên site. Kiểm tra kết nối hoặc đăng nhập lại.",
    "Could not load the page from the site. Check the connection or sign in again.",
  ],
  retry: ["Thử lại", "Retry"],
  demoSite: [
    "Bản demo chưa gắn site thật. Cửa sổ nhúng cần đăng nhập một site Frappe.",
    "Demo mode has no real site. Embedded windows need a Frappe site login.",
  ],
  embedOffHint: [
    "Chưa mở được ngay trong Tavri: mỗi sản phẩm KORVO nay chạy trên một địa chỉ riêng. Mở bằng trình duyệt để dùng bình thường.",
    "Not embeddable yet: each KORVO product now runs on its own host. Open it in the browser to use it.",
  ],
} satisfies Texts;
