/** What every kind of file tells Pirro alike, and the words that each of them must then hold. */
export const sorts = {
  "raised and lowered signs": "10⁵ H₂O",
  "signs of symbol fonts": "A ⇒ B ✓",
  "an equation": "⟦equation: \\frac{1}{2}⟧",
  "a formula that is an object": "Cho ⟦formula⟧ đúng",
  "numbers of lists": "B. hai",
  "a table with empty cells": "An |  | 9",
  "numbers as shown": "87,5%",
  "a note": "xem đề cũ",
  "a picture": "⟦picture⟧",
  "the number of a slide": "Trang 1.",
  "letters in an older encoding": "Nguyễn",
  "letters of today in an older font": "Hoàng Thị Loan",
  "letters of two bytes each": "Điểm",
} as const;

/** For each sort that a kind can hold, a tiny file of that kind. */
export type ToldFiles = Partial<Record<keyof typeof sorts, () => Promise<Uint8Array> | Uint8Array>>;
