import { useEffect, useRef, useState } from "react";
import { tavri } from "../../bridge.ts";
import { useText } from "../common/index.ts";
import { askDrive, type Reply } from "./use-writes.ts";

interface LocalFile {
  ten: string;
  soByte: number;
  /** Empty for a file that is on no disk. */
  duongDan: string;
}

export interface DriveUploadItem extends LocalFile {
  id: string;
  state: "cho" | "dang-tai" | "xong" | "khong-tao-duoc" | "het-dung-luong" | "khong-ghi-duoc";
}

/** Uploads files one after the other into the folder that was open when they were given. */
export function useUploads(
  chaId: string | null,
  showFailure: (reply: Reply) => void,
  reload: () => Promise<void>,
) {
  const t = useText();
  const [hangDoi, setHangDoi] = useState<DriveUploadItem[]>([]);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function send({ ten, duongDan }: LocalFile): Promise<DriveUploadItem["state"]> {
    if (!duongDan) return "khong-tao-duoc";
    const reply = await askDrive(drive => drive.taiLen({ chaId, ten, duongDan }));
    if (reply.ok) return "xong";
    showFailure(reply);
    return reply.loi?.ma === 507 ? "het-dung-luong" : "khong-ghi-duoc";
  }

  async function taiLen(files: readonly LocalFile[]): Promise<void> {
    if (!files.length) return;
    const batch = files.map(
      (file, index): DriveUploadItem => ({ ...file, id: `u${Date.now()}-${index}`, state: "cho" }),
    );
    setHangDoi(batch);
    let failed = 0;
    for (const item of batch) {
      const mark = (state: DriveUploadItem["state"]) =>
        setHangDoi(rows => rows.map(row => (row.id === item.id ? { ...row, state } : row)));
      mark("dang-tai");
      const state = await send(item);
      mark(state);
      if (state !== "xong") failed++;
    }
    // The batch goes on when the user leaves the pane, and its failures must not go unseen.
    if (failed && !isShown.current)
      void tavri()?.toast(t("tmTaiTepLen"), t("tmTaiLenLoi", { n: failed }));
    await reload();
  }

  async function chonTep(): Promise<void> {
    const reply = await askDrive(async drive => ({
      ok: true as const,
      files: await drive.chonTep(),
    }));
    if (reply.ok) await taiLen(reply.files ?? []);
    else showFailure(reply);
  }

  async function taiLenTepTha(files: readonly File[]): Promise<void> {
    const pathOf = (file: File) =>
      tavri()
        ?.files.pathOf(file)
        .catch(() => "");
    const found = files.map(async file => ({
      ten: file.name,
      soByte: file.size,
      duongDan: (await pathOf(file)) ?? "",
    }));
    await taiLen(await Promise.all(found));
  }

  return { hangDoi, chonTep, taiLenTepTha };
}
