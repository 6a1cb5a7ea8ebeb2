import type { WebSocket } from "ws";
import type { RoomInit } from "../../../../bridge/records/cowork-room.ts";
import { type Members, tell } from "./members.ts";
import type { Said } from "./protocol.ts";
import { TurnBook } from "./turn-book.ts";

/** Keeps the members' assistants out of each other's way: the turn book, and who is told of it. Refusals are thrown. */
export class SyncAssistant {
  readonly #members: Members;
  readonly #graceMs: number;
  readonly #book = new TurnBook();
  /** The connection that speaks for each client id. */
  readonly #speakers = new Map<string, WebSocket>();
  /** By the client id of those who have left and may come back. */
  readonly #graceTimers = new Map<string, NodeJS.Timeout>();
  #isOn = false;
  #issueOwner: WebSocket | undefined;

  constructor(members: Members, graceMs: number) {
    this.#members = members;
    this.#graceMs = graceMs;
  }

  /** What a joiner is told. */
  state(): Pick<RoomInit, "troLy" | "soLuong" | "vanDeMo"> {
    const soLuong = this.#isOn ? this.#book.snapshot() : [];
    return { troLy: this.#isOn, soLuong, vanDeMo: this.#book.vanDeMo };
  }

  switch(member: WebSocket, { bat }: Said<"tro-ly">): void {
    if (member !== this.#members.host) throw new Error("chỉ chủ phòng gạt Trợ lý đồng bộ");
    this.#isOn = bat;
    if (!bat) this.reset();
    this.#members.broadcast({ t: "tro-ly", bat });
    this.#publish();
  }

  /** A command in the chat begins a thread. */
  hear(member: WebSocket, { vai, id, cid, noiDung }: Said<"chat">): void {
    if (vai !== "lenh" || !this.#isOn || !id || !cid) return;
    // Begun anew, somebody else's thread would lose its turn while it edits.
    if (this.#book.thread(id)) this.#checkOwner(member, id, cid, "không phải chủ luồng");
    this.bind(cid, member);
    this.#book.dangKy(id, cid, this.#members.nameOf(member), noiDung);
    this.#publish();
  }

  askTurn(member: WebSocket, { id, khoi, cid }: Said<"xin-luot">): void {
    if (!this.#isOn) {
      tell(member, { t: "luot", id, ketQua: "cap" });
      return;
    }
    this.bind(cid, member);
    if (!this.#book.thread(id)) {
      this.#book.dangKy(id, cid, this.#members.nameOf(member), "(lượt bắt đầu ngoài panel)");
    }
    this.#checkOwner(member, id, cid, "không phải chủ luồng");
    tell(member, { t: "luot", id, ketQua: this.#book.xinLuot(id, khoi) });
    this.#publish();
  }

  returnTurn(member: WebSocket, { id, tomTat, cid }: Said<"tra-luot">): void {
    this.#checkOwner(member, id, cid, "không phải chủ luồng");
    this.#book.traLuot(id, tomTat);
    this.#publish();
  }

  raiseIssue(member: WebSocket, message: Said<"van-de">): void {
    const { id, luongId, cid, canhTranh, deXuat, khoi } = message;
    this.#checkOwner(member, luongId, cid, "chỉ chủ luồng được đăng ký vấn đề");
    if (this.#book.thread(luongId)?.trangThai === "xong") throw new Error("luồng đã kết thúc");
    const chu = this.#members.nameOf(member);
    this.#book.datVanDe({ id, luongId, cidChu: cid, chu, canhTranh, deXuat, khoi });
    this.#issueOwner = member;
    this.#publishIssue();
  }

  agree(member: WebSocket, { id }: Said<"dong-thuan">): void {
    if (this.#book.dongThuan(this.#members.nameOf(member)) !== "du") return;
    this.#members.broadcast({ t: "van-de-du", id });
    this.#publishIssue();
  }

  cancelIssue(member: WebSocket): void {
    if (!this.#book.vanDeMo || ![this.#issueOwner, this.#members.host].includes(member)) return;
    this.#book.huyVanDe();
    this.#publishIssue();
  }

  /** Lets a connection speak for a client id, unless a live one does. Who comes back in time keeps their threads. */
  bind(cid: string, member: WebSocket): void {
    clearTimeout(this.#graceTimers.get(cid));
    this.#graceTimers.delete(cid);
    if (!this.#speakers.has(cid)) this.#speakers.set(cid, member);
  }

  /** The threads of a member who has left are released after the time of grace. */
  depart(member: WebSocket, name: string): void {
    for (const [cid, speaker] of this.#speakers) {
      if (speaker !== member) continue;
      this.#speakers.delete(cid);
      this.#graceTimers.set(cid, setTimeout(() => this.#release(cid, name), this.#graceMs).unref());
    }
  }

  reset(): void {
    this.#book.reset();
    for (const timer of this.#graceTimers.values()) clearTimeout(timer);
    this.#graceTimers.clear();
  }

  #release(cid: string, name: string): void {
    this.#graceTimers.delete(cid);
    const issue = this.#book.vanDeMo;
    this.#book.khachRoi(cid, name);
    if (issue === this.#book.vanDeMo) this.#publish();
    else this.#publishIssue();
  }

  /** Client ids are known to all members: naming one is not enough while another connection speaks for it. */
  #checkOwner(member: WebSocket, id: string, cid: string, refusal: string): void {
    const speaker = this.#speakers.get(cid) ?? member;
    const isSamePerson = this.#members.nameOf(speaker) === this.#members.nameOf(member);
    if (this.#book.thread(id)?.cid !== cid || !isSamePerson) throw new Error(refusal);
  }

  #publishIssue(): void {
    this.#members.broadcast({ t: "van-de", vanDe: this.#book.vanDeMo });
    this.#publish();
  }

  /** Follows every change of the book: any of them may have freed a thread that waits. */
  #publish(): void {
    for (const { id, cid } of this.#book.capTiep()) {
      const owner = this.#speakers.get(cid);
      if (owner) tell(owner, { t: "luot", id, ketQua: "cap" });
    }
    this.#members.broadcast({ t: "so-luong", so: this.#book.snapshot() });
  }
}
