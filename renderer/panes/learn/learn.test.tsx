// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { ServiceReply } from "../../../bridge/records/work.ts";
import { createAppStore } from "../../store/store.ts";
import { testBridge } from "../../testing/bridge.ts";
import { sameUser } from "../common/index.ts";
import { showPane, t } from "../testing.tsx";
import { readCatalogue } from "./assignments/catalogue.ts";
import {
  assignmentStatus,
  completionRate,
  learnStudentsToWatch,
  summaryOf,
} from "./classes/figures.ts";
import { Drafts, isSaved, type Marks } from "./grading/drafts.ts";
import { scoreOf } from "./grading/score.ts";
import { sendingTo } from "./grading/send.ts";
import LearnPane from "./index.tsx";
import {
  toLearnAssignment,
  toLearnCatalogPage,
  toLearnClassDetail,
  toLearnSubmissionList,
} from "./records.ts";
import { serverSource } from "./server.ts";
import type { LearnSource } from "./source.ts";

/** Each pupil's score, "-" for nothing handed in, "?" for not graded, "x" for work without consent. */
function summary(state: "open" | "closed", marks: Record<string, number | "-" | "?" | "x">) {
  // The first letter's code serves as the id, so names within one call need different initials.
  // "?" becomes an empty submission, which has no `chamLuc` and so reads as not graded. "x" does
  // carry work with a score of 1, to prove that the readers drop it without consent.
  const danhSach = Object.entries(marks).map(([ten, mark]) => ({
    hocSinhId: ten.charCodeAt(0),
    ten,
    dongY: mark !== "x",
    baiNop:
      mark === "-" ? null : mark === "?" ? {} : { diem: mark === "x" ? 1 : mark, chamLuc: "then" },
  }));
  // A closed assignment gets a due text that is no date, an open one gets no due text at all.
  return summaryOf(
    toLearnAssignment({ hanLuc: state === "closed" && "no date" }),
    toLearnSubmissionList({ danhSach }),
    0,
  );
}

// Work without consent counts nowhere: in the second row only `a` is missing, and in the last the
// average is (0 + 8.25) / 2 = 4.125, shown as 4,13. A score of 0 is a real mark and pulls the
// average down.
test.each([
  [summary("open", { a: "-" }), "Đang mở"],
  [summary("closed", { a: "-", b: "x", c: 9 }), "1 chưa nộp"],
  [summary("closed", { a: "?", b: 9 }), "Đang chấm"],
  [summary("closed", { a: 0, b: 8.25, c: "x" }), "ĐTB 4,13"],
])("an assignment's badge %#", (assignment, text) => {
  expect(assignmentStatus(assignment, t).text).toBe(text);
});

test("completion counts the open assignments", () => {
  const closed = summary("closed", { a: 1 });
  // One of three pupils has handed in the open assignment, hence 33. If the closed one counted
  // too, it would be two of four, or 50. With nothing open the rate is undefined and not 0.
  expect(completionRate([summary("open", { a: "?", b: "-", c: "-" }), closed])).toBe(33);
  expect(completionRate([closed])).toBeUndefined();
});

// Scores are averaged over the assignments, and the pupil listed first wins a tie: in the second
// row `a` and `d` both reach 8.5, `b` and `c` both 5. A pupil appears once, so in the third row
// `a` with the lowest score stays NotSubmitted and nobody is Low. A single scored pupil is Top and
// not Low as well.
test.each([
  [[], [summary("closed", { a: 7 })], "a Top"],
  [
    [],
    [summary("closed", { a: 7, b: 5, c: 5, d: 9 }), summary("closed", { a: 10, d: 8 })],
    "b Low, a Top",
  ],
  [
    [],
    [summary("open", { a: "-", b: "-", c: "-" }), summary("closed", { a: 1, c: 6 })],
    "a NotSubmitted, b NotSubmitted, c Top",
  ],
  [
    ["e"],
    [summary("open", { a: "-", b: "-", c: 3, d: 9 })],
    "e Consent, a NotSubmitted, b NotSubmitted, c Low",
  ],
])("who is watched %#", (lapsed, summaries, watched) => {
  const detail = toLearnClassDetail({ hocSinh: lapsed.map(ten => ({ ten })) });
  expect(
    learnStudentsToWatch(detail, summaries)
      .map(({ ten, why }) => `${ten} ${why}`)
      .join(", "),
  ).toBe(watched);
});

// Null means that no mark was typed, undefined that the text is no valid mark, so the two must
// stay apart from each other and from 0. "1e1" is refused although `Number` would read it as 10.
test.each([
  ["", null],
  ["0", 0],
  [" 8,5", 8.5],
  ["100", 100],
  ["150", undefined],
  ["-1", undefined],
  ["1e1", undefined],
])("the score %j", (text, score) => {
  expect(scoreOf(text)).toBe(score);
});

test("a mark is called saved when the server has it, and a late failure keeps it with its pupil", async () => {
  const drafts = new Drafts();
  const server: string[] = [];
  const replies: PromiseWithResolvers<void>[] = [];
  // Each call leaves its promise open in `replies`, so the test decides when and how the server
  // answers.
  const send = async (typed: Marks) => {
    server.push(typed.score);
    const reply = Promise.withResolvers<void>();
    replies.push(reply);
    await reply.promise;
    return typed;
  };
  const nothing = { score: "", comment: "" };
  const type = (score: string) => drafts.type(7, { pupil: "An" }, { score, comment: "" }, nothing);
  const now = () => {
    const draft = drafts.all().get(7);
    return draft && [draft.pupil, draft.score, isSaved(draft), draft.failure];
  };

  // "8" is typed and saved while the answer for "3" is still out. Once that answer arrives the
  // draft must not be called saved, because the server has confirmed only the older text.
  type("3");
  const saving = drafts.save(7, send);
  type("8");
  void drafts.save(7, send);
  replies[0]?.resolve();
  await expect.poll(() => server).toEqual(["3", "8"]);
  expect(now()).toEqual(["An", "8", false, undefined]);
  replies[1]?.resolve();
  // Waiting for the first save is enough: its promise is expected to last until the newer text has
  // arrived too.
  await saving;
  expect(now()).toEqual(["An", "8", true, undefined]);

  type("9");
  const failing = drafts.save(7, send);
  // Tidying must not remove a draft that is still being sent, nor, below, one whose sending
  // failed. Otherwise the mark and the pupil's name would be gone when the error has to be shown.
  drafts.tidy();
  replies[2]?.reject(new Error("Mất mạng"));
  await failing;
  drafts.tidy();
  expect(now()).toEqual(["An", "9", false, "Mất mạng"]);
  // The retry needs no new typing, and its success clears the old failure.
  const again = drafts.save(7, send);
  replies[3]?.resolve();
  await again;
  expect(now()).toEqual(["An", "9", true, undefined]);
});

// She saw a score of 50 and no comment, and each row changes a part of that on her side and on the
// server. A part that only one side changed is merged. Where both changed it differently, as 60
// against 95, nothing is sent. An invalid score also holds back the comment typed with it, and
// work handed in again since she read it, 2 against 1, is not graded.
test.each<[string, typed: object, server: object, sent: object | undefined]>([
  [
    "a comment alone leaves the mark",
    { comment: "Tốt" },
    { diem: 95 },
    { diem: 95, nhanXet: "Tốt" },
  ],
  [
    "a mark alone leaves the comment",
    { score: "8,5" },
    { nhanXet: "Tốt" },
    { diem: 8.5, nhanXet: "Tốt" },
  ],
  ["two marks are for her to decide", { score: "60" }, { diem: 95 }, undefined],
  ["the same mark is none", { score: "95" }, { diem: 95 }, { diem: 95, nhanXet: null }],
  ["no mark is sent that is none", { score: "740", comment: "Tốt" }, {}, undefined],
  ["a mark is for the work that she has read", { score: "60" }, { lanNop: 2 }, undefined],
])("marks that changed on two computers: %s", async (_, typed, server, sent) => {
  const seen = { score: "50", comment: "" };
  const chamBai = vi.fn();
  const moBaiNop = async () => ({ diem: 50, nhanXet: null, lanNop: 1, ...server });
  const source = { chamBai, moBaiNop } as unknown as LearnSource;
  // Some rows reject on purpose. The rejection is swallowed because the check is on what reached
  // `chamBai`.
  await sendingTo(source, 7, t)({ ...seen, ...typed }, seen, 1).catch(() => {});
  expect(chamBai.mock.calls).toEqual(sent ? [[7, sent]] : []);
});

test("a mark that goes back to what it was arrives, though the answer to the one between was lost", async () => {
  const work = { diem: 50, nhanXet: null, lanNop: 1 };
  // The server stores 60 and then fails, so the teacher sees an error for a mark that did arrive.
  // Her next mark of 50 equals the one she first saw, yet it must be sent, or the work would stay
  // at 60.
  const chamBai = vi.fn(async (_, { diem }) => {
    work.diem = diem;
    if (diem === 60) throw new Error("Mất mạng");
  });
  const source = { chamBai, moBaiNop: async () => work } as unknown as LearnSource;
  const drafts = new Drafts();
  for (const score of ["60", "50"]) {
    drafts.type(7, { pupil: "An" }, { score, comment: "" }, { score: "50", comment: "" });
    await drafts.save(7, sendingTo(source, 7, t));
  }
  expect(work.diem).toBe(50);
});

test.each<[string, typed: Partial<Marks>, sent: object]>([
  ["her comment leaves their mark", { comment: "Tốt" }, { diem: 95, nhanXet: "Tốt" }],
  ["her mark leaves their comment", { score: "60" }, { diem: 60, nhanXet: "Khá" }],
])("marks that she writes over those of another computer: %s", async (_, typed, sent) => {
  const seen = { score: "50", comment: "" };
  const chamBai = vi.fn();
  const moBaiNop = async () => ({ diem: 95, nhanXet: "Khá" });
  const send = sendingTo({ chamBai, moBaiNop } as unknown as LearnSource, 7, t);
  const drafts = new Drafts();
  drafts.type(7, { pupil: "An" }, { ...seen, ...typed }, seen);
  // The first save meets the other computer's marks and sends nothing. After `see` has accepted
  // those as known, the second save sends her change together with the part that she left alone,
  // so `chamBai` is called exactly once.
  await drafts.save(7, send);
  const { meanwhile = seen } = drafts.all().get(7) ?? {};
  drafts.see(7, meanwhile);
  await drafts.save(7, send);
  expect(chamBai.mock.calls).toEqual([[7, sent]]);
});

// Every page holds one lesson and claims that more follow unless the row says otherwise. In the
// first row offsets 0 and 1 go on and 2 ends it, which makes 3 lessons. An endless catalogue is
// cut off at 20 pages. Lessons already read are kept when a later page is stale or fails.
test.each<[string, (offset: number) => object, number, object]>([
  ["ends with its last page", offset => ({ conNua: offset < 2 }), 3, {}],
  ["has no end", () => ({}), 20, {}],
  ["ignores the offset", () => ({ offset: 0 }), 1, {}],
  ["changes meanwhile", offset => ({ docLuc: offset ? "new" : "old" }), 1, { isStale: true }],
  [
    "breaks off",
    offset => (offset ? Promise.reject(new Error("Mất mạng")) : {}),
    1,
    { error: "Mất mạng" },
  ],
])("a catalogue that %s", async (_, pageAt, count, end) => {
  const ask = async (offset: number) =>
    toLearnCatalogPage({ offset, conNua: true, khoaBai: [{}], ...(await pageAt(offset)) });
  // The reader yields a state as it goes along, and only the last one tells how it ended.
  const { page, ...state } = (await Array.fromAsync(readCatalogue(ask))).at(-1) ?? {};
  expect([page?.khoaBai.length, state]).toEqual([count, { isLoading: false, ...end }]);
});

// The order of presses matters: the class has to be chosen before its assignments, and an
// assignment before grading. The typed 8.125 comes back rounded as 8,13.
test("without an account the samples can be graded, and nothing goes to a server", async () => {
  const { text, press, type, bridge } = await showPane(<LearnPane />, {
    "learn:status": () => ({ noiDuoc: false, lyDo: "Bản demo." }),
  });
  expect(text()).toContain("chưa phải lớp thật. Bản demo.");
  await press("Toán 5A");
  expect(text()).toContain("Bình (mẫu)vé đồng ý phụ huynh đã hết hạn");
  await press("Bài tập");
  expect(text()).toContain("gõ tay được ở ô bên dưới. Bản demo.");
  await press("Sang tab Chấm bài");
  await press("Mở và chấm");
  await type("input", "8.125");
  await press("Lưu điểm");
  expect(text()).toMatch(/8,13Mở và chấm.*Đã lưu\./);
  expect(bridge.calls("learn:goi")).toEqual([]);
});

test.each([
  ["the class that was sent", { ten: "8A", mon: "toan", khoi: 8 }, ""],
  ["another of its name", { ten: "8A", mon: "ngoai-ngu", khoi: 8 }, "8A"],
])("after an answer that was lost, the list has %s", async (_, made, left) => {
  const lop: object[] = [{ id: 1, ten: "7A" }];
  const { press, type } = await showPane(<LearnPane />, {
    "learn:status": () => ({ noiDuoc: true, user: "lan", fullName: "Lan" }),
    "learn:goi": ({ method }) => {
      if (method === "GET") return { ok: true, data: { lop: [...lop] } };
      // The class is stored although the reply says that it failed. What is stored is `made` and
      // not the request, so the second row can hold a class of the same name in another subject;
      // the form must then keep its text.
      lop.push({ id: 2, ...made });
      return { ok: false, error: "Mất mạng" };
    },
  });
  await type("form input", "8A");
  await type("[type=number]", "8");
  await press("Tạo lớp");
  expect(document.querySelector("form input")).toHaveProperty("value", left);
});

test("a mark that waits for its pupil's work is not sent for the next user", async () => {
  const answer = Promise.withResolvers<ServiceReply>();
  const goi = vi.fn(() => answer.promise);
  const { tavri } = testBridge({ "learn:goi": goi });
  const store = createAppStore();
  const signIn = (user: string) =>
    store.dispatch({ type: "ready", auth: { loggedIn: true, user, siteUrl: "" } as never });
  signIn("lan");
  const source = serverSource(tavri.learn, () => {}, sameUser(store));
  // The sender first asks for the pupil's work, and that answer is held back until another user
  // has signed in. The grade that would follow is then refused by `sameUser`, so the single call
  // to `goi` is the reading one.
  const sending = sendingTo(source, 7, t)({ score: "60", comment: "" }, { score: "", comment: "" });
  signIn("minh");
  answer.resolve({ ok: true, data: { baiNop: { id: 7 } } });
  await expect(sending).rejects.toThrow("đăng xuất");
  expect(goi).toHaveBeenCalledOnce();
});

test("a parent's code counts once: when an answer is lost the class is read again, and the next attempt needs no other", async () => {
  const lop = { id: 1, ten: "Toán 6", mon: "toan" };
  const hocSinh: object[] = [];
  let isAway = true;
  const { text, press, type, bridge } = await showPane(<LearnPane />, {
    "learn:status": () => ({ noiDuoc: true, user: "lan", fullName: "Lan" }),
    "learn:goi": ({ method, duong }) => {
      // The pupil is added even when the answer is reported as lost, which is why the class that
      // is read again already shows An beside the error.
      if (method === "POST") hocSinh.push({ id: hocSinh.length, ten: "An" });
      return method === "POST" && isAway
        ? { ok: false, error: "Mất mạng" }
        : { ok: true, data: { lop: duong.endsWith("lop") ? [lop] : lop, hocSinh: [...hocSinh] } };
    },
    "learn:ve": () => ({ ok: true, data: { viewToken: "v" } }),
  });
  await press("Toán 6");
  await type("[type=tel]", "0912345678");
  await type("[inputmode=numeric]", "123456");
  await press("Bước 2");
  expect(text()).toMatch(/Học sinh trong lớp.*An.*Mất mạng/);
  isAway = false;
  await press("Bước 2");
  expect(text()).not.toContain("Mất mạng");
  // Two attempts but one exchange of the code: the second has to reuse the ticket from the first.
  expect(bridge.calls("learn:ve")).toHaveLength(1);
});
