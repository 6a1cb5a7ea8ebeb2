import { withDrive } from "./session.ts";

/** Lets a colleague write to a file before working on it together. Fails with the site's reason. */
export async function shareForCowork(entity: string, user: string): Promise<void> {
  await withDrive(client =>
    client.request("korvo_drive.api.share.set", {
      entity,
      target_type: "user",
      target: user,
      level: "write",
    }),
  );
}
