/*
 * Answers three lookups: the update notice, read from `ban.json` on each request, a colleague
 * found by name, and a fixed web result that echoes the question. The first handler asks for no
 * sign-in and the second needs a session. The third takes any token that `accountOf` knows, so a
 * device key works there too.
 */
import { join } from "node:path";
import { readJsonOrNull } from "../../main/common/json-file.ts";
import { Refusal, type Route } from "../json-server.ts";
import { type Server, text } from "./server.ts";

/** What callers only ask: the newest version, a colleague's name, the web. */
export function lookUpRoutes(server: Server, folder: string): Record<string, Route> {
  return {
    // Whoever wants to offer an update puts the reply into this file.
    "GET /v1/tavri/ban": async () =>
      (await readJsonOrNull(join(folder, "ban.json"))) ?? { trangThai: "chua-cau-hinh" },

    "GET /v1/oskel-tra-nguoi": request => {
      server.signedIn(request);
      const wanted = (request.query.get("ten") ?? "").trim().toLowerCase();
      // A user name or e-mail address wins over display names; two people who share a display name
      // give `mohu` rather than a pick between them.
      const exact = server.store.find(wanted);
      const found = exact
        ? [exact]
        : server.store.accounts.filter(({ displayName }) => displayName.toLowerCase() === wanted);
      const [person, another] = found;
      if (another) return { ok: false, error: "mohu" };
      return person ? { ok: true, driveName: person.email } : { ok: false, error: "khong_co" };
    },

    "POST /v1/search/web": ({ bearer, body }) => {
      if (!server.accountOf(bearer))
        throw new Refusal(401, "sai_khoa", "Khoá không còn dùng được.");
      const query = text(body.query).trim();
      if (!query) throw new Refusal(400, "thieu_cau_hoi", "Thiếu nội dung cần tìm.");
      return {
        results: [
          {
            title: "Máy chủ trên máy này không tìm trên web",
            url: "https://www.korvo.example/",
            snippet: `Câu hỏi đã nhận: ${query}`,
          },
        ],
      };
    },
  };
}
