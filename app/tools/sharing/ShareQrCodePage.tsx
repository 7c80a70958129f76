import { styled } from "@mui/material/styles";
import { useRef } from "react";
import { useText } from "../../texts/useText.ts";
import { SettingButton } from "../../uikit/dialogs/settingKit.tsx";
import { QrCode } from "../../uikit/feedback/QrCode.tsx";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { SubPage } from "./SubPage.tsx";

const Column = styled("div")({
  display: "grid",
  justifyItems: "center",
  gap: 24,
  marginTop: 32,
  "& canvas": { padding: 10, borderRadius: 8, backgroundColor: "white" },
  "& button": { minWidth: 180 },
});

/** The link of a note as a picture to scan or to copy. */
export function ShareQrCodePage({ url, onGoBack }: { url: string; onGoBack: () => void }) {
  const text = useText();
  const canvas = useRef<HTMLCanvasElement>(null);

  const copy = async () => {
    const picture = new Promise<Blob>((resolve, reject) =>
      canvas.current?.toBlob((blob) => (blob ? resolve(blob) : reject(new Error("The QR code could not be drawn")))),
    );
    // Safari takes the promise of a picture, but nothing once the click is over.
    await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]);
    void toast.success(text("setting.copySuccess"));
  };

  return (
    <SubPage bar={<span>{text("note.shareQRCode")}</span>} onGoBack={onGoBack}>
      <Column>
        <QrCode ref={canvas} id="qrCode" text={url} size={180} label={text("note.shareLink")} />
        <SettingButton id="note.copyQRCode" onClick={() => toastOnError(copy())} />
      </Column>
    </SubPage>
  );
}
