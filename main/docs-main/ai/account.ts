/** What the shell lends of the account. */
import type { AccountStatus, AiProviderConfig } from "../../../bridge/records/ai.ts";

interface AccountClient {
  hasAccount(): boolean;
  /** Fails when nobody is signed in. */
  getAccessToken(): Promise<string>;
  me(): Promise<{ email: string | null; plan: string; quota?: { tokensRemaining: number } }>;
}

let account: AccountClient | undefined;
let loginTrigger: (() => void) | undefined;

export function setAccountClient(client: AccountClient): void {
  account = client;
}

/** Names what leads the user to the sign-in. */
export function setLoginTrigger(trigger: () => void): void {
  loginTrigger = trigger;
}

/** False when there is no way to the sign-in. */
export function triggerLogin(): boolean {
  loginTrigger?.();
  return loginTrigger !== undefined;
}

/** The gateway takes the account's token where other providers take a key. */
export async function withAccountToken(
  provider: string,
  config: AiProviderConfig,
): Promise<AiProviderConfig> {
  if (provider !== "dunmo" || config.apiKey || !account) return config;
  return { ...config, apiKey: await account.getAccessToken().catch(() => "") };
}

export async function accountStatus(withDetails: boolean): Promise<AccountStatus> {
  if (!account?.hasAccount()) return { loggedIn: false };
  const me = withDetails && (await account.me().catch(() => undefined));
  if (!me) return { loggedIn: true };
  const { email, plan, quota } = me;
  return { loggedIn: true, email, plan, ...(quota && { tokensRemaining: quota.tokensRemaining }) };
}
