/*
 * Holds the wording for editing together, each entry as a pair with Vietnamese first and English
 * second.
 */
import { textsOf } from "../language.ts";

/**
 * `unreachable` and `tooLarge` are spelled exactly as the two messages that `RoomFailure` may
 * have, so a rename has to be made in both places. They start in lower case because they read on
 * after the colon of `ended`, in place of `{reason}`. Both languages of a pair need the same
 * placeholders, as `{name}` in `invited`.
 */
export const texts = textsOf({
  together: ["Cùng soạn", "Edit together"],
  invite: ["Mời người cùng soạn", "Invite somebody"],
  guest: ["Tên đăng nhập hoặc email", "User name or e-mail"],
  guestHint: [
    "Người được mời sẽ sửa được tệp này trên Drive.",
    "Whoever is invited may change this file on Drive.",
  ],
  invited: ["Đã mời {name} cùng soạn.", "{name} is invited."],
  join: ["Vào phòng soạn chung", "Join the others"],
  leave: ["Rời phòng soạn chung", "Leave the others"],
  joining: ["Đang vào phòng…", "Joining…"],
  alone: ["Chỉ có bạn", "Only you"],
  unreached: [
    "Người khác chưa vào được phòng này. Khi có mạng, hãy rời phòng rồi vào lại.",
    "Others cannot reach this room. With a connection, leave it and join again.",
  ],
  away: ["Mất kết nối, đang nối lại…", "Connection lost, trying again…"],
  ended: ["Không cùng soạn được: {reason}", "Editing together has ended: {reason}"],
  unreachable: [
    "không nối được tới phòng. Hãy kiểm tra mạng rồi thử lại.",
    "the room cannot be reached. Check the network and try again.",
  ],
  tooLarge: [
    "nội dung này quá lớn để gửi cho mọi người. Hãy lưu tệp, rồi nhờ mọi người mở lại.",
    "this is too large to send to the others. Save the file, and ask them to open it again.",
  ],
});
