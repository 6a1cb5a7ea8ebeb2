import { type ReactNode, useRef, useState } from "react";
import { Button, TextField } from "../../../../ui/index.ts";
import { texts } from "../texts.ts";

interface PasswordFormProps {
  /** On the button. */
  readonly verb: string;
  /** Shows the document, or gives what is wrong. */
  open(password: string): Promise<string | undefined>;
  /** Stands above the field. */
  readonly children?: ReactNode;
}

/** Asks for the password of a document until it opens. */
export function PasswordForm({ verb, open, children }: PasswordFormProps) {
  const [password, setPassword] = useState("");
  const [problem, setProblem] = useState<string>();
  const [isTrying, setTrying] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  async function unlock(): Promise<void> {
    // The next try takes the place of this one, also when it comes before the answer or after a click on the button.
    field.current?.focus();
    field.current?.select();
    setTrying(true);
    const found = await open(password);
    if (!found) return;
    setTrying(false);
    setProblem(found);
  }
  return (
    <form
      className="password-form"
      onSubmit={event => {
        event.preventDefault();
        if (password && !isTrying) void unlock();
      }}
      // The application's menu would take Ctrl+Z from the field.
      onKeyDown={event => event.key.toLowerCase() === "z" && event.stopPropagation()}
    >
      {children}
      <TextField
        ref={field}
        label={texts.password}
        type="password"
        autoFocus
        value={password}
        error={problem}
        onChange={event => setPassword(event.target.value)}
      />
      <Button look="primary" type="submit" disabled={!password || isTrying}>
        {verb}
      </Button>
    </form>
  );
}
