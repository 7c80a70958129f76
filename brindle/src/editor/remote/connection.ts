// The editor's side of the link to the editing service: opening the shared document, and what the link reports.
import { createDocFromTemplate, createEmptyDocWithTitle, type DocData } from "../../../../commons/index.ts";
import type { EditorAuth } from "../../interface/EditorAuth.ts";
import { AccessDeniedError, errorWithCode } from "../../interface/errors.ts";
import type { DocContainer } from "../../ot/DocContainer.ts";
import { OtClient } from "../../ot/OtClient.ts";
import { toReadableErrorCode, type NumberedError } from "../../ot/service/serviceErrors.ts";
import type { Editor } from "../Editor.ts";

const RELOAD_DELAY_MS = 3000;
/** How a service that cannot settle a conflict closes the socket. */
const CONFLICT_CLOSE_CODE = 1011;

export function createOtClient(editor: Editor): OtClient {
  const { serverUrl, offlineOwner } = editor.options;
  const client = new OtClient(editor.auth, serverUrl, () => handleReauth(editor), offlineOwner);
  client.setOffline(editor.offline);
  return client;
}

export function setOffline(editor: Editor, offline: boolean): void {
  editor.offline = offline;
  editor.otClient.setOffline(offline);
}

export function openRemoteDocument(editor: Editor): Promise<DocContainer> {
  const { otClient: client, presence } = editor;
  // A service that stays busy or refuses would say so at each new try.
  let isTold = false;
  const tellOnce = (tell: () => void) => {
    if (!isTold) tell();
    isTold = true;
  };
  client.on("connected", () => (isTold = false));
  client.on("error", (error) => tellOnce(() => handleWebSocketError(editor, error)));
  client.on("maxUsersError", () => tellOnce(() => report(editor, "max user limit", "MaxUser")));
  client.on("requestReloadError", (error) => handleRequestReloadError(editor, error));
  client.on("writeConflictError", (error) => handleWriteConflictError(editor, error.message));
  client.on("writeForbidden", () => handleWriteForbidden(editor));
  client.on("notStored", () => report(editor, "the offline database cannot be used", "NotStored"));
  client.on("disconnected", () => presence.handleDisconnected());
  client.on("close", ({ code }) => {
    if (code === CONFLICT_CLOSE_CODE) handleWriteConflictError(editor, "invalid stream");
    report(editor, "websocket closed", "WebSocketClose");
  });
  return client.getDocContainer(
    (message) => presence.handleMessage(message),
    !editor.options.disableAutoCreateDoc,
    getDataForNewDocument(editor),
  );
}

/** Has the service convert a Word file into the document; the result arrives as anybody's edits do. */
export async function importDocx(editor: Editor, file: File): Promise<void> {
  const form = new FormData();
  form.append("file-size", String(file.size));
  form.append("file", file, file.name);
  await editor.request(`${editor.apiServer()}/import/docx`, { method: "POST", body: form });
}

function getDataForNewDocument({ options }: Editor): DocData | undefined {
  if (options.template && options.templateValues)
    return createDocFromTemplate(options.template, options.templateValues);
  return options.titleInEditor ? createEmptyDocWithTitle(options.initTitle) : undefined;
}

async function handleReauth(editor: Editor): Promise<EditorAuth> {
  const { auth, callbacks } = editor;
  if (!callbacks.onReauth) throw new Error("not impl reauth");
  try {
    return { ...auth, token: await callbacks.onReauth(auth.userId, auth.docId, auth.permission) };
  } catch (error) {
    if (error instanceof AccessDeniedError) handleWriteForbidden(editor);
    throw error;
  }
}

function report(editor: Editor, message: string, code: string): void {
  console.warn(message);
  editor.callbacks.onError?.(editor, errorWithCode(message, code));
}

function handleWebSocketError(editor: Editor, error: NumberedError): void {
  report(editor, `websocket error: ${error.message}`, toReadableErrorCode(error.code) || "WebSocketError");
}

function handleWriteConflictError(editor: Editor, cause: string): void {
  void editor.reload();
  report(editor, `write conflict error: ${cause}`, "WriteConflictError");
}

/** Whatever was typed from now on would be refused as well. */
function handleWriteForbidden(editor: Editor): void {
  if (editor.isWriteForbidden) return;
  editor.isWriteForbidden = true;
  if (editor.loaded) editor.setReadOnly(true);
  report(editor, "the service no longer takes this user's edits", "WriteForbidden");
}

function handleRequestReloadError(editor: Editor, error: NumberedError): void {
  const { readonly, otClient } = editor;
  report(editor, `request reload: ${error.message}, wait 3 seconds and reload it`, "RequestReloadError");
  if (editor.doc) editor.setReadOnly(true);
  editor.later(() => {
    if (editor.otClient === otClient) void editor.reload();
    if (!readonly) editor.setReadOnly(false);
  }, RELOAD_DELAY_MS);
}
