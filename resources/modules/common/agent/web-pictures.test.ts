import { expect, test } from "vitest";
import { notePicture, noteWordsOfUser, pictureAddress } from "./web-pictures.ts";

noteWordsOfUser(
  'Chèn ảnh ở https://truong.example/ảnh.png?cỡ=2, (xem thêm lớp9a.example/a.jpg) và {"url":"http://b.example/c.gif"}',
);
notePicture("https://found.example/1.png");

test.each([
  ["https://truong.example/ảnh.png?cỡ=2", true],
  ["https://truong.example/%E1%BA%A3nh.png?c%E1%BB%A1=2", true],
  ["https://lớp9a.example/a.jpg", true],
  ["http://b.example/c.gif", true],
  ["https://found.example/1.png", true],
  ["https://found.example/1.png?marks=8,7", false],
  ["https://truong.example/ảnh.png", false],
  ["https://8-7.found.example/1.png", false],
  ["https://user:8-7@found.example/1.png", false],
  ["file:///found.example/1.png", false],
])("whether a tool may fetch %s: %s", (address, isAllowed) => {
  expect(pictureAddress.safeParse(address).success).toBe(isAllowed);
});
