import { textsOf } from "../../common/index.ts";

/** Why a step of a deck that others edit too stays as it is. */
export const notUndone = textsOf({
  others: [
    "Không hoàn tác được bước này: người khác đã sửa trang đó sau bạn.",
    "This step cannot be undone: somebody else has changed that slide since.",
  ],
  whole: [
    "Khi đang cùng soạn, không hoàn tác được thay đổi này.",
    "While others edit too, this change cannot be undone.",
  ],
  large: [
    "Trang này quá lớn để gửi lại cho mọi người.",
    "This slide is too large to send to the others again.",
  ],
  partly: [
    "Đã hoàn tác, nhưng có phần trên trang không đưa lại được vào bài soạn chung.",
    "Undone, but something on the slide may not come back while others edit too.",
  ],
});
