/** The notes site on this computer: notes, tasks, check-in, leave, messages, forum and groups of each school. */
import { createHash, randomBytes } from "node:crypto";
import { join } from "node:path";
import { type JsonRequest, Refusal, type Route, serveJson } from "../json-server.ts";
import { keptIn } from "../kept.ts";
import type { LocalAccount, RunningService, ServiceSettings } from "../service.ts";
import type { Caller } from "./method.ts";
import { attendance } from "./methods/attendance.ts";
import { people } from "./methods/people.ts";
import { talk } from "./methods/talk.ts";
import { work } from "./methods/work.ts";
import { newOrganisation, newPerson, type Organisation, type Person } from "./records.ts";
import { sampleSchool } from "./samples.ts";

/**
 * The keys become the paths of the routes, so a name used in two of these groups would keep only
 * the later one.
 */
const methods = { ...people, ...work, ...attendance, ...talk };
/** A photo from a camera, as text. */
const maxBodyBytes = 16_000_000;

const fingerprint = (token: string) => createHash("sha256").update(token).digest("hex");

export async function startRillaSite(settings: ServiceSettings): Promise<RunningService> {
  // One array in memory, shared by all routes and changed in place; a change reaches the store
  // only through `save`.
  const { data: organisations, save } = await keptIn(join(settings.folder, "rilla.json"), () => [
    sampleSchool(),
  ]);

  /** A new key and secret for an account; those it had before no longer count. */
  async function enter({ query }: JsonRequest) {
    const account = settings.accountOf(query.get("ve") ?? "");
    // Returned as a normal message with `ok` false, not thrown as a refusal.
    if (!account) return { message: { ok: false, thong_diep: "Vé vào Fennik đã hết hạn." } };
    const person = personOf(account, organisations);
    const [api_key, api_secret] = [8, 24].map(length => randomBytes(length).toString("hex"));
    // Taken over the whole header that the client will send, "token key:secret", so callerOf can
    // hash the header as it comes. A person has one fingerprint, and writing it ends the pair
    // before.
    person.token = fingerprint(`token ${api_key}:${api_secret}`);
    await save();
    return { message: { ok: true, user: person.user, api_key, api_secret } };
  }

  function callerOf({ authorization }: JsonRequest): Caller {
    const token = fingerprint(authorization);
    for (const org of organisations) {
      // A person who has never entered has no token, and so matches no header.
      const me = org.people.find(person => person.token === token);
      if (me) return { org, me };
    }
    throw new Refusal(401, "AuthenticationError", "Guest");
  }

  const routes: Record<string, Route> = { "GET /api/method/rilla.api.ve_fennik.vao": enter };
  for (const [name, { run, writes }] of Object.entries(methods)) {
    routes[`POST /api/method/${name}`] = async request => {
      // The caller is found before the arguments are looked at. A method that throws skips the
      // save, so it should make its checks before it changes anything. Its result is not awaited:
      // methods have to be synchronous.
      const message = run(callerOf(request), request.body);
      if (writes) await save();
      return { message };
    };
  }
  return serveJson(routes, settings.port, maxBodyBytes);
}

/** Made at the first visit. Whoever comes first from a school, or has none, is an administrator. */
function personOf(
  { email, fullName, school }: LocalAccount,
  organisations: Organisation[],
): Person {
  // Someone without a school gets an organisation named after their email, and is its
  // administrator.
  const name = school ?? email;
  const known = organisations.find(org => org.name === name);
  const org = known ?? newOrganisation(name);
  if (!known) organisations.push(org);
  let person = org.people.find(({ user }) => user === email);
  if (!person) {
    // `known` was looked up before the push, so it still tells whether the organisation was there
    // before this visit.
    person = newPerson(email, fullName, known ? "Rilla User" : "Rilla Admin");
    org.people.push(person);
  }
  return person;
}
