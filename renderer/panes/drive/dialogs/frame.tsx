/*
 * Gives the drive's dialogs a common frame whose close button and onClose both set the requested
 * dialog to null in the drive state. FormDialog builds on DriveDialog and adds a form, its two
 * buttons and the sending.
 */
import { type ReactNode, useId } from "react";
import { Button, Dialog, type DialogProps, IconButton } from "../../../../ui/index.ts";
import { Form, useBusy, useText } from "../../common/index.ts";
import { useDrive } from "../state.tsx";

/** The frame of a dialog that the user has asked for. */
export function DriveDialog(props: Omit<DialogProps, "onClose">) {
  const t = useText();
  const { moHopThoai } = useDrive();
  const close = () => moHopThoai(null);
  return (
    <Dialog
      {...props}
      onClose={close}
      tools={<IconButton small icon="close" label={t("close")} onClick={close} />}
    />
  );
}

/** A dialog of fields. It closes when `onSend` has worked; else what was typed stays. */
export function FormDialog(props: {
  title: string;
  lead?: string;
  action: string;
  isValid: boolean;
  onSend: () => Promise<boolean>;
  className?: string;
  children: ReactNode;
}) {
  const t = useText();
  // The submit button stands among the dialog's actions, outside the form element. This id, given
  // to both, is what lets it submit the form.
  const id = useId();
  const { moHopThoai } = useDrive();
  const [busy, run] = useBusy();
  // Checks isValid itself, so a submit that did not come from the button sends nothing either. A
  // false answer from onSend leaves the dialog and its fields as they are.
  const send = async () => {
    if (props.isValid && (await props.onSend())) moHopThoai(null);
  };
  return (
    <DriveDialog
      title={props.title}
      lead={props.lead}
      className={props.className}
      actions={
        <>
          <Button onClick={() => moHopThoai(null)}>{t("drCancel")}</Button>
          <Button
            look="primary"
            type="submit"
            form={id}
            disabled={!props.isValid}
            aria-disabled={busy}
          >
            {props.action}
          </Button>
        </>
      }
    >
      <Form id={id} className="pane-stack" onSend={() => run(send)}>
        {props.children}
      </Form>
    </DriveDialog>
  );
}
