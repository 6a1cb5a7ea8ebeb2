/*
 * Connects the channels of the main page to the Drive functions and starts the background upkeep
 * of open copies. Handlers that need the site mostly go through withDrive, which hands them a
 * client, and put the outcome into the reply form that their channel uses. Channels for
 * administration and usage answer with fixed values and never ask the site. Registration also
 * starts a timer and a quit listener, so a second call would double both.
 */
import type { DriveResult } from "../../../bridge/records/work.ts";
import { platform } from "../../../platform/current.ts";
import { answer } from "../../common/channels.ts";
import { sendBeforeQuit } from "./before-quit.ts";
import { browseDrive } from "./browse.ts";
import { readCopy } from "./cached-copies.ts";
import type { DriveClient } from "./client/index.ts";
import { createFolderInPersonal } from "./folders.ts";
import { openPathOfEntity, renewLocks, tellOfReplaced } from "./open-files.ts";
import { openIntoCache } from "./open-into-cache.ts";
import { renewCopies } from "./renew-copies.ts";
import { done, resultOf } from "./results.ts";
import { ensureDriveSession, NotReadyError, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { noUsage, readDetails, readStatus } from "./status.ts";
import { downloadFile, pickFiles } from "./transfers.ts";
import { sendLeftOver, sendWaiting } from "./unsent.ts";
import { uploadFile } from "./uploads.ts";
import { saveOpenCopy } from "./versions.ts";
import { registerWhereabouts } from "./whereabouts.ts";

const heartbeatMs = 120_000;

/** The desktop client does not administer the site. */
const refused = { ok: false } as const;
/**
 * Given as an ordinary reply and not thrown, so the page gets the reason along with the 403.
 */
const notAllowed: DriveResult<never> = {
  ok: false,
  loi: { ma: 403, viSao: "khong-du-quyen" },
};

/** Answers the Drive channels of the main page and keeps open files locked and sent. Called once, during load. */
export function registerDriveIpc(): void {
  registerWhereabouts();
  // The first round comes two minutes after registration, not at once. Nothing waits for the two
  // promises, so a slow round does not hold up the next, and unref keeps the timer from holding
  // the process open.
  setInterval(() => {
    renewLocks();
    void sendWaiting();
    void renewCopies();
  }, heartbeatMs).unref();
  // What an earlier run left unsent goes out once the application is ready, without delaying the
  // registration below.
  void platform.app.ready.then(sendLeftOver);
  sendBeforeQuit();

  answer("drive:trang-thai", readStatus);
  // The user is passed on because toDriveItem gives full rights only to rows whose owner equals
  // it.
  answer("drive:duyet", (_page, query) =>
    withDrive((client, user) => browseDrive(client, query, user)),
  );
  answer("drive:chi-tiet", (_page, id) =>
    withDrive((client, user) => readDetails(client, id, user)),
  );

  answer("drive:tao-thu-muc", (_page, { ten, chaId }) =>
    resultOf(async () => ({
      id: await withDrive(client => createFolderInPersonal(client, ten, chaId)),
    })),
  );
  answer("drive:doi-ten", (_page, { mucId, ten }) =>
    done(() => withDrive(client => client.drive.rename(mucId, ten))),
  );
  answer("drive:vao-thung-rac", (_page, id) =>
    done(() => withDrive(client => client.drive.trash([id]))),
  );
  answer("drive:khoi-phuc", (_page, id) =>
    done(() => withDrive(client => client.drive.restore([id]))),
  );
  answer("drive:xoa-han", (_page, id) =>
    done(() => withDrive(client => client.drive.deleteForever([id]))),
  );
  // This channel answers with a bare ok flag. NotReadyError is passed on so that a missing session
  // is not mistaken for a refused change; other errors become ok: false.
  answer("drive:yeu-thich", (_page, { mucId, bat }) =>
    succeeded(client => client.drive.setFavourite([{ name: mucId, is_favourite: bat }])).catch(
      error => {
        if (error instanceof NotReadyError) throw error;
        return { ok: false };
      },
    ),
  );

  answer("drive:tai-xuong", (_page, id) => resultOf(() => downloadFile(id)));
  answer("drive:tai-len", (page, file) => done(() => uploadFile(page, file)));
  answer("drive:chon-tep", pickFiles);

  answer("drive:nhan-khoa", (_page, id) =>
    done(() => withDrive(client => client.openEntity(id, driveClientId(), "write"))),
  );
  answer("drive:nho-khoa", (_page, id) =>
    done(() => withDrive(client => client.release(id, driveClientId()))),
  );
  // Any intent other than "read", also a missing one, opens the file for writing.
  answer("drive:mo-tep", (_page, id, intent) =>
    resultOf(() => openIntoCache(id, intent === "read" ? "read" : "write")),
  );
  answer("drive:ghi-ban", (_page, { mucId, duongDan, expectedModified }) => {
    // A path given by the page goes first; otherwise the entity must be open here. With neither,
    // the reply is the 403 and nothing is saved.
    const path = duongDan ?? openPathOfEntity(mucId);
    return path ? done(() => saveOpenCopy(path, mucId, expectedModified ?? null)) : notAllowed;
  });
  answer("drive:khoi-phuc-ban", (_page, { mucId, so }) =>
    done(async () => {
      // The site must have restored the version before anyone is told; if this throws, the open
      // copy is left as it was. A file that is not open here needs no notice, so its record is not
      // even read.
      await withDrive(client => client.restoreVersion(mucId, so, driveClientId()));
      const copy = openPathOfEntity(mucId) && (await readCopy(mucId));
      if (copy) tellOfReplaced(copy);
    }),
  );

  // Every level but "chi-xem" may write, and only "toan-quyen" may share on: "toan-quyen" sends
  // write 1 and share 1, "chi-xem" sends 0 and 0, and another level sends 1 and 0.
  answer("drive:chia-se", (_page, { mucId, loai, id, muc }) =>
    done(() =>
      withDrive(client =>
        client.request("korvo_drive.api.share.set", {
          entity: mucId,
          ...(loai === "nguoi" ? { user: id } : { team: id }),
          read: 1,
          write: muc === "chi-xem" ? 0 : 1,
          share: muc === "toan-quyen" ? 1 : 0,
        }),
      ),
    ),
  );
  // Unlike the favourites channel, this one turns every failure into ok: false, NotReadyError
  // included.
  answer("drive:link", (_page, { mucId, bat }) =>
    succeeded(client =>
      client.request(`korvo_drive.api.share.${bat ? "link" : "unlink"}`, { entity: mucId }),
    ).catch(() => ({ ok: false })),
  );

  answer("drive:danh-ba", () => ({ nguoi: [], nhom: [] }));
  answer("drive:luu-tru", () => ({
    dungLuong: noUsage,
    soTep: 0,
    themMoi30Ngay: 0,
    soNhomCoDuLieu: 0,
    soNhom: 0,
    chiemNhieu: [],
  }));
  answer("drive:chinh-sach", () => refused);
  answer("drive:dat-han-muc", () => notAllowed);
  answer("drive:them-nguoi", () => notAllowed);
  answer("drive:lap-nhom", () => notAllowed);
  answer("drive:nhat-ky", () => []);
  answer("drive:gieo-lai", () => refused);

  // A session that cannot be had is returned as a status with its code and message, not thrown.
  answer("ve-drive:xin", async () => {
    const session = await ensureDriveSession(true);
    if (session.san) return { status: "ok" as const, ve: "" as const, hanGiay: 60 as const };
    return { status: "error" as const, code: session.lyDo, message: session.thongDiep };
  });
}

/**
 * Drops the site's own reply. It never returns ok: false itself: a failure is thrown, and each
 * caller decides what becomes of it.
 */
async function succeeded(
  work: (client: DriveClient) => Promise<unknown>,
): Promise<{ ok: boolean }> {
  await withDrive(work);
  return { ok: true };
}
