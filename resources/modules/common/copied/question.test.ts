// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { askedWith } from "./question.ts";

vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * Its bytes need only be valid base64, since they are put in a Blob without being read as a
 * picture.
 */
const picture = '<img src="data:image/png;base64,QQ==">';

// biome-ignore format: a table
test.each([
  ["between words", `<p>Tính ${picture} và ${picture}.</p>`, "Tính [Hình 1] và [Hình 2].", 2, 0],
  ["beside those that it has", `<p>${picture}, ${picture}, ${picture}</p>`, "[Hình 1], [Hình 2], [Hình 4]", 3, 0],
  ["in a merged cell", `<table><tr><td colspan=2>${picture}</td></tr><tr><td>a</td><td>b</td></tr></table>`, "[Hình 1]\t\na\tb", 1, 0],
  ["elsewhere on the web", '<p>Xem <img src="https://a.vn/x.png" alt="bản đồ">.</p>', "Xem [bản đồ].", 0, 1],
  ["damaged", '<p>Xem <img src="data:image/png;base64,%">!</p>', "Xem [mất]!", 0, 1],
  ["that only tells its server that it was read", '<p>Xem <img width="1" src="https://a.vn/x.png"></p>', "Xem", 0, 0],
])("a question shows a picture %s, or says that it lacks it", (_, html, text, here, lost) => {
  const asked = askedWith(html, {
    nameOf: number => `Hình ${number}`,
    // One name is taken, so a third picture skips from 2 to 4.
    isTaken: name => name === "Hình 3",
    missing: "mất",
  });
  // A picture in a merged cell is counted once, though its row has two places. Lost ones are those
  // elsewhere and those whose data cannot be decoded; one of a single pixel is neither named nor
  // counted.
  expect([asked.text, asked.pictures.size, asked.lost]).toEqual([text, here, lost]);
});
