/*
 * Runs the parent's and the teacher's side as two servers over one store, and follows a consent
 * from code to ticket to class. A fresh folder makes the store start from the samples, whose
 * counts the expectations rely on. The steps share that state, so their order matters.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { httpRequest } from "../../main/common/http.ts";
import { serveJson } from "../json-server.ts";
import { startLearnServer } from "./index.ts";

test("a teacher sees her own classes, and a pupil's work only by a ticket of that subject, once", async ({
  onTestFinished,
}) => {
  const codes: string[] = [];
  const learn = await startLearnServer({
    folder: mkdtempSync(join(tmpdir(), "tavri-learn-")),
    deliver: ({ code }) => void codes.push(code),
  });
  // The bearer token itself serves as the user name, so a request acts for a teacher by naming
  // her.
  const teachers = await serveJson(
    learn.teacherRoutes(({ bearer }) => ({ user: bearer, displayName: bearer })),
  );
  onTestFinished(async () => void (await Promise.all([learn.close(), teachers.close()])));
  const ask = (path: string, json?: object, user = "lan.nguyen") =>
    httpRequest(`${teachers.url}/v1/${path}`, {
      json,
      headers: { Authorization: `Bearer ${user}` },
    });
  // Takes the last entry of the list; for assignments that is the overdue one, which all five
  // sample pupils handed in.
  const firstId = async (path: string, list: string) =>
    ((await ask(path)).json as Record<string, { id: number }[]>)[list]?.at(-1)?.id;
  async function ticket(mon: string) {
    // Built like the samples' numbers for grade 10 and index 3, the pupil whose consent has
    // lapsed.
    const phone = "+84100001003";
    await httpRequest(`${learn.url}/v1/gv/xin-ma`, { json: { phone, mon } });
    const { json } = await httpRequest(`${learn.url}/v1/gv/xac-nhan`, {
      json: { phone, code: codes.at(-1) },
    });
    return { veXem: (json as { viewToken: string }).viewToken };
  }

  const lop = `learn-lop/${await firstId("learn-lop", "lop")}`;
  const roll = `learn-bai-giao/${await firstId(lop, "baiGiao")}/bai-nop`;
  const handedIn = async () => (await ask(roll)).text.match(/"nopLuc"/g)?.length;
  for (const path of [lop, roll])
    expect((await ask(path, undefined, "minh.tran")).status).toBe(404);
  // Five are stored; the one without consent is held back.
  expect(await handedIn()).toBe(4);

  expect((await ask(`${lop}/hoc-sinh`, await ticket("ngoai-ngu"))).status).toBe(403);
  const right = await ticket("toan");
  expect((await ask(`${lop}/hoc-sinh`, right)).status).toBe(200);
  expect((await ask(`${lop}/hoc-sinh`, right)).status).toBe(400);
  // The ticket renewed the consent, so the stored fifth submission shows again.
  expect(await handedIn()).toBe(5);
});
