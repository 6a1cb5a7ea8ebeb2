/*
 * Builds a `LearnSource` whose methods turn into requests over the bridge and whose replies pass
 * through `dataOf`, which unwraps the data or throws. What is read then goes through the
 * `records.ts` readers, so callers get plain records or a rejected promise.
 */
import type { MainBridge } from "../../../bridge/main.ts";
import type { ServiceReply } from "../../../bridge/records/work.ts";
import { recordOf, stringOf } from "../../../main/common/loose-values.ts";
import {
  toLearnCatalogPage,
  toLearnClassDetail,
  toLearnClassList,
  toLearnProgress,
  toLearnSubmissionDetail,
  toLearnSubmissionList,
} from "./records.ts";
import type { LearnSource } from "./source.ts";

const learnPageSize = 2000;

/**
 * Leaves out null fields only: a score of 0 or an empty text is still sent.
 */
const given = (fields: object) => Object.entries(fields).filter(([, value]) => value !== null);

/**
 * The teacher's real classes, through the main process. `onRefused` hears that the account's session does not count, and
 * `requireUser` fails when that is not hers any more.
 */
export function serverSource(
  bridge: MainBridge["learn"],
  onRefused: () => void,
  requireUser: () => void,
): LearnSource {
  // The user is checked anew at each request, as another may have signed in since the source was
  // built. Being async, it turns a throw from `requireUser` into a rejection.
  const ask: typeof bridge.goi = async call => {
    requireUser();
    return bridge.goi(call);
  };
  function dataOf(reply: ServiceReply): unknown {
    if (reply.ok) return reply.data;
    // The refusal is reported and the error still thrown, so the caller's own failure handling
    // runs as well.
    if (reply.status === 401) onRefused();
    throw new Error(reply.error);
  }
  const get = (duong: string) => ask({ method: "GET", duong }).then(dataOf);
  const post = (duong: string, fields: object) =>
    ask({ method: "POST", duong, than: Object.fromEntries(given(fields)) }).then(dataOf);
  return {
    dsLop: () => get("/v1/learn-lop").then(toLearnClassList),
    chiTiet: id => get(`/v1/learn-lop/${id}`).then(toLearnClassDetail),
    tienDo: id => get(`/v1/learn-bai-giao/${id}/tien-do`).then(toLearnProgress),
    taiDsNop: id => get(`/v1/learn-bai-giao/${id}/bai-nop`).then(toLearnSubmissionList),
    moBaiNop: id => get(`/v1/learn-bai-nop/${id}`).then(toLearnSubmissionDetail),
    taiKhoaBai({ khoi, mon, monLop, q }, offset) {
      const parts = Object.entries({
        khoi,
        mon,
        monLop,
        q: q.trim(),
        gioiHan: learnPageSize,
        offset,
      });
      // Empty filters are dropped, and so is an offset of 0: the first page is asked for without
      // one, the next with, say, `offset=2000`.
      const query = new URLSearchParams(
        parts.filter(([, value]) => value).map(part => part.map(String)),
      );
      return get(`/v1/learn-khoa-bai?${query}`).then(toLearnCatalogPage);
    },

    taoLop: lop => post("/v1/learn-lop", lop),
    botHocSinh: (id, studentId) =>
      ask({ method: "DELETE", duong: `/v1/learn-lop/${id}/hoc-sinh/${studentId}` }).then(dataOf),
    giaoBai: (id, work) => post(`/v1/learn-lop/${id}/bai-giao`, work),
    chamBai: (id, grade) => post(`/v1/learn-bai-nop/${id}/cham`, grade),

    xinMa: (phone, mon) => bridge.ve({ buoc: "xin-ma", phone, mon }).then(dataOf),
    async xacNhanMa(phone, code) {
      const ticket = stringOf(
        recordOf(dataOf(await bridge.ve({ buoc: "xac-nhan", phone, code }))).viewToken,
      );
      // An empty ticket stops here with a message, before `themHocSinh` could post it as `veXem`.
      if (!ticket) throw new Error("Máy chủ không trả về vé xem — không thêm em vào lớp được.");
      return ticket;
    },
    themHocSinh: (id, veXem) => post(`/v1/learn-lop/${id}/hoc-sinh`, { veXem }),
  };
}
