import { useLayoutEffect, useRef, useState } from "react";
import type { PublicSession } from "../../bridge/records/index.ts";
import { Button, Notice, Segments, TextField } from "../../ui/index.ts";
import { refreshSession } from "../account/index.ts";
import { Logo } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { useCoverDocuments } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { demoSession } from "./demo-session.ts";
import "./login-screen.css";
import { type Card, emptyCard, isComplete, recoveryField, type Step, steps } from "./steps.ts";
import { submitters } from "./submit.ts";

/** The password or the code that says who she is. */
const secrets = "[autocomplete=current-password], [autocomplete=one-time-code]";

/** All there is to see until an account is signed in. */
export function LoginScreen() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const expired = useAppValue(state => state.auth?.expired);
  const [card, setCard] = useState<Card>(emptyCard);
  const form = useRef<HTMLFormElement>(null);
  const lastField = useRef<HTMLElement>(null);
  useCoverDocuments();

  const { step, fields, recovery, busy, message } = card;
  const look = steps[step];
  const shownFields = recovery ? [recoveryField] : look.fields;
  const change = (part: Partial<Card>) => setCard(now => ({ ...now, ...part }));
  const goTo = (next: Step) =>
    change({
      step: next,
      fields: { ...fields, code: "" },
      challenge: undefined,
      recovery: false,
      message: undefined,
    });

  // biome-ignore lint/correctness/useExhaustiveDependencies: other fields have come
  useLayoutEffect(() => {
    form.current?.querySelector<HTMLElement>(".field input")?.focus();
  }, [step, recovery]);
  // A button that was clicked has lost the focus while it was disabled.
  useLayoutEffect(() => {
    if (!busy && document.activeElement === document.body) lastField.current?.focus();
  }, [busy]);

  const enter = (session: PublicSession) => {
    dispatch({ type: "ready", auth: session });
    void refreshSession(dispatch);
  };
  const submit = async () => {
    const auth = tavri()?.auth;
    if (!auth || busy || !isComplete[step](fields)) return;
    // The next try takes the place of this one, also when it comes before the answer or after a click on the button.
    const secret = form.current?.querySelector<HTMLInputElement>(secrets);
    secret?.focus();
    secret?.select();
    change({ busy: true, message: undefined });
    const outcome = await submitters[step](auth, card).catch(() => undefined);
    if (outcome && "signedIn" in outcome) enter(outcome.signedIn);
    else change({ busy: false, ...outcome?.card });
  };
  const startDemo = async () => {
    const session = await tavri()
      ?.auth.demo()
      .catch(() => undefined);
    if (session || !tavri()) dispatch({ type: "ready", auth: session ?? demoSession });
  };

  return (
    <main className="login">
      <form
        ref={form}
        className="login-card"
        aria-labelledby="login-title"
        onSubmit={event => {
          event.preventDefault();
          void submit();
        }}
      >
        <header className="login-head">
          <Logo name="tavri" size={56} />
          <h1 id="login-title">{t(look.title)}</h1>
          {look.hint && (
            <p>
              {t(look.hint)}
              {step === "xac-minh" && ` ${card.sentTo}`}
            </p>
          )}
        </header>
        {step === "dang-nhap" && expired && <Notice tone="warning">{t("sessionExpired")}</Notice>}
        {look.picksMode && (
          <Segments
            label={t("modeLabel")}
            value={card.mode}
            disabled={busy}
            options={[
              { value: "personal", label: t("modePersonal") },
              { value: "org", label: t("modeOrg") },
            ]}
            onChange={mode => change({ mode })}
          />
        )}
        {shownFields.map(({ name, label, autoComplete, type = "text", numeric }) => (
          <TextField
            key={`${step}-${label}`}
            name={name}
            label={t(label)}
            type={type}
            autoComplete={autoComplete}
            autoCapitalize="none"
            spellCheck={false}
            inputMode={numeric && "numeric"}
            value={fields[name]}
            onFocus={event => {
              lastField.current = event.target;
            }}
            onChange={event => change({ fields: { ...fields, [name]: event.target.value } })}
          />
        ))}
        {message && <Notice tone={message.tone}>{message.text}</Notice>}
        <Button look="primary" type="submit" disabled={busy || !isComplete[step](fields)}>
          {t(busy ? "loginSubmitting" : look.submit)}
        </Button>
        <div className="login-others">
          {step === "mfa" && (
            <Button
              look="quiet"
              small
              disabled={busy}
              onClick={() =>
                change({
                  recovery: !recovery,
                  fields: { ...fields, code: "" },
                  message: undefined,
                })
              }
            >
              {t(recovery ? "loginMfaUseCode" : "loginMfaUseRecovery")}
            </Button>
          )}
          {look.others.map(other => (
            <Button
              key={other.step}
              look="quiet"
              small
              disabled={busy}
              onClick={() => goTo(other.step)}
            >
              {t(other.label)}
            </Button>
          ))}
        </div>
        {step === "dang-nhap" && (
          <Button className="login-demo" disabled={busy} onClick={startDemo}>
            {t("demoLogin")}
          </Button>
        )}
        <footer className="login-foot">KORVO</footer>
      </form>
    </main>
  );
}
