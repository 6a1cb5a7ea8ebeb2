import { useId, useLayoutEffect } from "react";
import { Dialog, type DialogProps } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";

/**
 * Hides the documents' own views for as long as the caller is on screen: they lie above the page and would
 * cover what it draws over them.
 */
export function useCoverDocuments(): void {
  const reason = `lop-phu${useId()}`;
  useLayoutEffect(() => {
    tavri()?.docTabs.anTaiLieu(true, reason);
    return () => tavri()?.docTabs.anTaiLieu(false, reason);
  }, [reason]);
}

/** A dialog that shows above an open document too. */
export function CoveringDialog(props: DialogProps) {
  useCoverDocuments();
  return <Dialog {...props} />;
}
