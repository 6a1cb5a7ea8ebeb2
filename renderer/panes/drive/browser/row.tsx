/*
 * Renders the cells of one item, with the name either as text or as a field while it is being
 * renamed. The field holds its own text and reads it from the element when Enter is pressed or the
 * focus leaves. Both paths go through rename(), which ends the renaming or leaves the field open
 * after a refusal.
 */
import { useLayoutEffect, useRef } from "react";
import type { DriveItem } from "../../../../bridge/records/work.ts";
import { Badge, Cell } from "../../../../ui/index.ts";
import { useBusy, useText } from "../../common/index.ts";
import { formatDriveDate, formatDriveSize } from "../formats.ts";
import { ItemPicture, NameCell } from "../pieces.tsx";
import { isFolder } from "../rows.ts";
import { useDrive } from "../state.tsx";

/** What a row or a tile shows of its item. */
export function RowCells({
  item,
  isRenaming,
  onRenamed,
}: {
  item: DriveItem;
  isRenaming: boolean;
  onRenamed: () => void;
}) {
  const t = useText();
  return (
    <>
      {isRenaming ? (
        <RenameCell item={item} onEnd={onRenamed} />
      ) : (
        <NameCell picture={<ItemPicture item={item} />} name={item.ten}>
          {item.yeuThich && (
            <span
              role="img"
              className="drive-star"
              aria-label={t("drNavStarred")}
              title={t("drNavStarred")}
            >
              ★
            </span>
          )}
          {item.khoaBoi && (
            <span className="drive-lock" title={t("drLockedBy", { ten: item.khoaBoi })}>
              <Badge tone="warning">{t("drLockedShort")}</Badge>
            </span>
          )}
        </NameCell>
      )}
      <Cell title={item.chuSoHuu}>{item.chuSoHuu}</Cell>
      <Cell>{formatDriveDate(item.suaLuc, t)}</Cell>
      <Cell>{formatDriveSize(item.kichThuoc)}</Cell>
      <Cell>{item.soBan ?? "—"}</Cell>
    </>
  );
}

/** Enter and leaving the field rename; a name that Drive refuses stays in the field. */
function RenameCell({ item, onEnd }: { item: DriveItem; onEnd: () => void }) {
  const t = useText();
  const { doiTen } = useDrive();
  const [busy, run] = useBusy();
  const ref = useRef<HTMLInputElement>(null);
  // The last name that was refused. A blur with that same name sends nothing, while Enter may
  // still try it again.
  const refused = useRef<string>(undefined);

  // The stem is selected so that typing keeps the extension: "a.b.docx" has its last dot at 3,
  // which selects "a.b". A name such as ".env" has it at 0 and is selected whole, as are folders.
  const dot = isFolder(item) ? -1 : item.ten.lastIndexOf(".");
  const stemLength = dot > 0 ? dot : item.ten.length;
  useLayoutEffect(() => {
    ref.current?.focus();
    ref.current?.setSelectionRange(0, stemLength);
  }, [stemLength]);

  // Moving the focus to the grid blurs the field, and onBlur would then rename. Emptying the field
  // first makes that blur find an empty name, which rename() takes as nothing to do; without it,
  // Escape would save the typed text. A field that has already lost the focus leaves the focus
  // where the user put it.
  function end() {
    const field = ref.current;
    if (field && field === document.activeElement) {
      field.value = "";
      field.closest<HTMLElement>('[role="grid"]')?.focus();
    }
    onEnd();
  }

  // An empty or unchanged name ends the renaming without a call to Drive.
  async function rename(name: string) {
    if (!name || name === item.ten || (await doiTen(item.id, name))) end();
    else refused.current = name;
  }

  return (
    <Cell className="drive-name">
      <ItemPicture item={item} />
      <input
        ref={ref}
        className="input"
        aria-label={t("drRename")}
        defaultValue={item.ten}
        readOnly={busy}
        onBlur={event => {
          const name = event.target.value.trim();
          // The dialog that tells of a refusal takes the focus too.
          if (name !== refused.current) void run(() => rename(name));
        }}
        onKeyDown={event => {
          // The Enter that confirms an input method's composition belongs to the text, not to the
          // renaming.
          if (event.nativeEvent.isComposing) return;
          const name = event.currentTarget.value.trim();
          if (event.key === "Enter") void run(() => rename(name));
          if (event.key !== "Escape") return;
          // Keeps handlers further up from acting on the same Escape.
          event.stopPropagation();
          end();
        }}
      />
    </Cell>
  );
}
