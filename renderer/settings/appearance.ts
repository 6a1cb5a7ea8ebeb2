/*
 * Holds the theme and picture for the settings, read from the main process when the hook mounts
 * and again for another user. A chosen theme shows in the state at once and is applied to the page
 * after the answer; a chosen picture shows only when it has come back.
 */
import { useEffect, useState } from "react";
import type { ThemeMode } from "../../bridge/records/index.ts";
import { announceAvatar } from "../account/index.ts";
import { tavri } from "../bridge.ts";
import { applyTheme } from "../theme.ts";

export interface Appearance {
  theme: ThemeMode | undefined;
  chooseTheme(theme: ThemeMode): Promise<void>;
  avatar: string | undefined;
  chooseAvatar(): Promise<void>;
}

/** The theme and picture that the main process keeps for a user. */
export function useAppearance(user: string): Appearance {
  const [theme, setTheme] = useState<ThemeMode>();
  const [avatar, setAvatar] = useState<string>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has another picture
  useEffect(() => {
    // Cleared by the cleanup, so a late answer for the previous user changes neither the state nor
    // the page.
    let wanted = true;
    tavri()
      ?.giaoDien.doc()
      .then(
        appearance => {
          if (!wanted) return;
          setTheme(appearance.cheDo);
          setAvatar(appearance.avatar ?? undefined);
          applyTheme(appearance);
        },
        () => {},
      );
    return () => {
      wanted = false;
    };
  }, [user]);

  return {
    theme,
    async chooseTheme(choice) {
      setTheme(choice);
      const answer = await tavri()
        ?.giaoDien.dat(choice)
        .catch(() => undefined);
      // Without an answer the page still follows the choice: "dark" gives dark, and anything else
      // gives light.
      applyTheme(answer ?? { cheDo: choice, hien: choice === "dark" ? "dark" : "light" });
    },
    avatar,
    async chooseAvatar() {
      const picture = await tavri()
        ?.giaoDien.chonAvatar()
        .catch(() => null);
      // No picture, or a failed call, leaves the present one in place and announces nothing.
      if (!picture) return;
      setAvatar(picture);
      announceAvatar();
    },
  };
}
