/*
 * Connects the appearance channels to the stored mode and pictures. The user and the main window
 * are looked up at each request, so a later sign-in or a new window counts without registering
 * again.
 */
import { answer } from "../../common/channels.ts";
import { readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import { chooseAvatar } from "./choose-avatar.ts";
import { appearanceState, avatarOfUser, setThemeMode } from "./store.ts";

export { applyStoredTheme } from "./store.ts";

/** Answers the channels of the colour mode and the profile picture. */
export function registerAppearanceChannels(): void {
  const avatar = () => avatarOfUser(readSession()?.user);
  // Gives what the mode comes to, light or dark, never "system".
  answer("app:get-theme", () => appearanceState().hien);
  answer("giao-dien:doc", () => ({ ...appearanceState(), avatar: avatar() }));
  answer("giao-dien:dat", (_, mode) => setThemeMode(mode));
  answer("giao-dien:avatar", avatar);
  answer("giao-dien:chon-avatar", () => chooseAvatar(shell.mainWindow, readSession()?.user));
}
