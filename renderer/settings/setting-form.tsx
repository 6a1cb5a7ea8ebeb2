import { type ReactNode, useEffect, useRef } from "react";
import { Button } from "../../ui/index.ts";

/** The fields that a setting has opened, the button that sends them, and what the server had against them. */
export function SettingForm({
  submitText,
  ready,
  onSubmit,
  error,
  children,
}: {
  submitText: string;
  ready: boolean;
  onSubmit: () => Promise<void>;
  error: string;
  children: ReactNode;
}) {
  // A field that was disabled meanwhile has lost the focus.
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    if (error) last.current?.focus();
  }, [error]);
  return (
    <form
      className="setting-form"
      onFocus={event => {
        last.current = event.target;
      }}
      onSubmit={event => {
        event.preventDefault();
        void onSubmit();
      }}
    >
      {children}
      <Button look="primary" type="submit" disabled={!ready}>
        {submitText}
      </Button>
      {error && (
        <p role="alert" className="field-error">
          {error}
        </p>
      )}
    </form>
  );
}
