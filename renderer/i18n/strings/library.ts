import type { Texts } from "../texts.ts";

/** The library. */
export const library = {
  personalSub: ["Dữ liệu cá nhân — chỉ bạn nhìn thấy", "Personal data — only you can see this"],
  orgSub: [
    "Tài liệu chuyên môn được cấp quyền",
    "Professional documents you are allowed to access",
  ],
  library: ["Thư viện", "Library"],
  personal: ["Tài liệu của tôi", "My documents"],
  org: ["Tài liệu tổ chức", "Organisation documents"],
  backToChat: ["Trở về trò chuyện", "Back to chat"],
  newDoc: ["Tạo tài liệu", "New document"],
  filterAll: ["Tất cả", "All"],
  name: ["Tên tài liệu", "Name"],
  openInTelvo: ["Mở trong Telvo", "Open in Telvo"],
  libRootFolder: ["Thư mục gốc", "Root folder"],
  libToday: ["Hôm nay", "Today"],
  libYesterday: ["Hôm qua", "Yesterday"],
  libLoading: ["Đang đọc thư mục tài liệu…", "Reading your documents folder…"],
  libEmpty: [
    "Chưa có tài liệu nào trong thư mục lưu. Tạo một tệp mới, hoặc mở tệp có sẵn — nó sẽ xuất hiện ở đây.",
    "No documents in your save folder yet. Create one, or open an existing file — it will show up here.",
  ],
  libNoMatch: ["Không có tệp nào thuộc loại này.", "No files of this type."],
  libOrgNoServer: [
    "Kho tài liệu của trường cần máy chủ KORVO, hiện chưa nối được. Kho cá nhân vẫn dùng bình thường.",
    "The school library needs the KORVO server, which is not reachable. Your personal library still works.",
  ],
} satisfies Texts;
