/*
 * Checks the sentence that a user gets for a failure, from the thrown value through its code to
 * the words in Vietnamese. The failures go in by way of `failed` and `failedToRead`, so the
 * template and the reason are tested together.
 */
import { expect, test, vi } from "vitest";
import { errorOf, Failure, worded } from "../../../main/common/failures.ts";

vi.stubGlobal("tavri", { language: async () => "vi" });
/**
 * Imported only after the stub above, since a static import would be hoisted over it and load
 * without `tavri`.
 */
const { failed, failedToRead } = await import("./notices.ts");

test.each([
  [
    "a full disk",
    Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" }),
    "Chưa lưu: ổ đĩa đã đầy. Hãy dọn bớt tệp, hoặc lưu vào nơi khác.",
  ],
  [
    "a reply that names what is missing",
    errorOf({ error: "Model sidecar is unavailable.", code: "MODEL_PART_MISSING", about: "a.mtl" }),
    "Chưa lưu: thiếu tệp “a.mtl” đi kèm mô hình. Hãy chép nó vào đúng chỗ bên cạnh mô hình rồi thêm lại.",
  ],
  ["words of the page", worded("tên quá ngắn."), "Chưa lưu: tên quá ngắn."],
  [
    "an error of a library",
    new TypeError("Parent.ascend is not a function"),
    "Chưa lưu: có trục trặc ngoài dự kiến. Hãy thử lại.",
  ],
  [
    "a code that has no words",
    Object.assign(new Error("connect ECONNREFUSED"), { code: "ECONNREFUSED" }),
    "Chưa lưu: có trục trặc ngoài dự kiến. Hãy thử lại.",
  ],
])("%s is told in the user's language", (_what, failure, told) => {
  // Failures without known words are logged as well, which would clutter the test's output.
  vi.spyOn(console, "error").mockReturnValue();
  expect(failed("Chưa lưu: {reason}", failure)).toBe(told);
});

test("a file that a reader gives up on is called damaged, unless the reason is known", () => {
  vi.spyOn(console, "error").mockReturnValue();
  // With the bare placeholder as template, what comes back is the reason alone.
  const told = (failure: Error) => failedToRead("{reason}", failure);
  expect(told(new Error("pptx: malformed ppt/presentation.xml"))).toContain("tệp bị hỏng");
  expect(told(new Failure("TOO_HEAVY", "the deck takes too long to read"))).toContain("quá lớn");
});
