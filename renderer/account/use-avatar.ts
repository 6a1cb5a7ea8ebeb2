import { useEffect, useState } from "react";
import { tavri } from "../bridge.ts";

/** Tells the page that the user has another picture. */
const avatarEvent = "tavri-avt";

export function announceAvatar(): void {
  window.dispatchEvent(new Event(avatarEvent));
}

/** The user's picture as a data address, or none. */
export function useAvatar(user: string): string | undefined {
  const [avatar, setAvatar] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has another picture
  useEffect(() => {
    let wanted = true;
    const read = async () => {
      const picture = await tavri()
        ?.giaoDien.avatar()
        .catch(() => null);
      if (wanted) setAvatar(picture ?? undefined);
    };
    void read();
    window.addEventListener(avatarEvent, read);
    return () => {
      wanted = false;
      window.removeEventListener(avatarEvent, read);
    };
  }, [user]);
  return avatar;
}
