/*
 * Chooses the message for an empty list from the search text, the tab, the depth in the folders
 * and the kind of account. The checks run from the most specific reason to the most general.
 */
import { Empty } from "../../../../ui/index.ts";
import { useAppValue } from "../../../store/index.ts";
import { useText } from "../../common/index.ts";
import { isPersonalOnlyAccount } from "../formats.ts";
import { useDrive } from "../state.tsx";

/** Says why there is nothing in this place, and what to do about it. */
export function NoRows() {
  const t = useText();
  const { tab, tim, duong, ready } = useDrive();
  const auth = useAppValue(state => state.auth);
  // The search has to be checked first: the place may hold items that just do not match, so the
  // texts below would be untrue.
  if (tim)
    return (
      <Empty icon="search" title={t("drNoMatchTitle")}>
        {t("drNoMatchBody")}
      </Empty>
    );

  const isTop = duong.length === 0;
  if (tab === "nhom" && isTop) {
    // With || an empty truong also gives way to the account's school; ?? would stop at the empty
    // string.
    const truong = (ready?.truong || auth?.school)?.trim();
    return isPersonalOnlyAccount({ loai: ready?.loai ?? auth?.loai, truong }) ? (
      <Empty icon="people" title={t("drOrgPersonalOnly")}>
        {t("drOrgPersonalOnlyBody")}
      </Empty>
    ) : (
      <Empty icon="people" title={t("drEmptySchool", { ten: truong || t("drOrgFallback") })} />
    );
  }
  // Only the user's own store takes dropped files.
  return (
    <Empty icon="folder" title={t(tab === "kho" && isTop ? "drEmptyMine" : "drEmptyTitle")}>
      {tab === "kho" && t("drEmptyBody")}
    </Empty>
  );
}
