import type { TopicReason } from "../../../bridge/records/chat.ts";

/** What a turn's message needs to be stored once its answer is there. */
export interface PendingTopicTurn {
  readonly chu_de_id: string;
  /** The message opens its topic. */
  readonly mo_chu_de: boolean;
  readonly cat_boi?: TopicReason;
  readonly taiLuc: number;
  readonly tinUserId: string;
  readonly noiDung: string;
  readonly tenTep: readonly string[];
  /** The gateway has declared a new topic. */
  readonly khaiChuDeMoi?: true;
}

const limit = 200;

/** The turns under way by request id. Turns that never end fall out when many newer ones have come. */
export class PendingTurns {
  readonly #turns = new Map<string, PendingTopicTurn>();

  add(requestId: string, turn: PendingTopicTurn): void {
    this.#turns.set(requestId, turn);
    const [oldest] = this.#turns.keys();
    if (this.#turns.size > limit && oldest !== undefined) this.#turns.delete(oldest);
  }

  change(requestId: string, change: Partial<PendingTopicTurn>): void {
    const turn = this.#turns.get(requestId);
    if (turn) this.#turns.set(requestId, { ...turn, ...change });
  }

  take(requestId: string): PendingTopicTurn | undefined {
    const turn = this.#turns.get(requestId);
    this.#turns.delete(requestId);
    return turn;
  }

  holdsMessage(id: string): boolean {
    return this.#turns.values().some(turn => turn.tinUserId === id);
  }
}
