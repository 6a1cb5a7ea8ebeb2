import { useEffect, useRef } from "react";
import { tavri } from "../../bridge.ts";
import { useAppStore, useAppValue } from "../../store/index.ts";
import { type LocalFile, uploadFiles } from "../../upload-files.ts";
import { useText } from "../common/index.ts";
import { askDrive, type Reply } from "./use-writes.ts";

/** Uploads files into the folder that was open when they were given. */
export function useUploads(
  chaId: string | null,
  showFailure: (reply: Reply) => void,
  reload: () => Promise<void>,
) {
  const t = useText();
  const store = useAppStore();
  const hangDoi = useAppValue(({ uploads }) => uploads);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function taiLen(files: readonly LocalFile[]): Promise<void> {
    if (!files.length) return;
    const { failed } = await uploadFiles(store, files, chaId, showFailure);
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

  return {
    hangDoi,
    /** Forgets those that have arrived or failed. */
    donHangDoi: () => store.dispatch({ type: "uploads", batch: [] }),
    chonTep,
    taiLenTepTha,
  };
}
