/**
 * Holds the meeting window's wording in Vietnamese and in English and picks one table when the
 * module loads. The hash of the page's address decides: exactly #lang=en gives English, and
 * anything else, or no hash, gives Vietnamese. A later change of the hash has no effect until the
 * page is loaded again.
 */
const vi = {
  title: "Họp với Parlo",
  lead: "Mở một phòng mới, hoặc vào phòng mà đồng nghiệp đã mở.",
  newRoom: "Phòng mới",
  roomName: "Tên cuộc họp",
  open: "Mở phòng",
  joinRoom: "Vào phòng",
  code: "Mã phòng",
  join: "Vào",
  copy: "Sao chép mã",
  copied: "Đã sao chép",
  people: "Người trong phòng",
  you: "Bạn",
  camera: "Camera",
  microphone: "Micrô",
  screen: "Chia sẻ màn hình",
  leave: "Rời phòng",
  closeRoom: "Đóng phòng",
  minimize: "Thu nhỏ",
  maximize: "Phóng to",
  closeWindow: "Đóng cửa sổ",
  closed: "Phòng họp đã đóng.",
  noDevice:
    "Không dùng được thiết bị này. Hãy kiểm tra thiết bị đã cắm và chưa bị ứng dụng khác giữ.",
  noServer: "Không gọi được máy chủ hội họp. Hãy kiểm tra mạng rồi thử lại.",
  onlyYou: "Hình và tiếng chỉ hiện trên máy của bạn: máy chủ này chưa truyền chúng cho người khác.",
};

/**
 * Typed after the Vietnamese table, so the compiler refuses a key that stands in only one of the
 * two.
 */
const en: typeof vi = {
  title: "Meet with Parlo",
  lead: "Open a new room, or join one that a colleague has opened.",
  newRoom: "New room",
  roomName: "Name of the meeting",
  open: "Open the room",
  joinRoom: "Join a room",
  code: "Room code",
  join: "Join",
  copy: "Copy the code",
  copied: "Copied",
  people: "People in the room",
  you: "You",
  camera: "Camera",
  microphone: "Microphone",
  screen: "Share the screen",
  leave: "Leave",
  closeRoom: "Close the room",
  minimize: "Minimise",
  maximize: "Maximise",
  closeWindow: "Close the window",
  closed: "The room was closed.",
  noDevice:
    "This device cannot be used. Check that it is plugged in and that no other program holds it.",
  noServer: "The meeting service cannot be reached. Check the network and try again.",
  onlyYou: "Picture and sound stay on your computer: this server does not pass them on yet.",
};

/** The address says which language the main window speaks. */
export const language = location.hash === "#lang=en" ? "en" : "vi";
/**
 * The keys vi and en must match the values of language, which the page also sets as its lang
 * attribute.
 */
export const texts = { vi, en }[language];
