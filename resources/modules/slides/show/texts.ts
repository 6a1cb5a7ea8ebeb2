/*
 * Gives the words of the show's controls and notices in Vietnamese and English to textsOf, and
 * exports the result, from which the stage takes the words of its end cover.
 */
import { textsOf } from "../../common/language.ts";

/**
 * Vietnamese stands first in each pair; both are strings, so the types would not notice a swap. A
 * key in brackets is only part of the words: black is bound to b in KEYS, and another letter here
 * would not change that.
 */
export const texts = textsOf({
  show: ["Đang trình chiếu", "The show"],
  end: ["Hết bài. Nhấp để thoát.", "End of the show. Click to leave."],
  next: ["Tiếp", "Next"],
  previous: ["Lùi lại", "Back"],
  nextSlide: ["Trang tiếp theo", "Next slide"],
  noNext: ["Đây là trang cuối.", "This is the last slide."],
  notes: ["Ghi chú", "Notes"],
  noNotes: ["Trang này không có ghi chú.", "This slide has no notes."],
  pen: ["Bút vẽ (P)", "Pen (P)"],
  pointer: ["Đèn chỉ (L)", "Pointer (L)"],
  erase: ["Xoá nét vẽ (E)", "Erase the ink (E)"],
  black: ["Màn hình đen (B)", "Black screen (B)"],
  speaker: ["Ghi chú và trang tiếp theo (S)", "Notes and the next slide (S)"],
  swap: ["Đổi hai màn hình", "Swap the screens"],
  stop: ["Kết thúc (Esc)", "End the show (Esc)"],
  elapsed: ["Thời gian đã chiếu", "Time so far"],
  notPlayed: ["Không phát được tệp này ở đây.", "This cannot be played here."],
  onWeb: ["Tệp này ở trên web: mở bằng trình duyệt", "This is on the web: open it in the browser"],
  keepInk: ["Giữ lại các nét đã vẽ?", "Keep the ink?"],
  keepInkLead: [
    "Nét vẽ trong lúc chiếu sẽ thành ảnh trên trang.",
    "What was drawn in the show becomes a picture on its slide.",
  ],
  keep: ["Giữ lại", "Keep"],
  discard: ["Bỏ đi", "Discard"],
});
