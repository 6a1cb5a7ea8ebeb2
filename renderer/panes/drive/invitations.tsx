/*
 * Lists the files the user has been invited to and lets each be opened or taken off the list.
 * Entries come straight from the cowork bridge through `useRead`, not from the Drive listing, so
 * their order, marked row and reload belong to this view. From the shared Drive state it takes
 * only `moTep`, which opens a file, and `showFailure`, which reports a removal that did not
 * succeed.
 */
import { useState } from "react";
import { stringOf } from "../../../main/common/loose-values.ts";
import { Button, Cell, Empty, IconButton, RowList } from "../../../ui/index.ts";
import { tavri } from "../../bridge.ts";
import { FileIcon } from "../../documents/index.ts";
import { useBusy, useRead, useText } from "../common/index.ts";
import { formatDriveDate } from "./formats.ts";
import { ItemCount, idOf, ListToCome, NameCell, rowHeight, SortMenu } from "./pieces.tsx";
import { compareNames } from "./rows.ts";
import { useDrive } from "./state.tsx";

const orders = ["thoi-gian", "ten"] as const;

/**
 * A missing bridge and a refused reply both throw here, so neither can pass for an empty list of
 * invitations.
 */
async function readInvitations() {
  const reply = await tavri()?.cowork.loiMoi();
  if (!reply?.ok) throw new Error("");
  // The entity stands in for a missing file name. A time that is no number becomes 0 and sorts
  // last under "thoi-gian". The inviter is what follows the last colon: "a:b:lan" gives "lan", and
  // text without a colon stays whole.
  return reply.moi.map(({ id, entity, tenTep, taoLuc, chu }) => ({
    id: String(id),
    entity: stringOf(entity),
    ten: stringOf(tenTep) || stringOf(entity),
    taoLuc: Number(taoLuc) || 0,
    boi: stringOf(chu).split(":").at(-1),
  }));
}
type Invitation = Awaited<ReturnType<typeof readInvitations>>[number];

/** The files that others have invited the user to work on. They open without the edit lock. */
export function OskelInvitesView() {
  const t = useText();
  const { moTep, showFailure } = useDrive();
  const { value, error, loading, reload } = useRead(readInvitations);
  const [order, setOrder] = useState<(typeof orders)[number]>("thoi-gian");
  const [marked, setMarked] = useState<string>();
  const [isOpening, run] = useBusy();
  // `toSorted` copies, so the value kept by `useRead` stays in the order it came. The result is
  // undefined until a first read has succeeded, which the body below shows as a list to come.
  const rows = value?.toSorted((a, b) =>
    order === "ten" ? compareNames(a.ten, b.ten) : b.taoLuc - a.taoLuc,
  );

  const open = ({ entity, ten }: Invitation) => run(() => moTep({ id: entity, ten }, "read"));
  // Reloads after a failure too, so the rows show what the bridge now reports rather than a guess
  // made here.
  async function remove({ id }: Invitation) {
    const reply = await tavri()?.cowork.boMoi(id);
    if (!reply?.ok) showFailure({ ok: false });
    await reload();
  }

  return (
    <>
      <header className="drive-top">
        <h2>{t("drNavOskel")}</h2>
      </header>
      <div className="drive-tools">
        <SortMenu orders={orders} order={order} onChange={setOrder} />
        <IconButton icon="refresh" label={t("drReload")} onClick={reload} />
        <ItemCount rows={error === undefined ? rows : undefined} isBusy={loading} />
      </div>
      <div className="drive-body">
        {!rows || error !== undefined ? (
          <ListToCome error={error} onRetry={reload} />
        ) : rows.length === 0 ? (
          <Empty icon="together" title={t("drOskelEmpty")} />
        ) : (
          <RowList
            className="drive-rows drive-invitations"
            label={t("drNavOskel")}
            items={rows}
            keyOf={idOf}
            rowHeight={rowHeight}
            head={[t("drColName"), t("drOskelBoi"), t("drOskelLuc"), ""]}
            selected={marked}
            onSelect={({ id }) => setMarked(id)}
            onOpen={open}
          >
            {invitation => (
              <>
                <NameCell picture={<FileIcon ten={invitation.ten} />} name={invitation.ten} />
                <Cell>{invitation.boi}</Cell>
                <Cell>{formatDriveDate(invitation.taoLuc, t)}</Cell>
                <Cell className="drive-row-actions">
                  <Button small disabled={isOpening} onClick={() => open(invitation)}>
                    {t("drOskelOpen")}
                  </Button>
                  <IconButton
                    small
                    icon="close"
                    label={t("drOskelRemove")}
                    onClick={() => remove(invitation)}
                  />
                </Cell>
              </>
            )}
          </RowList>
        )}
      </div>
    </>
  );
}
