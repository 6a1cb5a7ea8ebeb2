import { Refusal, type Route } from "../json-server.ts";
import { field, type Server } from "./server.ts";

/** What each key may still spend, in dong. This server charges nothing. */
const BALANCE = 100_000;

/** The keys by which an account's devices use the assistant without a session. */
export function keyRoutes(server: Server): Record<string, Route> {
  return {
    "POST /v1/khoa-korvo": async request => {
      const account = server.signedIn(request);
      const { key, ...device } = await server.store.issueKey(
        account,
        field(request.body.may, "may"),
      );
      return { khoaDayDu: key, khoa: { ...device, soDuVnd: BALANCE } };
    },

    "GET /v1/khoa-korvo": request => ({
      khoa: server.store
        .keysOf(server.signedIn(request))
        .map(key => ({ ...key, soDuVnd: BALANCE })),
    }),

    "DELETE /v1/khoa-korvo": async request => {
      const { user } = server.signedIn(request);
      const prefix = request.query.get("prefix");
      const may = request.query.get("may");
      const removed = server.store.removeKeys(
        user,
        key => key.prefix === prefix || key.may === may,
      );
      if (!removed) throw new Refusal(404, "khong_co_khoa", "Không có khoá này.");
      await server.store.save();
    },
  };
}
