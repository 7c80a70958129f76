import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import type { useRequest } from "../../uikit/notices/useRequest.ts";
import { checkGroupCert, type GroupCertProblem, type GroupCertValues } from "./groupCertRules.ts";
import { Field, Form, TeamDialog, Tip } from "./teamControls.tsx";

const FIELDS = ["oldPassword", "password", "confirmPassword", "hint"] as const;

interface GroupCertDialogProps {
  /** Sets the first password instead of changing it. */
  isInit: boolean;
  /** The caller's, since saving goes on after the dialog has been closed. */
  request: ReturnType<typeof useRequest>;
  onSubmit: (values: GroupCertValues) => Promise<void>;
  onClose: () => void;
}

/** The password of a team's certificate. */
export function GroupCertDialog({ isInit, request, onSubmit, onClose }: GroupCertDialogProps) {
  const text = useText();
  const [values, setValues] = useState<GroupCertValues>({
    oldPassword: "",
    password: "",
    confirmPassword: "",
    hint: "",
  });
  const [problem, setProblem] = useState<GroupCertProblem>();

  const commit = () => {
    const found = checkGroupCert(values, isInit);
    setProblem(found);
    if (!found)
      request.run(
        () => onSubmit(values).then(onClose),
        isInit ? "error.creatBizCert.fail" : "error.updateBizCert.fail",
      );
  };

  return (
    <TeamDialog
      open
      titleId={isInit ? "group.create.cert" : "group.update.cert"}
      loading={request.busy}
      disabledCommitBtn={!isInit && !values.oldPassword}
      onCommit={commit}
      onClose={onClose}
    >
      <Form>
        {FIELDS.slice(isInit ? 1 : 0).map((field, index) => (
          <Field key={field} labelId={`biz.cert.${field}`} errorId={problem?.field === field && problem.textId}>
            <OrvInput
              autoFocus={index === 0}
              type={field === "hint" ? "text" : "password"}
              value={values[field]}
              error={problem?.field === field}
              inputProps={{ "aria-label": text(`biz.cert.${field}`) }}
              onChange={({ target }) => {
                setValues({ ...values, [field]: target.value });
                setProblem(undefined);
              }}
              onEnterInput={commit}
            />
          </Field>
        ))}
        <div>
          <Tip>{text("biz.cert.tip.1")}</Tip>
          <Tip sx={(theme) => ({ color: theme.color.error })}>{text("biz.cert.tip.2")}</Tip>
        </div>
      </Form>
    </TeamDialog>
  );
}
