/** Three slides, as a model would describe them to a deck's agent. */

const [deep, sky, white] = ["#12395B", "#DCEEFB", "#FFFFFF"];

/**
 * `more` lands beside `runs`, so it carries settings of the paragraph, such as `align` or
 * `bullet`. Bold follows from size: 28 and up is bold, 26 is not.
 */
const line = (text: string, sizePt: number, color: string, more = {}) => ({
  runs: [{ text, sizePt, color, bold: sizePt >= 28 }],
  ...more,
});

function text(y: number, h: number, ...paragraphs: object[]) {
  return { type: "text", x: 100, y, w: 1080, h, paragraphs };
}

/**
 * Ends at y 140, above the stages at 270 and the questions at 200.
 */
const heading = (words: string) => text(60, 80, line(words, 36, deep));

/**
 * Boxes start every 390 and are 300 wide, which leaves gaps of 90. The arrow before box 1 runs
 * from 415 to 475, between edges at 400 and 490. The first box has no arrow.
 */
const stages = ["Bay hơi", "Ngưng tụ", "Mưa"].flatMap((name, i) => [
  ...(i
    ? [{ type: "shape", shape: "rightArrow", x: 25 + i * 390, y: 345, w: 60, h: 50, fill: deep }]
    : []),
  {
    type: "shape",
    shape: "roundRect",
    x: 100 + i * 390,
    y: 270,
    w: 300,
    h: 200,
    fill: sky,
    paragraphs: [line(name, 28, deep, { align: "center" })],
  },
]);

const questions = [
  "Vì sao quần áo phơi nắng mau khô?",
  "Mây được tạo thành từ đâu?",
  "Nước mưa đi về đâu?",
].map(question => line(question, 26, deep, { bullet: true, spaceAfterPt: 18 }));

export const sampleLesson = {
  mode: "append",
  title: "Vòng tuần hoàn của nước",
  pages: [
    {
      background: deep,
      elements: [
        text(250, 200, line("Vòng tuần hoàn của nước", 54, white), line("Khoa học lớp 4", 24, sky)),
      ],
    },
    { background: white, elements: [heading("Nước đi như thế nào?"), ...stages] },
    { background: white, elements: [heading("Cùng thảo luận"), text(200, 400, ...questions)] },
  ],
};
