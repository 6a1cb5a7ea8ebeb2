/** The texts of the window's own dialogs and menus. Vietnamese, then English. */
const table = {
  open: ["Mở", "Open"],
  save: ["Lưu", "Save"],
  choose: ["Chọn", "Choose"],
  cancel: ["Huỷ", "Cancel"],
  openFile: ["Mở tệp", "Open file"],
  openFolder: ["Chọn thư mục", "Choose a folder"],
  saveFile: ["Lưu tệp", "Save file"],
  document: ["Tài liệu", "Document"],
  files: ["Tệp", "Files"],
  places: ["Vị trí", "Places"],
  up: ["Thư mục cha", "Parent folder"],
  newFolder: ["Thư mục mới", "New folder"],
  folderName: ["Tên thư mục", "Folder name"],
  create: ["Tạo", "Create"],
  name: ["Tên", "Name"],
  fileName: ["Tên tệp", "File name"],
  modified: ["Sửa lần cuối", "Modified"],
  size: ["Kích thước", "Size"],
  fileType: ["Loại tệp", "File type"],
  allFiles: ["Mọi tệp", "All files"],
  emptyFolder: ["Thư mục này trống.", "This folder is empty."],
  noMatch: ["Không có tệp thuộc loại này ở đây.", "No file of this type is here."],
  replaceTitle: ["Thay thế “{name}”?", "Replace “{name}”?"],
  replaceDetail: [
    "Đã có tệp tên này trong thư mục. Thay thế sẽ ghi đè nội dung cũ.",
    "A file of this name is already in the folder. Replacing it overwrites its content.",
  ],
  replace: ["Thay thế", "Replace"],
  noFile: ["Không có “{name}” ở đây.", "There is no “{name}” here."],
  otherType: [
    "“{name}” là tệp loại khác, không mở được từ đây.",
    "“{name}” is a file of another type, and cannot be opened from here.",
  ],
  noFolder: [
    "Không có thư mục “{name}”. Dấu / và \\ trong tên dẫn tới một thư mục khác.",
    "There is no folder “{name}”. The signs / and \\ in a name lead to another folder.",
  ],
  badName: [
    'Tên “{name}” không dùng được. Hãy bỏ các dấu / \\ : * ? " < > | và tránh những tên mà Windows giữ riêng, như CON.',
    'The name “{name}” cannot be used. Leave out the signs / \\ : * ? " < > | and names that Windows keeps for itself, like CON.',
  ],
  noNewFolder: [
    "Không tạo được thư mục “{name}” ở đây.",
    "The folder “{name}” cannot be made here.",
  ],
  noAccess: ["Không mở được “{name}”.", "“{name}” cannot be opened."],
  home: ["Thư mục cá nhân", "Home"],
  desktop: ["Màn hình nền", "Desktop"],
  documents: ["Tài liệu", "Documents"],
  downloads: ["Tải về", "Downloads"],
  computer: ["Máy tính", "Computer"],
  cut: ["Cắt", "Cut"],
  copy: ["Chép", "Copy"],
  paste: ["Dán", "Paste"],
  selectAll: ["Chọn tất cả", "Select all"],
  pasteAndMatchStyle: ["Dán theo định dạng nơi dán", "Paste and match style"],
  toggleFullScreen: ["Toàn màn hình", "Full screen"],
  closeWindow: ["Đóng cửa sổ", "Close window"],
  quit: ["Thoát", "Quit"],
  pickScreen: ["Chọn màn hình hoặc cửa sổ…", "Choose a screen or window…"],
} as const;

/**
 * Taken from the table itself, so a new entry there is at once a valid key, and removing or
 * renaming one makes the compiler point to each typed use of the old name. `as const` also keeps
 * every entry a pair of known length, which lets `text` pick index 0 or 1 without a check for
 * undefined. A new entry needs both languages in the table's order, Vietnamese first.
 */
export type TextKey = keyof typeof table;

/** A text in a language, with {name} filled in. */
export function text(language: "vi" | "en", key: TextKey, name = ""): string {
  // The name is given through a function because a plain replacement string has signs of its own:
  // with "a$&b" as a string, `$&` would turn back into "{name}", while here "a$&b" comes out
  // unchanged. Only the first "{name}" is filled in, which is enough as no text holds more than
  // one; a second would stay visible. A text without the mark ignores the name.
  return table[key][language === "vi" ? 0 : 1].replace("{name}", () => name);
}
