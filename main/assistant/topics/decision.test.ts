/*
 * Tests how a message is judged to continue the open topic or leave it, along with the text,
 * centroid and context helpers of the topics. A table runs `decideTopic` against stub services
 * that record their calls, so a case checks the outcome and also which services were asked and in
 * what order. Times are fixed numbers, independent of the real clock.
 */
import { expect, test } from "vitest";
import type { TopicMessage } from "../../../bridge/records/topics.ts";
import { topicSimilarity, updateCentroid } from "./centroid.ts";
import { buildTopicContext, type SpokenContext } from "./context.ts";
import {
  type DecisionServices,
  decideTopic,
  type NewMessage,
  type OpenTopicState,
} from "./decision.ts";
import { isNewTopicRequest, jaccardSimilarity } from "./text.ts";

const minute = 60_000;
const now = 100 * minute;

/**
 * The id is made of speaker and time, so two messages by the same speaker need different times to
 * be told apart.
 */
function said(noiDung: string, taiLuc = now, vai: "user" | "assistant" = "user"): TopicMessage {
  const id = `${vai}${taiLuc}`;
  return { id, threadId: "luong_chinh", vai, noiDung, taiLuc, chuDeId: "cd_1", moChuDe: 0 };
}

interface Case {
  message?: Partial<NewMessage>;
  state?: Partial<OpenTopicState>;
  /** The new message's embedding; "fails" for a service that is away. */
  embed?: number[] | "fails";
  /** The classifier's answers by the first text of the tail it is shown. */
  verdicts?: Record<string, boolean | "fails">;
}

/** The decision and the services it asked on the way. */
async function decide({ message, state, embed, verdicts }: Case) {
  const asked: string[] = [];
  // The name is noted before the reply fails, so `asked` lists services that were away as well.
  const answer = async (name: string, reply: unknown) => {
    asked.push(name);
    if (reply === "fails") throw new Error("away");
    return reply as never;
  };
  const services: DecisionServices = {
    embed: () => answer("embed", embed),
    // The first text of the tail serves both as the name noted and as the key to the verdict. A
    // text without an entry gives undefined, which is no verdict.
    phanLoai: tail => answer(tail[0]?.content ?? "", verdicts?.[tail[0]?.content ?? ""]),
    // A candidate's tail consists of its own id, so "cd_old" in `asked` means that the classifier
    // was shown that candidate.
    cuoiChuDeCua: id => [{ role: "user", content: id }],
  };
  // Unless a case says otherwise, the last message was said just now, no other topic is a
  // candidate and the open topic has no centroid.
  const decision = await decideTopic(
    { noiDung: "kế hoạch dạy học tuần sau", taiLuc: now, ...message },
    { cacTin: [said("open")], tinCuoi: said("open"), ungVien: [], ...state },
    services,
  );
  return { ...decision, asked: asked.join(" ") };
}

const open = { trongTam: [1, 0] };
/**
 * Against the embedding [0, 1] the open topic's similarity is 0 and this candidate's about 0.995,
 * so the candidate is the better match. The embedding [1, 1] used above it has about 0.71 with the
 * open topic and stays.
 */
const recent = { ...open, ungVien: [{ chuDeId: "cd_old", trongTam: [0.1, 0.995] }] };
const away = { embed: "fails" as const };

// An empty `asked` is part of the expectation: replies, explicit requests and very short messages
// are settled without a service. The rows that name several services also fix their order, with
// the candidate shown to the classifier before the open topic.
test.each<[string, Case, object]>([
  [
    "a reply stays, however late",
    { message: { traLoiId: "x" }, state: { tinCuoi: said("old", 0) } },
    { cungChuDe: true, catBoi: "tra_loi", asked: "" },
  ],
  [
    "a new topic on request",
    { message: { noiDung: "Chủ đề mới nhé!" } },
    { cungChuDe: false, catBoi: "luat", asked: "" },
  ],
  [
    "after a pause the classifier decides",
    { state: { tinCuoi: said("old", now - 15 * minute) }, verdicts: { open: false } },
    { cungChuDe: false, catBoi: "thoi_gian", asked: "open" },
  ],
  [
    "after a pause without a classifier it stays",
    { state: { tinCuoi: said("old", 0) }, verdicts: { open: "fails" } },
    { cungChuDe: true, asked: "open" },
  ],
  [
    "a very short one stays",
    { message: { noiDung: "  ngắn 9 k " } },
    { cungChuDe: true, asked: "" },
  ],
  [
    "an open topic without centroid keeps it, with its embedding",
    { embed: [0, 1] },
    { cungChuDe: true, embed: [0, 1], asked: "embed" },
  ],
  ["a close one stays", { embed: [1, 1], state: open }, { cungChuDe: true, asked: "embed" }],
  [
    "a recent topic takes it when the classifier agrees",
    { embed: [0, 1], state: recent, verdicts: { cd_old: true } },
    { cungChuDe: false, catBoi: "noi_dung", chuDeUngVien: "cd_old", asked: "embed cd_old" },
  ],
  [
    "else the open topic is asked about",
    { embed: [0, 1], state: recent, verdicts: { cd_old: "fails", open: false } },
    { cungChuDe: false, catBoi: "noi_dung", embed: [0, 1], asked: "embed cd_old open" },
  ],
  [
    "without an embedding shared words keep it",
    { ...away, state: { cacTin: [said("Kế hoạch tuần này")] } },
    { cungChuDe: true, asked: "embed" },
  ],
  [
    "words of the file names do not count",
    {
      ...away,
      message: { noiDung: " ", tenTep: ["a.docx", "b.docx"] },
      state: { cacTin: [said("tin chỉ đính kèm tệp")] },
      verdicts: { "tin chỉ đính kèm tệp": false },
    },
    { cungChuDe: false, catBoi: "noi_dung", asked: "embed tin chỉ đính kèm tệp" },
  ],
])("%s", async (_name, given, expected) => {
  const decision = await decide(given);
  expect(decision).toMatchObject(expected);
  // `toMatchObject` ignores fields that it was not told of, so an unexpected candidate has to be
  // ruled out separately.
  if (!("chuDeUngVien" in expected)) expect(decision.chuDeUngVien).toBeUndefined();
});

test("the classifier sees the topic's end: five messages at least, more within its budget", async () => {
  const tails: SpokenContext[] = [];
  // The last five messages have 10,000 characters together and are still all shown, uncut. The one
  // of 100 before them stays out, as the minimum of five is met and the budget leaves no room.
  const lengths = [10, 3000, 100, 2000, 2000, 2000, 2000, 2000];
  await decideTopic(
    { noiDung: "một câu hỏi khác hẳn", taiLuc: now },
    { cacTin: lengths.map((n, i) => said("x".repeat(n), i)), ungVien: [] },
    {
      embed: async () => undefined,
      // `void` discards the new length that `push` returns, so the classifier gives no verdict
      // instead of a number.
      phanLoai: async tail => void tails.push(tail),
      cuoiChuDeCua: () => [],
    },
  );
  expect(tails[0]?.map(({ content }) => content.length)).toEqual([2000, 2000, 2000, 2000, 2000]);
});

// The slash command may be followed by more text, but only after the end of its word, so "/moima"
// does not count. The bare phrase followed by a subject, as in the last row, is no request either.
test.each([
  ["/mới bàn chuyện khác", true],
  ["/chủ đề mới", true],
  ["/chude moi!", true],
  ["/moima", false],
  ["Tạo chủ đề mới đi nhé", true],
  ["chủ đề mới của lớp 5A", false],
])("asks for a new topic: %s %s", (text, expected) => {
  expect(isNewTopicRequest(text)).toBe(expected);
});

test("word overlap ignores accents, case and marks", () => {
  // The words are de, toan, lop and 5 on one side, de and toan on the other: two shared out of
  // four make 0.5.
  expect(jaccardSimilarity("Đề toán, lớp 5!", "de TOAN")).toBe(0.5);
  expect(jaccardSimilarity("!!", "de")).toBe(0);
});

test("a centroid is the unit-length running mean of embeddings", () => {
  const first = updateCentroid(undefined, [3, 4]);
  expect(first).toEqual([0.6, 0.8]);
  // The missing second component counts as 0. Before scaling the mean is 0.85 × 0.6 + 0.15 = 0.66
  // and 0.85 × 0.8 = 0.68; the test compares their ratio, which scaling to unit length leaves
  // unchanged.
  const second = updateCentroid(first, [1]);
  expect(Math.hypot(...second)).toBeCloseTo(1);
  expect((second[0] ?? 0) / (second[1] ?? 1)).toBeCloseTo((0.85 * 0.6 + 0.15) / (0.85 * 0.8));
  // A zero vector has no direction and comes back as it is, without a division by 0.
  expect(updateCentroid(undefined, [0, 0])).toEqual([0, 0]);
  expect(topicSimilarity([0, 0], first)).toBe(0);
});

test("a topic's context fits its limits and begins with the topic before", () => {
  // Each text is cut to 1500 characters, ellipsis included. Five of them make 7500, over the
  // default budget of 6000, so the oldest is dropped and four fit exactly. "21500" thus means the
  // text of 2s at length 1500, and the reversed input shows that order comes from the times.
  const long = [1, 2, 3, 4, 5].map(n => said(String(n).repeat(5000), n));
  const cut = buildTopicContext([...long].reverse());
  expect(cut.map(({ content }) => content.slice(0, 1) + content.length)).toEqual([
    "21500",
    "31500",
    "41500",
    "51500",
  ]);
  expect(cut[0]?.content.endsWith("2…")).toBe(true);
  // The blank message and the one of another topic fall away, and the earlier topic's name is put
  // in front as a user's message.
  expect(
    buildTopicContext([said("a", 1), said(" ", 2), { ...said("b", 3), chuDeId: "cd_2" }], {
      chuDeId: "cd_1",
      chuDeTruoc: { ten: "Toán" },
    }),
  ).toEqual([
    { role: "user", content: "Chủ đề trước: Toán" },
    { role: "user", content: "a" },
  ]);
});
