/*
 * Maps the dialog request in the drive state to a component and passes on the values that the
 * request carries. A request and a failure are separate entries in that state, so both dialogs can
 * be open at once. Two small dialogs, for a new folder and for confirming, are defined here as
 * well.
 */
import { useState } from "react";
import { TextField } from "../../../../ui/index.ts";
import { ConfirmDialog, useText } from "../../common/index.ts";
import { DriveAddPersonDialog, DriveNewGroupDialog, DriveNumberDialog } from "../admin/dialogs.tsx";
import { type DriveDialogRequest, useDrive } from "../state.tsx";
import { FailureDialog } from "./failure.tsx";
import { FormDialog } from "./frame.tsx";
import { DrivePickDialog } from "./picker.tsx";
import { DriveShareDialog } from "./share.tsx";
import { DriveVersionsDialog } from "./versions.tsx";

/** The dialog that was asked for, and above it the one of a failure. */
export function DriveDialogHost() {
  // A failure does not take the place of the requested dialog, which stays mounted beneath and so
  // keeps what was typed.
  const { hopThoai, loi } = useDrive();
  return (
    <>
      {hopThoai && dialogFor(hopThoai)}
      {loi && <FailureDialog failure={loi} />}
    </>
  );
}

function dialogFor(request: DriveDialogRequest) {
  switch (request.loai) {
    case "chia-se":
      return <DriveShareDialog mucId={request.mucId} />;
    case "lich-su":
      return <DriveVersionsDialog mucId={request.mucId} />;
    case "thu-muc-moi":
      return <DriveNewFolderDialog />;
    case "hoi":
      return <DriveConfirmDialog mucId={request.mucId} />;
    case "them-nguoi":
      return <DriveAddPersonDialog />;
    case "lap-nhom":
      return <DriveNewGroupDialog />;
    case "nhap-so":
      return <DriveNumberDialog task={request.viec} groupId={request.nhomId} />;
    // Any che other than "luu" opens the picker for opening a file.
    case "chon-tep":
      return <DrivePickDialog isSaving={request.che === "luu"} firstName={request.ten} />;
  }
}

/**
 * Mounted anew for each request, so the name starts out empty. It is trimmed for the check and for
 * sending alike: spaces alone are no name.
 */
function DriveNewFolderDialog() {
  const t = useText();
  const { taoThuMuc } = useDrive();
  const [name, setName] = useState("");
  return (
    <FormDialog
      title={t("drNewFolderTitle")}
      action={t("drNew")}
      isValid={!!name.trim()}
      onSend={() => taoThuMuc(name.trim())}
    >
      <TextField
        data-autofocus
        label={t("drNewFolderPrompt")}
        value={name}
        onChange={event => setName(event.target.value)}
      />
    </FormDialog>
  );
}

/** Before an item is deleted for good; without one, before all public links end. */
function DriveConfirmDialog({ mucId }: { mucId: string | null }) {
  const t = useText();
  const { hang, xoaHan, datChinhSach, moHopThoai } = useDrive();
  const onClose = () => moHopThoai(null);
  // Null is a request of its own here, not a missing id: it asks about the policy for public
  // links, and no item is touched.
  if (mucId === null) {
    return (
      <ConfirmDialog
        title={t("drPolPublicLink")}
        text={t("drPolPublicLinkConfirm")}
        action={t("drTurnOff")}
        onConfirm={() => datChinhSach({ choLinkCongKhai: false })}
        onClose={onClose}
      />
    );
  }
  // The name serves the question only, while the deletion goes by mucId. If the row is no longer
  // in the list, the question shows an empty name.
  const ten = hang?.find(({ id }) => id === mucId)?.ten ?? "";
  return (
    <ConfirmDialog
      title={t("drPurge")}
      text={t("drPurgeConfirm", { ten })}
      action={t("drPurge")}
      onConfirm={() => xoaHan(mucId)}
      onClose={onClose}
    />
  );
}
