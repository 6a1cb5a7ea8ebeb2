/**
 * Learn on this computer: the server that sends parents their codes, and the teachers' routes, which answer
 * under the account server's address. No pupil's device talks to it: the only submissions are the samples.
 */
import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { z } from "zod";
import { CODE_SECONDS, Codes } from "../account/codes.ts";
import type { Letter } from "../account/server.ts";
import { type JsonRequest, Refusal, type Route, serveJson, valid } from "../json-server.ts";
import { keptIn } from "../kept.ts";
import type { RunningService, ServiceSettings } from "../service.ts";
import { type Consent, subject } from "./records.ts";
import { sampleClasses } from "./samples.ts";
import { type SignedIn, teacherRoutes } from "./teacher-routes.ts";

export interface LearnSettings extends Omit<ServiceSettings, "accountOf"> {
  /** Gets the codes that the real server sends to a phone; the terminal does when absent. */
  readonly deliver?: (letter: Letter) => void;
}

export interface LearnServer extends RunningService {
  readonly teacherRoutes: (signedIn: SignedIn) => Record<string, Route>;
}

const phone = z
  .string()
  .transform(typed => typed.replace(/[\s.-]/g, "").replace(/^0/, "+84"))
  .pipe(z.string().regex(/^\+84\d{9}$/));

export async function startLearnServer({
  folder,
  port,
  deliver = printLetter,
}: LearnSettings): Promise<LearnServer> {
  const store = await keptIn(join(folder, "learn.json"), sampleClasses);
  const codes = new Codes<Consent>();
  const tickets = new Codes<Consent>();

  function phoneOf({ body }: JsonRequest): string {
    const { data } = phone.safeParse(body.phone);
    if (!data) throw new Refusal(400, "so_khong_hop_le", "Số điện thoại không hợp lệ.");
    return data;
  }

  const running = await serveJson(
    {
      "POST /v1/gv/xin-ma": request => {
        const consent = {
          phone: phoneOf(request),
          ...valid(z.object({ mon: subject }), request.body),
        };
        deliver({
          to: consent.phone,
          code: codes.issue(consent.phone, consent),
          about: "a parent's code",
        });
        return { hanGiay: CODE_SECONDS };
      },
      "POST /v1/gv/xac-nhan": request => {
        const consent = codes.redeem(phoneOf(request), request.body.code);
        const viewToken = randomBytes(24).toString("base64url");
        tickets.issue(viewToken, consent);
        return { viewToken, mon: consent.mon };
      },
    },
    port,
  );
  return {
    ...running,
    teacherRoutes: signedIn => teacherRoutes(store, signedIn, ticket => tickets.take(ticket)),
  };
}

function printLetter({ to, code, about }: Letter): void {
  console.log(`[learn] to ${to}: ${code} (${about})`);
}
