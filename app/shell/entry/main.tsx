import { isAndroid, isIos, refuseStrayPaste } from "../../../base/index.ts";
import { containerHelper, startSyncWorker } from "../../../sdk/index.ts";
import { appLock } from "../../account/appLock/AppLock.ts";
import { followSignOuts } from "../../account/signOut.ts";
import { registerEncryptText } from "../../editorext/encryptText/EncryptTextEmbed.ts";
import { startBodyCleanUp } from "../../viewers/body/startBodyCleanUp.ts";
import { awaitPicturesAgain } from "../../viewers/editor/awaitedPictures.ts";
import { startNoteUpdates } from "../../viewers/editor/noteUpdates.ts";
import { startAdoptingUnsentTexts } from "../../viewers/unsent/adoptUnsentTexts.ts";
import { KEY_ORV_DEVICE_ID, LocalStore } from "../../store/localStore.ts";
import { followReferences } from "../../store/references/followReferences.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { answerDocSync } from "../bridges/answerDocSync.ts";
import { answerRendererFetch } from "../bridges/answerRendererFetch.ts";
import { reportRefusedFiles } from "../bridges/reportRefusedFiles.ts";
import { reportUntrustedServer } from "../bridges/reportUntrustedServer.ts";
import { AppRoot } from "./AppRoot.tsx";
import { createQuietRoot } from "./createQuietRoot.ts";
import { markFocusOfKeys } from "./markFocusOfKeys.ts";
import { openMenusByLongPress } from "./openMenusByLongPress.ts";
import { startTelemetry } from "./startTelemetry.ts";

const deviceId = LocalStore.get(KEY_ORV_DEVICE_ID);
if (deviceId) containerHelper.setDeviceId(deviceId);
startSyncWorker(reportUntrustedServer);
appLock.start();
answerRendererFetch();
answerDocSync(getAppStore());
reportRefusedFiles(getAppStore());
startNoteUpdates();
awaitPicturesAgain();
startBodyCleanUp(getAppStore());
startAdoptingUnsentTexts(getAppStore());
followReferences(getAppStore());
followSignOuts(getAppStore());
registerEncryptText();
startTelemetry();

// Views open menus of their own. On Android it takes the browser's to copy and paste by finger.
if (!isAndroid()) document.body.addEventListener("contextmenu", (event) => event.isTrusted && event.preventDefault());
if (isIos()) openMenusByLongPress();
refuseStrayPaste();
markFocusOfKeys();

const root = document.getElementById("root");
if (root) createQuietRoot(root).render(<AppRoot />);
