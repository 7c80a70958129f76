import { z } from "zod";
import type { EditorError } from "../../../brindle/index.ts";
import { formatText } from "../../texts/intl.ts";
import { toast } from "../../uikit/notices/toast.ts";

const TOO_LARGE = 1027;
const refusedUpload = z.object({
  origin: z.object({
    status: z.number().optional(),
    // A proxy in front of the service answers with a page of its own.
    responseData: z.object({ code: z.unknown().optional(), message: z.string().optional() }).catch({}),
  }),
});

function describeFailedUpload(error: EditorError): string {
  const { status, responseData } = refusedUpload.safeParse(error).data?.origin ?? {};
  const { message, code = status === 413 ? TOO_LARGE : undefined } = responseData ?? {};
  if (code === TOO_LARGE || code === 1028) return formatText(`error.uploadResource_${code}`);
  return message
    ? formatText("error.uploadResourceWithMessage", { message })
    : formatText("error.uploadResourceUnknown");
}

/** Tells the user of the errors that the application has its own words for. False for any other. */
export function handleKnownEditorError(error: EditorError | string): boolean {
  if (typeof error === "string") return false;
  if (error.code === "UploadResource") void toast.error(describeFailedUpload(error));
  else if (error.code === "EmptyFile") void toast.error(formatText("error.uploadResourceEmpty"));
  else if (error.code === "PasteTooLong") void toast.error(formatText("error.pasteTooLong"));
  else if (error.code === "DocumentRepaired") void toast.error(formatText("error.notValidDocument"));
  else return false;
  return true;
}
