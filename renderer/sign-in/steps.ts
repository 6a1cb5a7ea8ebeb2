import type { AccountMode } from "../../bridge/records/index.ts";
import type { MessageKey } from "../i18n/index.ts";

export type Step = "dang-nhap" | "mfa" | "dang-ky" | "xac-minh" | "quen" | "dat-lai";

/** What the user has typed. Steps share fields: what was entered in one is there in the next. */
export interface Fields {
  username: string;
  password: string;
  fullName: string;
  email: string;
  code: string;
}

export interface FieldLook {
  name: keyof Fields;
  label: MessageKey;
  autoComplete: string;
  type?: "password" | "email";
  numeric?: true;
}

interface StepLook {
  title: MessageKey;
  hint?: MessageKey;
  fields: FieldLook[];
  submit: MessageKey;
  /** The steps that buttons lead to. */
  others: { label: MessageKey; step: Step }[];
  picksMode?: true;
}

const code: FieldLook = {
  name: "code",
  label: "registerCode",
  autoComplete: "one-time-code",
  numeric: true,
};
const username: FieldLook = { name: "username", label: "loginUsername", autoComplete: "username" };

/** What each step of the card shows. The first field has the focus. */
export const steps: Record<Step, StepLook> = {
  "dang-nhap": {
    title: "loginTitle",
    fields: [
      username,
      {
        name: "password",
        label: "loginPassword",
        autoComplete: "current-password",
        type: "password",
      },
    ],
    submit: "loginSubmit",
    others: [
      { label: "loginForgot", step: "quen" },
      { label: "loginRegister", step: "dang-ky" },
    ],
    picksMode: true,
  },
  mfa: {
    title: "loginTitle",
    hint: "loginMfaHint",
    fields: [{ ...code, label: "loginMfaCode" }],
    submit: "loginSubmit",
    others: [{ label: "loginBack", step: "dang-nhap" }],
  },
  "dang-ky": {
    title: "registerTitle",
    hint: "registerHint",
    fields: [
      username,
      { name: "fullName", label: "registerFullName", autoComplete: "name" },
      { name: "email", label: "registerEmail", autoComplete: "email", type: "email" },
      {
        name: "password",
        label: "registerPassword",
        autoComplete: "new-password",
        type: "password",
      },
    ],
    submit: "registerSubmit",
    others: [{ label: "registerHaveAccount", step: "dang-nhap" }],
    picksMode: true,
  },
  "xac-minh": {
    title: "registerTitle",
    hint: "registerCodeHint",
    fields: [code],
    submit: "loginSubmit",
    others: [{ label: "loginBack", step: "dang-ky" }],
  },
  quen: {
    title: "forgotTitle",
    hint: "forgotHint",
    fields: [{ ...username, label: "forgotIdentity" }],
    submit: "forgotSubmit",
    others: [{ label: "registerHaveAccount", step: "dang-nhap" }],
  },
  "dat-lai": {
    title: "forgotTitle",
    hint: "forgotCodeHint",
    fields: [
      code,
      {
        name: "password",
        label: "forgotNewPassword",
        autoComplete: "new-password",
        type: "password",
      },
    ],
    submit: "forgotSubmit",
    others: [{ label: "loginBack", step: "quen" }],
  },
};

/** In place of the code from the user's device. */
export const recoveryField: FieldLook = {
  name: "code",
  label: "loginMfaRecovery",
  autoComplete: "one-time-code",
};

export const shortestPassword = 10;

const longPassword = ({ password }: Fields) => password.length >= shortestPassword;
const hasCode = ({ code }: Fields) => code.trim() !== "";

/** Whether a step has all it needs to be sent. */
export const isComplete: Record<Step, (fields: Fields) => boolean> = {
  "dang-nhap": ({ username, password }) => username.trim() !== "" && password !== "",
  mfa: hasCode,
  "dang-ky": fields =>
    fields.username.trim().length >= 3 &&
    fields.fullName.trim().length >= 2 &&
    fields.email.includes("@") &&
    longPassword(fields),
  "xac-minh": hasCode,
  quen: ({ username }) => username.trim() !== "",
  "dat-lai": fields => hasCode(fields) && longPassword(fields),
};

/** One moment of the card. */
export interface Card {
  step: Step;
  mode: AccountMode;
  fields: Fields;
  /** The e-mail address that the registration's code went to. */
  sentTo: string;
  challenge?: string;
  recovery: boolean;
  busy: boolean;
  message?: { tone: "danger" | "success"; text: string };
}

export const emptyCard: Card = {
  step: "dang-nhap",
  mode: "personal",
  fields: { username: "", password: "", fullName: "", email: "", code: "" },
  sentTo: "",
  recovery: false,
  busy: false,
};
