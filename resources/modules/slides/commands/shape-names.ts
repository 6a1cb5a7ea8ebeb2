/*
 * Pairs the preset names of shapes and of lines with a Vietnamese and an English label each, and
 * passes both tables through `textsOf` once, when the module loads, so that a label can be looked
 * up by its preset key.
 */
import { textsOf } from "../../common/index.ts";

/** The shapes that the page offers, by their presets. */
export const shapeNames = textsOf({
  rect: ["Hình chữ nhật", "Rectangle"],
  roundRect: ["Chữ nhật bo góc", "Rounded rectangle"],
  ellipse: ["Hình tròn, bầu dục", "Circle, oval"],
  triangle: ["Tam giác", "Triangle"],
  rtTriangle: ["Tam giác vuông", "Right triangle"],
  diamond: ["Hình thoi", "Diamond"],
  parallelogram: ["Hình bình hành", "Parallelogram"],
  trapezoid: ["Hình thang", "Trapezium"],
  pentagon: ["Ngũ giác", "Pentagon"],
  hexagon: ["Lục giác", "Hexagon"],
  star5: ["Ngôi sao", "Star"],
  heart: ["Trái tim", "Heart"],
  cloud: ["Đám mây", "Cloud"],
  wedgeRoundRectCallout: ["Bóng lời nói", "Speech bubble"],
  rightArrow: ["Mũi tên sang phải", "Right arrow"],
  leftArrow: ["Mũi tên sang trái", "Left arrow"],
  upArrow: ["Mũi tên lên", "Up arrow"],
  downArrow: ["Mũi tên xuống", "Down arrow"],
  chevron: ["Mũi tên chữ V", "Chevron"],
  cube: ["Hình hộp", "Cube"],
  can: ["Hình trụ", "Cylinder"],
});

/**
 * The number of arrowheads is part of the key here: none, one or two on a straight line have three
 * entries, while the bent and the curved line have one each.
 */
export const lineNames = textsOf({
  line: ["Đường thẳng", "Line"],
  lineArrow: ["Đường có mũi tên", "Line with an arrow"],
  lineArrowDouble: ["Đường hai mũi tên", "Line with two arrows"],
  lineBent: ["Đường gấp khúc", "Elbow line"],
  lineCurved: ["Đường cong", "Curved line"],
});
