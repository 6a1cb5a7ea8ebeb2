import { tavri } from "./tavri.ts";

const vi = {
  untitled: "Ghi chú mới",
  editor: "Nội dung Markdown",
  placeholder: "Viết ở đây. Dán ảnh vào là có ngay trong bài.",
  preview: "Bản xem",
  edit: "Soạn",
  read: "Xem",
  view: "Cách xem",
  save: "Lưu",
  saving: "Đang lưu…",
  saved: "Đã lưu",
  unsaved: "Chưa lưu",
  moreSaving: "Cách lưu khác",
  saveTo: "Lưu vào…",
  addPicture: "Chèn ảnh",
  export: "Xuất",
  exportWord: "Tệp Word…",
  exportPdf: "Tệp PDF…",
  openInDocs: "Mở dưới dạng văn bản Word",
  exporting: "Đang xuất…",
  exported: "Đã xuất: {path}",
  savedForPicture: "Đã lưu tài liệu để giữ ảnh bên cạnh.",
  notSaved: "Chưa lưu được: {reason}",
  notExported: "Chưa xuất được: {reason}",
  pictureFailed: "Không thêm được ảnh: {reason}",
  noPicture: "Không thấy ảnh trên máy này",
  previewFailed: "Không dựng được bản xem.",
  notText:
    "Tệp này không phải văn bản UTF-8. Tavri không mở nó, để lần lưu sau không làm hỏng nội dung.",
  notRead: "Không đọc được tệp này: {reason}",
  diskFull: "ổ đĩa đã đầy. Hãy dọn bớt tệp, hoặc lưu vào nơi khác.",
  noRights: "bạn không có quyền ghi ở đây. Hãy lưu vào nơi khác.",
  close: "Đóng",
  cancel: "Huỷ",
  fileName: "Tên tệp",
  badName: 'Tên không được trống hoặc chứa / \\ : * ? " < > | và ..',
  place: "Nơi lưu",
  documents: "Tài liệu",
  desktop: "Màn hình nền",
  downloads: "Tải xuống",
  drive: "Drive của tôi",
  driveOffline: "Chưa nối được",
  driveTop: "Kho của tôi",
  noFolders: "Không có thư mục con.",
  loading: "Đang tải…",
  elsewhere: "Nơi khác trên máy…",
  footnotes: "Chú thích",
};

const en: typeof vi = {
  untitled: "New note",
  editor: "Markdown text",
  placeholder: "Write here. Paste a picture and it is part of the text.",
  preview: "Preview",
  edit: "Write",
  read: "Read",
  view: "View",
  save: "Save",
  saving: "Saving…",
  saved: "Saved",
  unsaved: "Not saved",
  moreSaving: "More ways to save",
  saveTo: "Save to…",
  addPicture: "Add a picture",
  export: "Export",
  exportWord: "Word file…",
  exportPdf: "PDF file…",
  openInDocs: "Open as a Word document",
  exporting: "Exporting…",
  exported: "Exported: {path}",
  savedForPicture: "The document was saved, to keep the picture beside it.",
  notSaved: "Not saved: {reason}",
  notExported: "Not exported: {reason}",
  pictureFailed: "The picture was not added: {reason}",
  noPicture: "Picture not found on this computer",
  previewFailed: "The preview could not be made.",
  notText:
    "This file is not UTF-8 text. Tavri does not open it, so that the next save cannot damage it.",
  notRead: "This file cannot be read: {reason}",
  diskFull: "the disk is full. Remove some files, or save to another place.",
  noRights: "you may not write here. Save to another place.",
  close: "Close",
  cancel: "Cancel",
  fileName: "File name",
  badName: 'The name must not be empty or contain / \\ : * ? " < > | and ..',
  place: "Place",
  documents: "Documents",
  desktop: "Desktop",
  downloads: "Downloads",
  drive: "My Drive",
  driveOffline: "Not connected",
  driveTop: "My storage",
  noFolders: "No folders in here.",
  loading: "Loading…",
  elsewhere: "Elsewhere on this computer…",
  footnotes: "Footnotes",
};

export const language = (await tavri.language()) === "en" ? "en" : "vi";
export const texts = { vi, en }[language];

/** A text with the place in braces filled. */
export function filled(text: string, value: string): string {
  return text.replace(/\{\w+\}/, () => value);
}

const reasons: Readonly<Record<string, string>> = {
  ENOSPC: texts.diskFull,
  EDQUOT: texts.diskFull,
  EACCES: texts.noRights,
  EPERM: texts.noRights,
  EROFS: texts.noRights,
};

/** A text about a failure with its reason: the frequent ones of the system in the user's words. */
export function failed(text: string, reason: string): string {
  const plain = reason.replace(
    /(E[A-Z]+): [^,]*, \w+(?: '[^']*')?(?: -> '[^']*')?/,
    (whole, code: string) => reasons[code] ?? whole,
  );
  return filled(text, plain);
}
