import { type JsonRequest, type Route, serveJson } from "../json-server.ts";
import type { LocalAccount, RunningService, ServiceSettings } from "../service.ts";
import { keyRoutes } from "./keys.ts";
import { lookUpRoutes } from "./look-ups.ts";
import { meetingRoutes } from "./meetings.ts";
import { passwordRoutes } from "./passwords.ts";
import { profileRoutes } from "./profile.ts";
import { registrationRoutes } from "./registration.ts";
import { prepareSamples, type SampleAccount } from "./samples.ts";
import { type Letter, Server } from "./server.ts";
import { signInRoutes } from "./sign-in.ts";
import { AccountStore } from "./store.ts";
import { ticketRoutes } from "./tickets.ts";

export interface AccountServerSettings extends Omit<ServiceSettings, "accountOf"> {
  /** Gets the codes that the real server mails; the terminal does when absent. */
  readonly deliver?: (letter: Letter) => void;
  /** Routes of other services that answer under this address. `signedIn` refuses a request without a session. */
  readonly moreRoutes?: (
    signedIn: (request: JsonRequest) => { user: string; displayName: string },
  ) => Record<string, Route>;
}

export interface AccountServer extends RunningService {
  /** What the other local services ask about the tokens they are shown. */
  readonly accountOf: (token: string) => LocalAccount | undefined;
  /** Accounts that can be signed in to at once, for the terminal. */
  readonly samples: readonly SampleAccount[];
}

/** Starts the account server: sign-in, keys, meetings, and who a token belongs to. */
export async function startAccountServer(settings: AccountServerSettings): Promise<AccountServer> {
  const store = await AccountStore.open(settings.folder);
  const samples = await prepareSamples(store);
  const server = new Server(store, settings.deliver ?? printLetter);
  const running = await serveJson(
    {
      ...signInRoutes(server),
      ...registrationRoutes(server),
      ...passwordRoutes(server),
      ...profileRoutes(server),
      ...keyRoutes(server),
      ...ticketRoutes(server),
      ...meetingRoutes(server),
      ...lookUpRoutes(server, settings.folder),
      ...settings.moreRoutes?.(request => server.signedIn(request)),
    },
    settings.port,
  );
  return { ...running, samples, accountOf: token => server.accountOf(token) };
}

function printLetter({ to, code, about }: Letter): void {
  console.log(`[account] to ${to}: ${code} (${about})`);
}
