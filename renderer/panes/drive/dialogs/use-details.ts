import { useCallback } from "react";
import { tavri } from "../../../bridge.ts";
import { useRead } from "../../common/index.ts";

/** An item's versions and rights as they are when the dialog opens: colleagues may have changed them. */
export function useDetails(id: string) {
  return useRead(useCallback(async () => tavri()?.drive.chiTiet(id), [id]));
}
