/*
 * Takes the ticket exchange through its refusals in the order in which it can meet them: an
 * account that cannot be used, a ticket that is not given, an entry that the Drive site does not
 * grant. Each row holds an account, the replies handed out one by one, and the reason with a part
 * of the message that must come back.
 */
import { afterEach, expect, test, vi } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import type { AccountSession } from "../../common/session.ts";
import { exchangeDriveTicket } from "./sign-in.ts";

const account = { kind: "korvo-session", accessToken: "t" } as AccountSession;
const ticket = { message: { veDayDu: "v" } };
/**
 * Being falsy, it makes the stubbed fetch throw, just as a row that has run out of replies does.
 */
const offline = undefined;

afterEach(() => void vi.unstubAllGlobals());

test.each([
  [{ ...account, kind: "demo" }, [], "demo", "Bản demo không nối"],
  [null, [], "chua-dang-nhap", "Đăng nhập KORVO rồi mở Drive."],
  [account, [offline], "ve-loi", "Không gọi được máy chủ tài khoản."],
  [account, [[401, { message_vi: "Phiên đã hết" }]], "chua-dang-nhap", "Phiên đã hết"],
  [account, [[500, ""]], "ve-loi", "Không xin được vé vào Drive."],
  [account, [[200, { message: { veDayDu: "" } }]], "ve-loi", "thiếu mã vé"],
  [account, [[200, ticket], offline], "vao-loi", "Không gọi được máy chủ Drive."],
  [
    account,
    [
      [200, ticket],
      [200, { message: { ok: false, thong_diep: "Vé cũ" } }],
    ],
    "vao-loi",
    "Vé cũ",
  ],
  [
    account,
    [
      [200, ticket],
      [502, "<html>"],
    ],
    "vao-loi",
    "Không vào được Drive.",
  ],
  [
    account,
    [
      [200, ticket],
      [200, { ok: true }],
    ],
    "vao-loi",
    "không trả về tài khoản",
  ],
] as const)("sign-in of %j with replies %j is refused", async (who, replies, lyDo, text) => {
  usePlatform(memoryPlatform());
  const coming = [...replies];
  vi.stubGlobal("fetch", async () => {
    const reply = coming.shift();
    if (!reply) throw new TypeError("fetch failed");
    // A string goes out as it is, so a row can send a body that is not JSON.
    return new Response(typeof reply[1] === "string" ? reply[1] : JSON.stringify(reply[1]), {
      status: reply[0],
    });
  });
  // Even a fetch that throws must end in an answer, not in a rejection.
  expect(await exchangeDriveTicket(who)).toEqual({
    san: false,
    lyDo,
    thongDiep: expect.stringContaining(text),
  });
});
