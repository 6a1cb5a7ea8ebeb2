/*
 * Lists the drive's policy in rows, each with a name, an explanation and a button that shows the
 * present value and changes it. Numbers are asked for in a dialog, while a switch sends its
 * opposite straight away. Nothing is drawn until the drive is ready, and the buttons are disabled
 * for whoever is no administrator.
 */
import { Button } from "../../../../ui/index.ts";
import { Card, useText } from "../../common/index.ts";
import { formatDriveSpan } from "../formats.ts";
import { type NumberTask, useDrive } from "../state.tsx";

export function DriveAdminPolicy({ isAdmin }: { isAdmin: boolean }) {
  const t = useText();
  const { ready, moHopThoai, datChinhSach } = useDrive();
  if (!ready) return null;
  const policy = ready.chinhSach;
  const ask = (viec: NumberTask) => () => moHopThoai({ loai: "nhap-so", viec, nhomId: null });
  const onOff = (isOn: boolean) => t(isOn ? "drOn" : "drOff");
  // Turning public links on is sent at once, but turning them off only opens a question, and
  // nothing is sent from here.
  const switchLinks = () =>
    policy.choLinkCongKhai
      ? moHopThoai({ loai: "hoi", viec: "tat-link", mucId: null })
      : datChinhSach({ choLinkCongKhai: true });
  // Each label is also the start of another key: `drPolLock` needs a text under `drPolLockWhy`
  // too.
  const rows = [
    ["drPolKeepVersions", t("drVersionCount", { n: policy.soBanToiDa }), ask("so-ban")],
    ["drPolTrash", formatDriveSpan(policy.thungRacGiuMs, t), ask("thung-rac")],
    ["drPolLock", formatDriveSpan(policy.khoaMemHetMs, t), ask("khoa-mem")],
    ["drPolPublicLink", onOff(policy.choLinkCongKhai), switchLinks],
    ["drPolScan", onOff(policy.quetMaDoc), () => datChinhSach({ quetMaDoc: !policy.quetMaDoc })],
  ] as const;
  return (
    <Card title={t("drAdmPolicy")}>
      {rows.map(([label, value, change]) => (
        <div key={label} className="pane-row">
          <span className="pane-pair pane-grow">
            <strong>{t(label)}</strong>
            <span className="pane-note">{t(`${label}Why`)}</span>
          </span>
          <Button aria-label={`${t(label)}: ${value}`} disabled={!isAdmin} onClick={change}>
            {value}
          </Button>
        </div>
      ))}
    </Card>
  );
}
