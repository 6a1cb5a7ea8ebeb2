/*
 * Hands the document modules their access to the account: a client, token getters, the search
 * address and a way to ask for sign-in. The getters read the session at each call, so a later
 * sign-in or sign-out takes effect without lending again.
 */
import { accountUrl } from "../../common/brand.ts";
import { readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import {
  setAccountClient,
  setDefaultTokenGetter,
  setLoginTrigger,
  setSearchBaseUrl,
  setSearchTokenGetter,
} from "../../docs-main/ai/index.ts";
import { createAccountAdapter } from "./adapter.ts";
import { readAccountApiKey } from "./ai-settings.ts";

/** Gives the documents' model and the searches what they need of the account. */
export function lendAccount(): void {
  configureSearch();
  setAccountClient(createAccountAdapter());
  setLoginTrigger(showAccountSettings);
}

function configureSearch(): void {
  setDefaultTokenGetter(() => readSession()?.accessToken ?? null);
  setSearchBaseUrl(accountUrl());
  setSearchTokenGetter(searchTokenForAccount);
}

/**
 * Null means signed out; a session without a valid account key throws instead, telling the user to
 * renew it.
 */
function searchTokenForAccount(): string | null {
  if (!readSession()) return null;
  const key = readAccountApiKey();
  if (!key) throw new Error('Thiếu khoá tìm kiếm KORVO. Mở Cài đặt rồi bấm "Cấp lại khoá".');
  return key;
}

/**
 * Does nothing when there is no main window.
 */
function showAccountSettings(): void {
  const window = shell.mainWindow;
  if (window?.isMinimized()) window.restore();
  window?.focus();
  window?.page.send("route:settings");
}
