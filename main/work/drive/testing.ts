/** The account server and the Drive site of this computer, for tests. */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { startAccountServer } from "../../../services/account/index.ts";
import { startDriveServer } from "../../../services/drive/index.ts";
import { httpRequest } from "../../common/http.ts";
import { deleteSession, writeSession } from "../../common/session.ts";
import { createDriveClient, type DriveClient } from "./client/index.ts";
import { DRIVE_PARTITION } from "./sign-in.ts";

/**
 * Serves for more than one route: a login answers with a token or a challenge, the ticket route
 * with veDayDu.
 */
type Reply = { token: string; challenge?: string; veDayDu: string };

/** Starts both servers and a fresh desktop shell that knows their addresses. */
export async function startServices() {
  const folder = mkdtempSync(join(tmpdir(), "tavri-drive-"));
  const codes: string[] = [];
  const accounts = await startAccountServer({
    folder: join(folder, "account"),
    // Codes for other purposes are left out, because tokenOf takes the last one in the list as its
    // own. Logins that need a code must therefore run one after another.
    deliver: ({ code, about }) => void (about === "sign-in code" && codes.push(code)),
  });
  // Kept for mendNetwork, which starts the site again on the same folder.
  const settings = { folder: join(folder, "drive"), accountOf: accounts.accountOf };
  let drive = await startDriveServer(settings);
  // These hold for the whole process, so a second call points everything at its own servers.
  process.env.TAVRI_ACCOUNT_URL = accounts.url;
  process.env.TAVRI_DRIVE_URL = drive.url;
  const platform = memoryPlatform({ folder: join(folder, "computer") });
  usePlatform(platform);
  // Sign-in and the session's client both fetch through this partition, so the cookie from the
  // entry goes along with the later calls.
  platform.partitions.byName(DRIVE_PARTITION).fetch = fetchWithCookies();

  const passwordOf = (user: string) => accounts.samples.find(each => each.user === user)?.password;

  async function tokenOf(user: string): Promise<string> {
    const ask = async (path: string, json: object) =>
      (await httpRequest(`${accounts.url}/v1/auth/${path}`, { json })).json as Reply;
    const { token, challenge } = await ask("login", { username: user, password: passwordOf(user) });
    // Without a token the login has asked for a second step, which takes the challenge together
    // with the delivered code.
    return token ?? (await ask("login/mfa", { challenge, code: codes.at(-1) })).token;
  }

  return {
    platform,
    folder,
    accountOf: accounts.accountOf,
    passwordOf,
    /** The site as it runs now; another object after `cutNetwork` and `mendNetwork`. */
    get site() {
      // A getter, since mendNetwork assigns a new server and a plain property would go on showing
      // the closed one.
      return drive;
    },
    async signIn(user = "lan.nguyen"): Promise<void> {
      const accessToken = await tokenOf(user);
      // Stores only the account's session. The Drive site is entered later, by the first call that
      // needs it.
      writeSession({
        kind: "korvo-session",
        accessToken,
        siteUrl: accounts.url,
        user,
        fullName: user,
        email: null,
        school: "THPT Sao Mai",
        mode: "org",
        roleLabel: "",
      });
    },
    signOut: deleteSession,
    /** Another computer, on which somebody works with the same Drive. */
    async elsewhere(user = "minh.tran"): Promise<DriveClient> {
      const headers = { Authorization: `Bearer ${await tokenOf(user)}` };
      const ticket = await httpRequest(`${accounts.url}/v1/ve-drive`, {
        headers,
        json: { may: "b" },
      });
      // Its own cookie keeps this user apart from the one in the platform's partition, so both can
      // be signed in at once.
      const send = fetchWithCookies();
      const { veDayDu } = ticket.json as Reply;
      const entry = await send(
        `${drive.url}/api/method/korvo_drive.api.ve_drive.vao?ve=${veDayDu}`,
      );
      const { message } = (await entry.json()) as { message: { csrf_token: string } };
      return createDriveClient({
        site: drive.url,
        // The token comes after the caller's headers and so wins over one of the same name.
        fetch: (address, init) =>
          send(address, {
            ...init,
            headers: { ...init.headers, "X-Frappe-CSRF-Token": message.csrf_token },
          }),
      });
    },
    /** Lets something happen while the site's next reply to a method is on its way. */
    duringCall(method: string, happen: () => unknown): void {
      const partition = platform.partitions.byName(DRIVE_PARTITION);
      const { fetch } = partition;
      partition.fetch = async (address, init) => {
        // The site has answered before happen runs, yet the caller has not heard of it. Calls to
        // other addresses pass through and leave the trap set.
        const reply = await fetch(address, init);
        if (address.includes(method)) {
          // Put back first, so that calls which happen makes to the same method are not caught
          // again.
          partition.fetch = fetch;
          await happen();
        }
        return reply;
      };
    },
    /** What another start of the application does: it remembers only what lies on the disk. */
    async restarted() {
      // Modules imported from here on are evaluated anew, so state such as the waiting map in
      // unsent.ts begins empty. The imports must come after this line.
      vi.resetModules();
      const current = await import("../../../platform/current.ts");
      // The new copy of the module knows no platform yet. It gets the same one, whose folder holds
      // what the earlier run left.
      current.usePlatform(platform);
      const [{ sendLeftOver }, { tellOfLeftUploads }] = await Promise.all([
        import("./unsent.ts"),
        import("./uploads.ts"),
      ]);
      return { sendLeftOver, tellOfLeftUploads };
    },
    cutNetwork: () => drive.close(),
    async mendNetwork(): Promise<void> {
      // The old port keeps the address in TAVRI_DRIVE_URL and in existing clients valid.
      drive = await startDriveServer({ ...settings, port: Number(new URL(drive.url).port) });
    },
    async close(): Promise<void> {
      await Promise.all([accounts.close(), drive.close()]);
    },
  };
}

/** A fetch that keeps the cookies it is given. */
function fetchWithCookies(): typeof fetch {
  let cookie = "";
  return async (address, init) => {
    // The headers must be a plain object: spreading a Headers instance would yield none of its
    // entries.
    const response = await fetch(address, { ...init, headers: { ...init?.headers, cookie } });
    // Only the first cookie of a reply is kept, without its attributes: "a=1; Path=/" becomes
    // "a=1". A reply that sets none leaves the earlier one in place.
    cookie = response.headers.getSetCookie()[0]?.split(";")[0] ?? cookie;
    return response;
  };
}
