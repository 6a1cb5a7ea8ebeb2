import { textsOf } from "../language.ts";

export const texts = textsOf({
  thinking: ["Đang xem tài liệu…", "Looking at the document…"],
  notReady: [
    "Tài liệu chưa mở xong nên chưa nhận được yêu cầu. Thử lại sau giây lát.",
    "The document is still opening. Try again in a moment.",
  ],
  busy: [
    "Tài liệu này đang xử lý một yêu cầu khác. Hãy chờ xong rồi gửi lại.",
    "This document is busy with another request. Send yours again when that is done.",
  ],
  timeout: [
    "Mô hình im lặng quá lâu. Hãy thử lại.",
    "The model has been silent for too long. Try again.",
  ],
  network: [
    "Không nối được tới mô hình. Hãy kiểm tra mạng rồi thử lại.",
    "The model cannot be reached. Check the network and try again.",
  ],
  credits: ["Đã hết hạn mức dùng mô hình: {reason}", "The model's credits are used up: {reason}"],
  modelFailed: ["Mô hình không trả lời được: {reason}", "The model could not answer: {reason}"],
  tooManyRounds: [
    "Việc này cần quá nhiều bước nên mình dừng ở đây. Hãy chia nhỏ yêu cầu.",
    "This takes too many steps, so I have stopped here. Ask for less at a time.",
  ],
  cutShort: [
    "(Câu trả lời dừng ở giới hạn độ dài của mô hình.)",
    "(The answer stopped at the model's limit of length.)",
  ],
  noAnswer: ["Mô hình không trả lời gì. Hãy thử lại.", "The model said nothing. Try again."],
  toolDone: ["xong", "done"],
  toolFailed: ["Lỗi: {reason}", "Failed: {reason}"],
  readAttachment: ["Đọc tệp đính kèm", "Reading an attachment"],
  webSearch: ["Tra cứu trên web", "Searching the web"],
  imageSearch: ["Tìm ảnh", "Looking for pictures"],

  settings: ["Mô hình AI", "AI model"],
  settingsLead: [
    "Mô hình này trả lời các câu bạn hỏi bên cạnh một tài liệu, và nhận nội dung của tài liệu đó.",
    "This model answers what you ask beside a document, and receives that document's content.",
  ],
  provider: ["Nhà cung cấp", "Provider"],
  model: ["Tên mô hình", "Model"],
  key: ["Khoá API", "API key"],
  keyHint: [
    "Được giữ trong kho bảo mật của máy. Máy không có kho này thì chỉ giữ đến khi thoát Tavri.",
    "Kept in this computer's secure storage. Without one, only until Tavri ends.",
  ],
  keyLetters: [
    "Khoá chỉ có chữ không dấu, số và ký hiệu. Hãy chép lại cả khoá.",
    "A key has only plain letters, digits and signs. Copy the whole key again.",
  ],
  address: ["Địa chỉ API", "API address"],
  addressHint: [
    "Để trống để dùng địa chỉ của nhà cung cấp.",
    "Leave empty for the provider's own.",
  ],
  byAccount: ["Dùng tài khoản của bạn, không cần khoá.", "Uses your account; no key is needed."],
  needsAccount: ["Cần đăng nhập tài khoản trên máy này.", "This computer has to be signed in."],
  signIn: ["Đăng nhập Dunmo", "Sign in to Dunmo"],
  cloudTools: ["Cho phép tìm trên web và tìm ảnh", "Allow searching the web and for pictures"],
});
