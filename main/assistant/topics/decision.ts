import type { TopicReason } from "../../../bridge/records/chat.ts";
import type { TopicMessage } from "../../../bridge/records/topics.ts";
import { topicSimilarity } from "./centroid.ts";
import type { SpokenContext } from "./context.ts";
import { isNewTopicRequest, jaccardSimilarity } from "./text.ts";

/** Where one message goes. Lengths are in UTF-16 code units. */
const topicThresholds = {
  /** Minutes of silence after which the classifier decides. */
  NGUONG_TACH_CHU_DE_PHUT: 15,
  /** This close to the open topic's centroid a message stays in it. */
  NGUONG_LECH: 0.45,
  /** With this share of words in common with a recent message it stays too. */
  NGUONG_JACCARD: 0.15,
  /** Shorter messages stay without a test. */
  TIN_QUA_NGAN_KY_TU: 10,
  /** What the classifier sees of a topic: characters, messages at most, messages whatever their length. */
  NGAN_SACH_KY_TU_T3: 8000,
  TIN_T3_TOI_DA: 10,
  TIN_T3_TOI_THIEU: 5,
  /** How much closer than the open topic a recent one has to be. */
  BIEN_CHENH_T2B: 0.15,
  UNG_VIEN_T2B_TOI_DA: 5,
};
export type TopicThresholds = typeof topicThresholds;

export interface NewMessage {
  readonly noiDung: string;
  readonly taiLuc: number;
  /** Names of the attached files. */
  readonly tenTep?: readonly string[];
  readonly traLoiId?: string;
}

export interface OpenTopicState {
  readonly trongTam?: readonly number[];
  /** By time. */
  readonly cacTin: readonly TopicMessage[];
  /** The latest message of the whole thread. */
  readonly tinCuoi?: TopicMessage;
  /** Recent topics that the message may return to. */
  readonly ungVien: readonly { readonly chuDeId: string; readonly trongTam: readonly number[] }[];
}

export interface DecisionServices {
  readonly embed: (text: string) => Promise<number[] | undefined>;
  /** True: the text goes on with the topic of this tail. */
  readonly phanLoai?: (tail: SpokenContext, text: string) => Promise<boolean | undefined>;
  readonly cuoiChuDeCua: (topicId: string) => SpokenContext;
  readonly cauHinh?: Partial<TopicThresholds>;
}

export interface TopicDecision {
  /** The message stays in the open topic. */
  readonly cungChuDe: boolean;
  readonly catBoi?: TopicReason;
  /** The recent topic that takes the message. */
  readonly chuDeUngVien?: string;
  readonly embed?: number[];
}

const stays: TopicDecision = { cungChuDe: true };

/** Places a message: in the open topic, back in a recent one, or in a new one. Changes nothing. */
export async function decideTopic(
  message: NewMessage,
  state: OpenTopicState,
  services: DecisionServices,
): Promise<TopicDecision> {
  const limits = { ...topicThresholds, ...services.cauHinh };
  if (message.traLoiId) return { cungChuDe: true, catBoi: "tra_loi" };
  if (isNewTopicRequest(message.noiDung)) return { cungChuDe: false, catBoi: "luat" };

  const files = message.tenTep ?? [];
  const ownText = message.noiDung.trim();
  const text = ownText || (files.length ? `(tin chỉ đính kèm tệp: ${files.join("; ")})` : ownText);

  const ask = async (tail: SpokenContext): Promise<boolean | undefined> =>
    services.phanLoai?.(tail, text).catch(() => undefined);
  const byOpenTopic = async (reason: TopicReason): Promise<TopicDecision> =>
    (await ask(classifierTail(state.cacTin, limits))) === false
      ? { cungChuDe: false, catBoi: reason }
      : stays;

  const silence = message.taiLuc - (state.tinCuoi?.taiLuc ?? message.taiLuc);
  if (silence >= limits.NGUONG_TACH_CHU_DE_PHUT * 60_000) return byOpenTopic("thoi_gian");
  if (text.length < limits.TIN_QUA_NGAN_KY_TU) return stays;

  const embed = await services.embed(text).catch(() => undefined);
  if (embed) {
    if (!state.trongTam) return { ...stays, embed };
    const similarity = topicSimilarity(embed, state.trongTam);
    if (similarity >= limits.NGUONG_LECH) return { ...stays, embed };
    const candidate = pickCandidateTopic(embed, similarity, state.ungVien, limits);
    if (candidate && (await ask(services.cuoiChuDeCua(candidate))) === true) {
      return { cungChuDe: false, catBoi: "noi_dung", chuDeUngVien: candidate, embed };
    }
    return { ...(await byOpenTopic("noi_dung")), embed };
  }
  if (ownText && sharesWords(ownText, state.cacTin, limits)) return stays;
  return byOpenTopic("noi_dung");
}

function pickCandidateTopic(
  embedding: readonly number[],
  openSimilarity: number,
  candidates: OpenTopicState["ungVien"],
  limits: TopicThresholds,
): string | undefined {
  let best: string | undefined;
  let bestSimilarity = openSimilarity + limits.BIEN_CHENH_T2B;
  for (const { chuDeId, trongTam } of candidates.slice(0, limits.UNG_VIEN_T2B_TOI_DA)) {
    const similarity = topicSimilarity(embedding, trongTam);
    if (best === undefined ? similarity >= bestSimilarity : similarity > bestSimilarity) {
      best = chuDeId;
      bestSimilarity = similarity;
    }
  }
  return best;
}

function sharesWords(
  text: string,
  messages: readonly TopicMessage[],
  limits: TopicThresholds,
): boolean {
  return messages
    .filter(message => message.vai === "user" && message.noiDung.trim())
    .slice(-10)
    .some(message => jaccardSimilarity(message.noiDung, text) >= limits.NGUONG_JACCARD);
}

/** The end of a topic as the classifier gets it: whole messages, oldest first. */
function classifierTail(messages: readonly TopicMessage[], limits: TopicThresholds): SpokenContext {
  const tail: SpokenContext = [];
  let budget = limits.NGAN_SACH_KY_TU_T3;
  for (const { vai, noiDung } of messages.slice(-limits.TIN_T3_TOI_DA).reverse()) {
    if (tail.length >= limits.TIN_T3_TOI_THIEU && noiDung.length > budget) break;
    budget -= noiDung.length;
    tail.unshift({ role: vai, content: noiDung });
  }
  return tail;
}
