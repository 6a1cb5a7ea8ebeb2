/*
 * Checks how texts in fonts from before Unicode are told from texts that only carry the name of
 * such a font, and how the former are turned into today's letters. Single words and lines come
 * first, then the judgement of a whole document through oldFontsOf and fontOfLetters. At the end a
 * long list of usual words is written in the old codes and read back, so that a change to the
 * rules shows up in the words it breaks.
 */
import { expect, test } from "vitest";
import {
  fontOfLetters,
  isWrittenToday,
  oldFontsOf,
  shownLetters,
  shownText,
  vietnameseText,
} from "./vietnamese-fonts.ts";

// The mixed lines depend on where a phrase ends. In "Hä vµ tªn: Lê Văn Bình  líp: 9" the colon and
// the double space set the name apart, and its "ă" then keeps the whole name as it is, while "líp"
// is still converted.
test.each([
  [".VnTime", "C¸c em häc sinh líp 6A, kiÓm tra häc k×", "Các em học sinh lớp 6A, kiểm tra học kì"],
  [".VnTimeH", "§Ò thi", "ĐỀ THI"],
  [
    "VNI-Times",
    "Caùc em hoïc sinh lôùp 6A, nöôùc, nghóa, ÑEÀ THI",
    "Các em học sinh lớp 6A, nước, nghĩa, ĐỀ THI",
  ],
  ["Times New Roman", "häc", "häc"],
  [".VnTime", "häc trả lời", "học trả lời"],
  [".VnTime", "Hä vµ tªn: Lê Văn Bình  líp: 9", "Họ và tên: Lê Văn Bình  lớp: 9"],
  [".VnTime", "Lê Quốc Cường", "Lê Quốc Cường"],
  ["VNI-Times", "Hoï teân: Hoàng Thị Loan", "Họ tên: Hoàng Thị Loan"],
])("%s shows %s as %s", (family, written, shown) => {
  expect(vietnameseText(written, family)).toBe(shown);
});

// A word with a letter that the old fonts lack counts 2, another Vietnamese word 1, and one that
// is neither takes away 2. In the first case "đã", "trả" and "lời" outweigh "NguyÔn"; in the
// second "mới" alone cannot make up for "C©u" and "häc". "Page 2 × 3" gives 0, which is not enough
// for today's letters.
test.each([
  [["Câu 1: đã trả lời", "NguyÔn"], true],
  [["C©u 1", "häc kú", "mới"], false],
  [["Bài 1"], true],
  [["Hoàng Thị Loan".normalize("NFD")], true],
  [["Page 2 × 3"], false],
  // Most of its words can be read in either way.
  [["Hoaøng Thò Loan", "Toáng Vaên Trí", "Sôn"], false],
])("%j are letters of today: %s", (texts, isToday) => {
  expect(isWrittenToday(texts)).toBe(isToday);
});

test.each([
  [".VnTime", "NguyÔn ThÞ H»ng häc líp 9", "Nguyễn Thị Hằng học lớp 9"],
  ["VNI-Times", "Nguyeãn Thò Haèng hoïc lôùp 9", "Nguyễn Thị Hằng học lớp 9"],
])("a word of %s stands where it is shown", (family, written, shown) => {
  // Equal length lets a place in the written text be used in the shown one. In VNI-Times "eã"
  // becomes "ê" and a separate accent, still two characters, so the text has to be normalized
  // before it is compared.
  const letters = shownLetters(written, family);
  expect(letters.normalize()).toBe(shown);
  expect(letters).toHaveLength(written.length);
});

test.each([
  [".VnTime", "NguyÔn ThÞ H»ng", "Nguyễn Thị Hằng"],
  [".VnTime", "Toán 2 × 3", "Toán 2 × 3"],
  [".VnTime", "Trần Văn Ân", "Trần Văn Ân"],
  ["Arial", "Häagen", "Häagen"],
])("a cell in %s with %s reads %s", (family, written, shown) => {
  // The cell is the whole document here. "Toán" gives 1 for today's letters, so the font is
  // replaced and × stays; read by .VnTime it would show as "ì".
  const fonts = oldFontsOf([[family, written]]);
  expect(shownText(written, fontOfLetters(family, fonts))).toBe(shown);
});

test.each([
  ["Hä vµ tªn", "Họ và tên"],
  ["Danh s¸ch häc sinh líp 9A", "Danh sách học sinh lớp 9A"],
  ["Lê Thanh Tùng", "Lê Thanh Tùng"],
  ["m×n", "m×n"],
  ["Müller, José", "Müller, José"],
])("in a new list that keeps the name of an old font, %s reads %s", (written, shown) => {
  // The list is judged as written today, so .VnTime is one only by name. Passing the text as third
  // argument lets a line that makes sense only in the old codes keep the old font. "m×n" is no
  // such line because of its sign, nor is "Müller", which is no Vietnamese word in either reading.
  const fonts = oldFontsOf([[".VnTime", "Nguyễn Thị Hường, Trần Văn Đức, Đỗ Thị Ngọc Ánh"]]);
  expect(vietnameseText(written, fontOfLetters(".VnTime", fonts, written))).toBe(shown);
});

test("a name in today's letters stays one among older ones", () => {
  expect(shownText("Hoàng Thị Loan", "VNI-Times")).toBe("Hoàng Thị Loan");
});

/** Usual names and words, with most of the syllables that mislead. */
const usual = `
  Nguyễn Trần Lê Phạm Hoàng Huỳnh Phan Vũ Võ Đặng Bùi Đỗ Hồ Ngô Dương Lý Đào Đoàn Vương Trịnh Trương Đinh Lâm Phùng Mai Tô Hà Tạ
  Thái Châu Quách Cao La Tăng Chu Tống Triệu Kiều Thân Lương Thị Văn Đức Ngọc Minh Hữu Thanh Quốc Xuân Thu Hồng Kim Gia Bảo
  Công Đình Quang Hoài Thúy Anh An Ánh Ân Bình Bích Cường Chi Chiến Cúc Cẩm Dung Dũng Duy Duyên Đan Đạt Đông Giang Hải Hằng
  Hạnh Hào Hân Hậu Hiền Hiếu Hiệp Hoa Hòa Hoà Huệ Hùng Hưng Hương Hường Huy Huyền Khánh Khoa Khôi Kiên Kiệt Lan Linh Loan
  Long Lộc Lợi Luân Ly Mạnh My Mỹ Nam Nga Ngân Nghĩa Nguyên Nguyệt Nhân Nhật Nhi Nhung Như Oanh Phong Phú Phúc Phương Phượng
  Quân Quỳnh Quyên Sang Sáng Sơn Tài Tâm Tân Thành Thảo Thắng Thắm Thiện Thịnh Thoa Thọ Thông Thơ Thuận Thủy Thuý Thư Thương
  Tiến Tín Toàn Trang Trâm Trân Trí Trinh Trọng Trung Trúc Trường Tú Tuấn Tùng Tuyền Tuyết Uyên Vân Việt Vinh Vy Yến Hoè Khuê
  Nhàn câu bài đề thi học kì kỳ lớp trường tính diện tích hình tròn tam giác vuông cạnh đáy chiều cao dài rộng tổng hiệu số
  hạng thừa phương trình nghiệm đúng sai chọn đáp án họ và tên ngày sinh điểm trung xếp loại giỏi khá yếu kém năm giáo viên
  phụ huynh nhà ủy ban nhân dân cộng xã hội chủ nghĩa độc lập tự do thông báo kính gửi nơi nhận trưởng ký đóng dấu toán lý
  hóa sử địa thể dục tiếng nhạc vẽ kể chuyện tập đọc chính tả vốn từ ghép vị ngữ trạng hoàn tốt chưa phẩm chất năng lực yêu
  thực trách chăm chỉ nước đất trời mưa gió núi sông biển quả cây lá mẹ ông bà cô thầy bạn em
`
  .trim()
  .split(/\s+/);

/**
 * The characters up to 0xff that can stand for a letter in these fonts: letters, and the signs
 * among them.
 */
const codes = Array.from({ length: 0x100 }, (_, i) => String.fromCharCode(i)).filter(code =>
  /[\p{L}\u00a1-\u00be×÷]/u.test(code),
);

/** How a word is written for such a font. */
function writtenFor(family: string): (word: string) => string {
  // Turns the conversion round by running it over each code and each pair that begins with a
  // possible base letter, then noting what was shown. In VNI-Times "aù" shows "á", so "á" is
  // written "aù". Pairs that show two characters do no harm, as the lookup goes letter by letter.
  // A letter without an entry is left as it is.
  const pairs = codes.filter(code => /[aeouyôö]/i.test(code)).flatMap(a => codes.map(b => a + b));
  const written = new Map(
    [...codes, ...pairs].map(code => [vietnameseText(code, family), code] as const),
  );
  return word => Array.from(word, letter => written.get(letter) ?? letter).join("");
}

// The words are judged together, as those of one document are, because some of them can be read
// either way when alone.
test.each([".VnTime", "VNI-Times"])("a list in %s keeps every name, in either letters", family => {
  const read = (words: readonly string[]) => {
    const fonts = oldFontsOf(words.map(word => [family, word]));
    return words.map(word => vietnameseText(word, fontOfLetters(family, fonts)));
  };
  expect(read(usual)).toEqual(usual);
  expect(read(usual.map(writtenFor(family)))).toEqual(usual);
  // Here each word is a document of its own. One without marks, such as "Lan", gives no evidence
  // and is read by the old font, which leaves plain letters alone.
  expect(usual.filter(word => read([word])[0] !== word)).toEqual([]);
});
