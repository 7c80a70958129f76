import { useEffect, useRef, useState } from "react";
import { Logger, toErrorMessage } from "../../../base/index.ts";
import { OrvSdkError, rendererSdk, type UnverifiedDevice } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";
import {
  checkLoginFields,
  type FieldProblem,
  type LoginFieldName,
  type LoginFields,
  type LoginMode,
} from "./loginFields.ts";
import { logIn, signUp } from "./signIn.ts";
import type { VerificationData } from "./VerifyView.tsx";

interface FormError {
  field: FieldProblem["field"];
  helperText: string;
  /** The error goes when the form changes its mode. */
  mode: LoginMode;
}

function verificationAskedBy(err: unknown, password: string): VerificationData | undefined {
  if (!(err instanceof OrvSdkError) || err.extern !== OrvSdkError.ServerExtern.DeviceNoVerified) return undefined;
  const { userGuid = "", userFuzzyMobile = "", userFuzzyEmail = "" } = (err.data ?? {}) as Partial<UnverifiedDevice>;
  return { userGuid, userFuzzyMobile, userFuzzyEmail, password };
}

/** What the login form holds and does. */
export function useLoginForm(mode: LoginMode) {
  const text = useText();
  const [fields, setFields] = useState<LoginFields>({ userId: "", password: "", password2: "", serverUrl: "" });
  /** Where the last login went. */
  const [serverUrl, setServerUrl] = useState("");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<FormError>();
  const [verification, setVerification] = useState<VerificationData>();
  const inputs = useRef<Partial<Record<LoginFieldName, HTMLInputElement | null>>>({});
  if (error && error.mode !== mode) setError(undefined);

  // In an effect: a field takes the focus only once it is enabled again.
  useEffect(() => {
    if (!error) return;
    const input = inputs.current[error.field === "passwords" ? "password" : error.field];
    input?.focus();
    // The next word replaces a wrong one that nobody can read.
    if (input?.type === "password") input.select();
  }, [error]);

  const change = (changes: Partial<LoginFields>) => {
    setFields((last) => ({ ...last, ...changes }));
    setError(undefined);
  };

  /** Signs up or logs in, as the mode says. */
  const submit = async () => {
    if (busy) return;
    const problem = checkLoginFields(fields, mode);
    setError(problem && { field: problem.field, helperText: text(problem.textId), mode });
    if (problem) return;
    setBusy(true);
    try {
      const userId = fields.userId.trim();
      const { accountApi } = rendererSdk;
      const url = mode === "privateServer" ? await accountApi.findServer(fields.serverUrl) : getDefaultAsServerUrl();
      setServerUrl(url);
      await (mode === "signUp" ? signUp(userId, fields.password) : logIn(userId, fields.password, url));
    } catch (err) {
      const asked = verificationAskedBy(err, fields.password);
      setVerification(asked);
      if (asked) return;
      Logger.warn("login failed", { err });
      const helperText = OrvSdkError.isNetworkError(err) ? text("error.networkError") : toErrorMessage(err);
      setError({ field: "password", helperText, mode });
    } finally {
      setBusy(false);
    }
  };

  /** The properties that tie an input to its field. */
  const bind = (name: LoginFieldName) => ({
    value: fields[name],
    disabled: busy,
    error: error?.field === name || (error?.field === "passwords" && name.startsWith("password")),
    // Both password fields may be marked, but the text shows once.
    options: error?.field === "passwords" && name === "password2" ? undefined : error,
    inputRef: (input: HTMLInputElement | null) => void (inputs.current[name] = input),
    onChange: (event: { target: { value: string } }) => change({ [name]: event.target.value }),
    onEnterInput: () => void submit(),
  });

  return {
    fields,
    serverUrl,
    busy,
    verification,
    bind,
    change,
    setBusy,
    submit,
    focus: (name: LoginFieldName) => inputs.current[name]?.focus(),
    closeVerification: () => setVerification(undefined),
  };
}
